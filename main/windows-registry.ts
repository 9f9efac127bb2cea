import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const run = promisify(execFile)

async function reg(...args: string[]): Promise<string> {
  const { stdout } = await run('reg', args, { windowsHide: true, timeout: 5000 })
  return stdout
}

/** The default value of a registry key, or null when the key or its value is missing. */
export async function queryRegistryDefaultValue(key: string): Promise<string | null> {
  return reg('query', key, '/ve').then(parseRegistryValue, () => null)
}

export async function queryRegistryNamedValue(key: string, valueName: string): Promise<string | null> {
  return reg('query', key, '/v', valueName).then(parseRegistryValue, () => null)
}

/** Sets the default value of a key, creating the key when needed. */
export async function upsertRegistryString(key: string, value: string): Promise<void> {
  await reg('add', key, '/ve', '/t', 'REG_SZ', '/d', value, '/f')
}

/** The tool prints one indented line for each value: its name, its type, then the value, which may hold blanks. */
export function parseRegistryValue(output: string): string | null {
  const line = output
    .split(/\r?\n/)
    .map((text) => text.trim())
    .find((text) => text.includes('REG_'))
  return line?.match(/REG_\w+\s+(.*)$/)?.[1].trim() || null
}
