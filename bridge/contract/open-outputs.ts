import type { Films, PressedKey, RecoveredFilms } from '../records'
import { message, push, request } from './rows'

/** What happens to projector windows that are open already; `openOutputs` in the editor's page. */
export const openOutputs = {
  /** Another programme has come: each window goes on as one of its outputs. From old to new profile id. */
  rename: request<(names: Readonly<Record<string, string>>) => void>('RENAME_OPEN_OUTPUTS'),
  /** The single projector window goes when people see all of these outputs. */
  replaceProjector: request<(profileIds: readonly string[]) => void>('REPLACE_PROJECTOR'),
  /** Where films stand, for the editor's next page: this one may be lost, and the hall's film runs on. */
  keepFilms: message<(films: Films) => void>('KEEP_FILMS'),
  recoverFilms: request<() => RecoveredFilms>('RECOVER_FILMS'),
  /** once after each screenshot: the output no longer looks like it */
  onRedrawn: push<[profileId: string]>('PROJECTOR_REDRAWN'),
  /**
   * The operator's key, while a projector window has the keyboard. `profileId` is null for the single one. `isCovered`: it
   * stands before this window.
   */
  onKey: push<[key: PressedKey, profileId: string | null, isCovered: boolean]>('PROJECTOR_KEY'),
}
