import { createHash } from 'node:crypto'
import { mkdir, readFile, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { hostOf } from '../../bridge/checks/media-sources'
import { getUserDataPath } from '../own-folders'
import { isWithin } from './is-within'
import { replaceSafely } from './replace-safely'

const PICTURE = /\.(png|jpe?g|gif|webp|bmp|svg)$/i
const LARGEST = 50 * 1024 * 1024
/** Word for the Mac has a place of its own for them. */
const WORDS_CLIPBOARD = /[\\/]msohtmlclip/i

/**
 * Word processors put the pictures of a copied text into a folder that is emptied soon, and use the same names for the
 * next ones. Answers the address of a copy that stays, and null for a picture that stays where it is.
 */
export async function keepPastedPicture(address: string): Promise<string | null> {
  if (!/^file:/i.test(address) || hostOf(address) !== undefined || !PICTURE.test(address)) return null
  const path = fileURLToPath(address)
  const isPassing = isWithin(tmpdir(), path) || WORDS_CLIPBOARD.test(path)
  if (!isPassing || isWithin(getUserDataPath(), path)) return null
  const found = await stat(path).catch(() => null)
  if (!found?.isFile() || found.size > LARGEST) return null
  const bytes = await readFile(path)
  const folder = join(getUserDataPath(), 'pasted-pictures')
  await mkdir(folder, { recursive: true })
  const name = createHash('sha256').update(bytes).digest('hex').slice(0, 32)
  const copy = join(folder, name + extname(path).toLowerCase())
  await replaceSafely(copy, (file) => file.writeFile(bytes))
  return pathToFileURL(copy).href
}
