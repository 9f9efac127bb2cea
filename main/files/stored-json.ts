import { readFileSync, renameSync, writeFileSync } from 'node:fs'

/** What a file of the user's folder holds; undefined when it is missing or damaged. */
export function readStoredJson(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch {
    return undefined
  }
}

/** In two steps: a crash in between leaves the old file, not half a new one. */
export function writeStoredJson(path: string, value: unknown): void {
  writeFileSync(`${path}.new`, JSON.stringify(value, null, 2))
  renameSync(`${path}.new`, path)
}
