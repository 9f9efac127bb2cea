import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export type PageName = 'editor' | 'sermon' | 'projector'

/** The program's own folder: the same for its sources, its bundle (whatever chunk this ends up in) and a package. */
const programFolder = findProgramFolder(dirname(fileURLToPath(import.meta.url)))

/** What ships with the program beside its code. */
export const resourcesFolder = join(programFolder, 'resources')

/** The page for phones, built apart: nothing else of the program lies there. */
export const phoneFolder = join(programFolder, 'dist', 'phone')

export function pageFile(page: PageName): string {
  return join(programFolder, 'dist', 'renderer', `${page}.html`)
}

let bridgeScript: string | undefined

/** The script that gives a page its bridge to the main process. */
export function readBridgeScript(): string {
  bridgeScript ??= readFileSync(join(programFolder, 'dist', 'preload', 'preload.js'), 'utf8')
  return bridgeScript
}

function findProgramFolder(folder: string): string {
  const parent = dirname(folder)
  return existsSync(join(folder, 'package.json')) || parent === folder ? folder : findProgramFolder(parent)
}
