import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getUserDataPath } from '../own-folders'

/**
 * What no file holds yet, as it was written to the disk: whatever is named in there is still needed. Meanwhile work may be
 * set aside or taken back, which moves it from one place to another.
 */
export async function readUnsavedProgrammes(): Promise<string[]> {
  const at = (...names: string[]) => join(getUserDataPath(), ...names)
  const texts: string[] = []
  const read = async (path: string) => texts.push(await readFile(path, 'utf8').catch(nothingThere('')))
  await read(at('unsaved-work.left.json'))
  await read(at('unsaved-work.json'))
  for (const name of await readdir(at('set-aside')).catch(nothingThere([]))) await read(at('set-aside', name))
  await read(at('unsaved-work.json'))
  return texts
}

/** Only a file that isn't there needs nothing. One that can't be read may need everything. */
const nothingThere =
  <T>(nothing: T) =>
  (error: NodeJS.ErrnoException): T => {
    if (error.code !== 'ENOENT') throw error
    return nothing
  }
