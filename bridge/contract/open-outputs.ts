import type { PressedKey } from '../records'
import { push, request } from './rows'

/** What happens to projector windows that are open already; `openOutputs` in the editor's page. */
export const openOutputs = {
  /** Another programme has come: each window goes on as one of its outputs. From old to new profile id. */
  rename: request<(names: Readonly<Record<string, string>>) => void>('RENAME_OPEN_OUTPUTS'),
  /** once after each screenshot: the output no longer looks like it */
  onRedrawn: push<[profileId: string]>('PROJECTOR_REDRAWN'),
  /** The operator's key, while a projector window has the keyboard. `profileId` is null for the single one. */
  onKey: push<[key: PressedKey, profileId: string | null]>('PROJECTOR_KEY'),
}
