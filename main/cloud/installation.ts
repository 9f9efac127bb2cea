import { randomUUID } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { app } from '../../shell'

let known: string | undefined

/** Tells this copy of the program from others, whoever signs in here. */
export function installationId(): string {
  known ??= readOrMake(join(app.getPath('userData'), 'installation-id'))
  return known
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
      console.warn('[auth] 无法保存安装标识:', error)
    }
    return id
  }
}
