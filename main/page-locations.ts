import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export type PageName = 'editor' | 'sermon' | 'projector'

/** The app's own folder: the same for its sources, its bundle (whatever chunk this ends up in) and a package. */
const appFolder = findAppFolder(dirname(fileURLToPath(import.meta.url)))

/** What ships with the app beside its code. */
export const resourcesFolder = join(appFolder, 'resources')

/** The page for phones, built apart: nothing else of the program lies there. */
export const phoneFolder = join(appFolder, 'dist', 'phone')

export function pageFile(page: PageName): string {
  return join(appFolder, 'dist', 'renderer', `${page}.html`)
}

let bridgeScript: string | undefined

/** The script that gives a page its bridge to the main process. */
export function readBridgeScript(): string {
  bridgeScript ??= readFileSync(join(appFolder, 'dist', 'preload', 'preload.js'), 'utf8')
  return bridgeScript
}

function findAppFolder(folder: string): string {
  const parent = dirname(folder)
  return existsSync(join(folder, 'package.json')) || parent === folder ? folder : findAppFolder(parent)
}
