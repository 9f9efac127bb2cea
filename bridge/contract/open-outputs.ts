import type { Films, PressedKey, RecoveredFilms } from '../records'
import type { OutputPlan } from '../seats'
import { message, push, request } from './rows'

/** Which display shows what; `openOutputs` in the editor's page. */
export const openOutputs = {
  /** Another programme has come, or other outputs in this one. */
  takePlan: request<(plan: OutputPlan) => void>('TAKE_OUTPUT_PLAN'),
  /** Each output on its own display, beside what is lit. */
  openAll: request<() => void>('OPEN_ALL_OUTPUTS'),
  /** Also what is covered, or waits for a display. */
  closeAll: request<() => void>('CLOSE_ALL_OUTPUTS'),
  /** Somebody has chosen a display for an output, or none. This computer remembers it. */
  putOnDisplay: request<(profileId: string, displayId: number | null) => void>('PUT_OUTPUT_ON_DISPLAY'),
  /** Where films stand, for the editor's next page: this one may be lost, and the hall's film runs on. */
  keepFilms: message<(films: Films) => void>('KEEP_FILMS'),
  recoverFilms: request<() => RecoveredFilms>('RECOVER_FILMS'),
  /** once after each screenshot: the output no longer looks like it */
  onRedrawn: push<[profileId: string]>('PROJECTOR_REDRAWN'),
  /**
   * The operator's key, while a projector window has the keyboard. `closing`: the output that it closes when there is
   * nothing before that. `isCovered`: the window stands before this one.
   */
  onKey: push<[key: PressedKey, closing: string | null, isCovered: boolean]>('PROJECTOR_KEY'),
}
