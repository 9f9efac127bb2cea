import {
  accessSync,
  chmodSync,
  constants,
  copyFileSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { app, dialog } from '../shell'
import { getPreferredSystemLanguage } from './system-language'

/**
 * The program doesn't start without these. Whoever has started it once as the administrator can't write into those made
 * then.
 */
const NEEDED = ['', 'chromium', 'chromium/Default', 'cloud-services']

/** Why nothing can be kept in the user's data folder; undefined when all is well. */
export function findDataFolderFault(): Error | undefined {
  try {
    // Asking for the folder makes it.
    const folders = NEEDED.map((name) => join(app.getPath('userData'), name)).filter(existsSync)
    for (const folder of folders) {
      const trace = join(folder, 'can-be-written')
      writeFileSync(trace, '')
      rmSync(trace, { force: true })
    }
  } catch (error) {
    // A full disk is no reason to stay closed on a Sunday: what is there can still be shown.
    return (error as NodeJS.ErrnoException).code === 'ENOSPC' ? undefined : (error as Error)
  }
}

/**
 * Single files may be the administrator's as well: the databases, and with them the sign-in. In a folder of their own,
 * users can put a copy in the place of each. Only for the one instance that runs, before it opens any.
 */
export function takeFilesBack(): void {
  const folders = ['', 'cloud-services'].map((name) => join(app.getPath('userData'), name)).filter(existsSync)
  for (const folder of folders) {
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      const path = join(folder, entry.name)
      if (!entry.isFile() || isWritable(path)) continue
      try {
        takeBack(path)
      } catch (error) {
        // The program goes on without what it can't even read: it asks for the sign-in again.
        console.warn('A file cannot be written to:', (error as Error).message)
      }
    }
  }
}

function takeBack(path: string): void {
  try {
    // One's own may only be locked, as everything is that was copied from a disc.
    chmodSync(path, 0o600)
  } catch {
    copyFileSync(path, `${path}.new`)
    chmodSync(`${path}.new`, 0o600)
    renameSync(`${path}.new`, path)
  }
}

function isWritable(path: string): boolean {
  try {
    accessSync(path, constants.W_OK)
    return true
  } catch {
    return false
  }
}

/** Says in a window what has to be mended, and ends the program. */
export async function tellDataFolderFault(fault: NodeJS.ErrnoException): Promise<void> {
  console.error('The data folder cannot be written to:', fault.message)
  const isChinese = getPreferredSystemLanguage().startsWith('zh')
  // The window's own browser needs a place, too.
  const place = mkdtempSync(join(tmpdir(), 'selvane-'))
  const folder = fault.path?.replace(/[\\/]can-be-written$/, '') ?? ''
  process.env.SELVANE_USER_DATA = place
  await app.whenReady()
  await dialog.showMessageBox(null, {
    type: 'error',
    title: 'Selvane',
    message: isChinese
      ? 'Selvane 无法打开：不能写入保存设置和资料的文件夹'
      : 'Selvane can’t open: the folder for its settings and files can’t be written to',
    detail: isChinese
      ? `${folder}\n\n请检查此文件夹的权限，然后重新打开 Selvane。`
      : `${folder}\n\nCheck the permissions of this folder, then open Selvane again.`,
  })
  process.once('exit', () => rmSync(place, { recursive: true, force: true }))
  app.exit(1)
}
