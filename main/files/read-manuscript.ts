/*
 * Turns a manuscript file into text, or refuses it with a reason the user can read; the cheap
 * checks come before the costly ones.
 */
import { readFile, stat } from 'node:fs/promises'
import { isOversizeText, MAX_LETTERS_WITH_PICTURES } from '../../bridge/checks/refuse-oversize'
import { decodeText } from '../../bridge/decode-text'
import { KnownFailure, say } from '../../bridge/say'
import { refuseHugePicturesIn } from '../resources/measure-picture'
import { checkIsFile } from './check-file'

/** Bytes of a letter, at most. */
const LONGEST_LETTER = 4

/** The words of a manuscript file, whatever program has written it. */
export async function readManuscript(path: string): Promise<string> {
  await checkIsFile(path)
  const { size } = await stat(path)
  // Refuses by size before anything is loaded. The bound is loose: text of one-byte letters may
  // pass with four times too many, which the check after decoding catches.
  if (size > LONGEST_LETTER * MAX_LETTERS_WITH_PICTURES) throw new KnownFailure(say('sermon-too-long'))
  const text = decodeText(await readFile(path))
  if (text === undefined) throw new KnownFailure(say('not-a-text'))
  if (isOversizeText(text, 'manuscript')) throw new KnownFailure(say('sermon-too-long'))
  refuseHugePicturesIn(text)
  return text
}
