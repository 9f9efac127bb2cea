import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Without them the browser offers to translate Chinese pages, on the projector too; no flag stops that. */
const firstPreferences = { translate: { enabled: false } }

/** Gives a new profile its settings; the browser keeps them from then on. */
export function prepareProfile(profileFolder: string): void {
  const folder = join(profileFolder, 'Default')
  mkdirSync(folder, { recursive: true })
  try {
    writeFileSync(join(folder, 'Preferences'), JSON.stringify(firstPreferences), { flag: 'wx' })
  } catch {
    // The profile has been used before.
  }
}
