/*
 * Asks the Windows registry whether `.qz` files open with the running executable, and on request
 * registers it for the current user. The check looks at the user's own choice first and at the
 * general classes after it, and compares the open command it finds with `process.execPath`. The
 * repair writes its keys, then runs the same check again to judge whether that helped, and
 * otherwise opens a settings page. Unpackaged runs and other systems get their answers before the
 * registry is touched.
 */
import type { FileAssociationFixResult, FileAssociationStatus } from '../bridge/records/files'
import { describe, KnownFailure, say } from '../bridge/say'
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
    return { ...unsupported, supported: false, ...say('association-unknown-here') }
  }
  if (!app.isPackaged) {
    return { ...unsupported, supported: true, ...say('association-needs-installation') }
  }
  try {
    return { supported: true, ...(await findAssociation()) }
  } catch (error) {
    const failure = say('association-check-failed', { reason: describe(error) })
    return { supported: true, associated: false, source: 'error', ...failure }
  }
}

/** What the user chose in Windows goes before any registration, so the classes don't matter then. */
async function findAssociation(): Promise<Omit<FileAssociationStatus, 'supported'>> {
  const chosen = await queryRegistryNamedValue(userChoiceKey, 'ProgId')
  if (chosen) {
    const associated = isCommandForCurrentExe(await getOpenCommandByProgId(chosen))
    const finding = say(associated ? 'association-chosen' : 'association-chosen-other')
    return { associated, source: 'userChoice', ...finding }
  }
  // HKCR is Windows' merged view of the classes of the user and of the machine, so this finds an
  // installation for all users as well as what `applyCurrentUserQzAssociation` has written.
  const registered = await queryRegistryDefaultValue('HKCR\\.qz')
  if (!registered) return { associated: false, source: 'not-found', ...say('association-missing') }
  const associated = isCommandForCurrentExe(await getOpenCommandByProgId(registered))
  const finding = say(associated ? 'association-found' : 'association-found-other')
  return { associated, source: 'classRoot', ...finding }
}

/** Registers this program for programme files; where Windows keeps another choice, the user is led to its settings. */
export async function fixQzFileAssociation(): Promise<FileAssociationFixResult> {
  const failed = { success: false, associated: false } as const
  if (process.platform !== 'win32') {
    return {
      ...failed,
      requiresManualAction: false,
      openedSystemSettings: false,
      ...say('association-impossible-here'),
    }
  }
  if (!app.isPackaged) {
    const openedSystemSettings = await openQzAssociationSettings()
    const advice = say(openedSystemSettings ? 'association-settings-open' : 'association-by-hand')
    return { ...failed, requiresManualAction: true, openedSystemSettings, ...advice }
  }

  // A write that fails counts as not associated. So does one that succeeds while `UserChoice`
  // still names another program, because the check puts that first. Both go on to the settings
  // page.
  const associated = await applyCurrentUserQzAssociation().then(
    async () => (await checkQzFileAssociation()).associated,
    () => false,
  )
  if (associated) {
    const done = { success: true, associated, requiresManualAction: false, openedSystemSettings: false }
    return { ...done, ...say('association-done') }
  }
  const openedSystemSettings = await openQzAssociationSettings()
  const advice = say(openedSystemSettings ? 'association-failed-settings-open' : 'association-failed-by-hand')
  return { ...failed, requiresManualAction: true, openedSystemSettings, ...advice }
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
  if (!app.isPackaged) throw new KnownFailure(say('association-needs-installation'))
  // The extension only names the ProgId. The command stands under the ProgId's own key, where
  // `getOpenCommandByProgId` looks for it, so one without the other gives no association.
  await upsertRegistryString(`${userClasses}\\.qz`, QZ_PROG_ID)
  await upsertRegistryString(`${userClasses}\\${QZ_PROG_ID}`, 'Selvane Program')
  await upsertRegistryString(`${userClasses}\\${QZ_PROG_ID}\\DefaultIcon`, `"${process.execPath}",0`)
  // The quotes keep paths with spaces in one piece, and Windows puts the path of the opened file
  // in place of `%1`.
  await upsertRegistryString(
    `${userClasses}\\${QZ_PROG_ID}\\shell\\open\\command`,
    `"${process.execPath}" "%1"`,
  )
}

/**
 * The merged classes are asked only when the user's own give null or undefined. An empty command
 * is kept, and matches no executable afterwards.
 */
async function getOpenCommandByProgId(progId: string): Promise<string | null> {
  return (
    (await queryRegistryDefaultValue(`${userClasses}\\${progId}\\shell\\open\\command`)) ??
    (await queryRegistryDefaultValue(`HKCR\\${progId}\\shell\\open\\command`))
  )
}

/**
 * A command holds more than the path, so the path is searched for inside it, in lower case because
 * Windows ignores case there: `C:\Apps\Q.exe` is found in `"c:\apps\q.exe" "%1"`. Without a
 * command the answer is false.
 */
function isCommandForCurrentExe(command: string | null): boolean {
  const executable = process.execPath.replaceAll('/', '\\').toLowerCase()
  return command?.toLowerCase().includes(executable) ?? false
}
