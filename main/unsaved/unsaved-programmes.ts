import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getUserDataPath } from '../own-folders'

/** What no file holds yet, as it was written to the disk: whatever is named in there is still needed. */
export async function readUnsavedProgrammes(): Promise<string[]> {
  const at = (...names: string[]) => join(getUserDataPath(), ...names)
  const setAside = (await readdir(at('set-aside')).catch(() => [])).map((name) => at('set-aside', name))
  const texts: string[] = []
  // In this order: work that is just being taken back goes from the first place to the second.
  for (const file of [at('unsaved-work.left.json'), at('unsaved-work.json'), ...setAside]) {
    texts.push(await readFile(file, 'utf8').catch(textOfNothing))
  }
  return texts
}

/** Only a file that isn't there needs nothing. One that can't be read may need everything. */
function textOfNothing(error: NodeJS.ErrnoException): string {
  if (error.code !== 'ENOENT') throw error
  return ''
}
