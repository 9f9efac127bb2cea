import { say } from '../say'
import { DamagedProgram } from './damaged-program'

/** A service of many hours with long sermons stays far below. */
export const MAX_JSON_BYTES = 64 * 1024 * 1024

/** Reads text that somebody else may have written, where it can be ended. Throws `DamagedProgram` for what is none. */
export function parseForeignJson(text: string): unknown {
  try {
    // Some editors begin their files with an unseen mark.
    return JSON.parse(text.replace(/^\ufeff/, ''))
  } catch (cause) {
    throw new DamagedProgram(say('program-damaged'), { cause })
  }
}
