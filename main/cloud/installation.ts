import { randomUUID } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getUserDataPath } from '../own-folders'

const known = new Map<string, string>()

/** Tells this copy of the program from others, whoever signs in here. */
export function installationId(): string {
  const path = join(getUserDataPath(), 'installation-id')
  const id = known.get(path) ?? readOrMake(path)
  known.set(path, id)
  return id
}

function readOrMake(path: string): string {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    const id = randomUUID()
    try {
      writeFileSync(path, id, { flag: 'wx', mode: 0o600 })
    } catch (error) {
      // It serves for this run, at least.
      console.warn('[auth] the name of this installation could not be stored:', error)
    }
    return id
  }
}
