import { messageOf } from '../bridge/message-of'
import type { FileAssociationFixResult, FileAssociationStatus } from '../bridge/records/files'
import { app, shell } from '../shell'
import { queryRegistryDefaultValue, queryRegistryNamedValue, upsertRegistryString } from './windows-registry'

const QZ_PROG_ID = 'Selvane.qz'

const userClasses = 'HKCU\\Software\\Classes'
const userChoiceKey =
  'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\FileExts\\.qz\\UserChoice'

/** Whether Windows opens programme files with this program. */
export async function checkQzFileAssociation(): Promise<FileAssociationStatus> {
  const unsupported = { associated: false, source: 'unsupported' } as const
  if (process.platform !== 'win32') {
    return { ...unsupported, supported: false, message: '当前平台不支持自动检测 .qz 文件关联' }
  }
  if (!app.isPackaged) {
    return { ...unsupported, supported: true, message: '开发环境仅支持检测流程，自动注册请在打包版本中使用' }
  }
  try {
    return { supported: true, ...(await findAssociation()) }
  } catch (error) {
    const message = `检测失败: ${messageOf(error)}`
    return { supported: true, associated: false, source: 'error', message }
  }
}

/** What the user chose in Windows goes before any registration, so the classes don't matter then. */
async function findAssociation(): Promise<Omit<FileAssociationStatus, 'supported'>> {
  const chosen = await queryRegistryNamedValue(userChoiceKey, 'ProgId')
  if (chosen) {
    const associated = isCommandForCurrentExe(await getOpenCommandByProgId(chosen))
    const message = associated ? '当前系统默认由 Selvane 打开 .qz 文件' : '当前系统默认应用不是 Selvane'
    return { associated, source: 'userChoice', message }
  }
  const registered = await queryRegistryDefaultValue('HKCR\\.qz')
  if (!registered) return { associated: false, source: 'not-found', message: '.qz 扩展尚未建立系统关联' }
  const associated = isCommandForCurrentExe(await getOpenCommandByProgId(registered))
  const message = associated ? '检测到 .qz 关联指向 Selvane' : '检测到 .qz 关联，但未指向当前 Selvane'
  return { associated, source: 'classRoot', message }
}

/** Registers this program for programme files; where Windows keeps another choice, the user is led to its settings. */
export async function fixQzFileAssociation(): Promise<FileAssociationFixResult> {
  const failed = { success: false, associated: false } as const
  if (process.platform !== 'win32') {
    return {
      ...failed,
      requiresManualAction: false,
      openedSystemSettings: false,
      message: '当前平台不支持此操作',
    }
  }
  if (!app.isPackaged) {
    const openedSystemSettings = await openQzAssociationSettings()
    const message = openedSystemSettings
      ? '开发环境不支持自动关联，已打开系统默认应用设置'
      : '开发环境不支持自动关联，请手动在系统默认应用中设置 .qz 的打开方式'
    return { ...failed, requiresManualAction: true, openedSystemSettings, message }
  }

  const associated = await applyCurrentUserQzAssociation().then(
    async () => (await checkQzFileAssociation()).associated,
    () => false,
  )
  if (associated) {
    const message = '已完成 .qz 文件关联'
    return { success: true, associated, requiresManualAction: false, openedSystemSettings: false, message }
  }
  const openedSystemSettings = await openQzAssociationSettings()
  const message = openedSystemSettings
    ? '自动关联未生效，已打开系统默认应用设置'
    : '自动关联未生效，请手动在系统默认应用中设置 .qz 的打开方式'
  return { ...failed, requiresManualAction: true, openedSystemSettings, message }
}

/** True when one of Windows' settings pages could be opened. */
export async function openQzAssociationSettings(): Promise<boolean> {
  if (process.platform !== 'win32') return false
  for (const address of ['ms-settings:defaultapps', 'ms-settings:']) {
    try {
      await shell.openExternal(address)
      return true
    } catch {
      // Older versions of Windows only know the second address.
    }
  }
  return false
}

async function applyCurrentUserQzAssociation(): Promise<void> {
  if (!app.isPackaged) throw new Error('开发环境不支持自动注册 .qz 文件关联')
  await upsertRegistryString(`${userClasses}\\.qz`, QZ_PROG_ID)
  await upsertRegistryString(`${userClasses}\\${QZ_PROG_ID}`, 'Selvane Program')
  await upsertRegistryString(`${userClasses}\\${QZ_PROG_ID}\\DefaultIcon`, `"${process.execPath}",0`)
  await upsertRegistryString(
    `${userClasses}\\${QZ_PROG_ID}\\shell\\open\\command`,
    `"${process.execPath}" "%1"`,
  )
}

async function getOpenCommandByProgId(progId: string): Promise<string | null> {
  return (
    (await queryRegistryDefaultValue(`${userClasses}\\${progId}\\shell\\open\\command`)) ??
    (await queryRegistryDefaultValue(`HKCR\\${progId}\\shell\\open\\command`))
  )
}

function isCommandForCurrentExe(command: string | null): boolean {
  const executable = process.execPath.replaceAll('/', '\\').toLowerCase()
  return command?.toLowerCase().includes(executable) ?? false
}
