import { projectorAPI } from '../../system/projector'
import { closeInnermost, ESCAPE_PRIORITY } from '../../ui/escape-chain'
import { pressFromScreen } from '../../ui/input/key-owner'
import { logFailure } from './on-air'

/**
 * After F5 the hall's window has the keyboard, and nobody sees that. The operator's keys work all the same, as if nothing
 * in this window had the focus: a field that somebody has typed in gets none of them.
 */
export const takeScreenKeys = (): (() => void) =>
  openOutputs.onKey((pressed, profileId) => {
    if (pressed.key !== 'Escape') {
      pressFromScreen(pressed)
    } else if (!closeInnermost(ESCAPE_PRIORITY.PROJECTOR)) {
      const closed = profileId === null ? projectorAPI.close() : projectorAPI.closeInstance(profileId)
      closed.catch(logFailure)
    }
  })
