import { projectorAPI } from '../../system/projector'
import { closeInnermost, ESCAPE_PRIORITY } from '../../ui/escape-chain'
import { clearGlobalNumberBuffer, getGlobalNumberBuffer } from '../../ui/input/digit-buffer'
import { pressFromScreen } from '../../ui/input/key-owner'
import { logFailure } from './on-air'

/**
 * Cheap presenters send these keys alone, and lead through the whole service with them. In the editor's window they stay
 * inside the item at hand.
 */
const PRESENTER_KEYS: Readonly<Record<string, string>> = {
  ' ': 'ArrowDown',
  ArrowRight: 'ArrowDown',
  ArrowLeft: 'ArrowUp',
}

/** What stands open behind a screen is out of sight, and no key that is pressed there is meant for it. */
function takeBackDigits(): boolean {
  const hasAny = getGlobalNumberBuffer() !== ''
  clearGlobalNumberBuffer()
  return hasAny
}

/**
 * After F5 the hall's window has the keyboard, and nobody sees that. The operator's keys work all the same, as if nothing
 * in this window had the focus: a field that somebody has typed in gets none of them.
 */
export const takeScreenKeys = (): (() => void) =>
  openOutputs.onKey((pressed, closing, isCovered) => {
    if (pressed.key !== 'Escape') {
      pressFromScreen({ ...pressed, key: PRESENTER_KEYS[pressed.key] ?? pressed.key })
    } else if (!(isCovered ? takeBackDigits() : closeInnermost(ESCAPE_PRIORITY.PROJECTOR)) && closing) {
      projectorAPI.closeInstance(closing).catch(logFailure)
    }
  })
