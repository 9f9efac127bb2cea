import { statSync } from 'node:fs'

/** What can't be looked at, such as a network drive that has gone, is no folder to go to. */
export function isFolder(path: string): boolean {
  try {
    return statSync(path).isDirectory()
  } catch {
    return false
  }
}
