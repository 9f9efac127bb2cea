import { create } from 'zustand'
import type { ViewMode } from '../../bridge/phones/messages'
import type { PreviewState, ProjectionData, SyncProfile } from '../../bridge/records'
import { getHostHistory, type SyncHostRecord } from './host-history'
import { followEntry, type ProfileChoice, readChosenEntry } from './profile-choice'

/** Each has a page of its own. */
type ConnectionState =
  'host_selection' | 'connecting' | 'auth_required' | 'connected' | 'disconnected' | 'error'

interface PhoneState {
  readonly connection: ConnectionState
  /** what went wrong, in words; empty when nothing did */
  readonly error: string
  /** As typed; kept, so that nobody types it again after a lost connection. No other computer may learn it. */
  readonly password: { readonly text: string; readonly host: string | null }
  /** the computer takes its time with those who guess */
  readonly isCheckingPassword: boolean
  /** the computer that the phone is, was or will be connected to: address and port */
  readonly host: string | null
  /** another computer answers to the name of this one */
  readonly isReplaced: boolean
  readonly hosts: readonly SyncHostRecord[]
  /** the computer that the page tries by itself as it opens */
  readonly probedHost: string | null
  readonly profiles: readonly SyncProfile[]
  readonly projection: ProjectionData | null
  readonly preview: PreviewState | null
  readonly mode: ViewMode
  /** as it was made in the chooser, whether the output is there or not */
  readonly chosenEntry: string
  readonly choice: ProfileChoice
}

export const usePhone = create<PhoneState>()(() => ({
  connection: 'host_selection',
  error: '',
  password: { text: '', host: null },
  isCheckingPassword: false,
  host: null,
  isReplaced: false,
  hosts: getHostHistory(),
  probedHost: null,
  profiles: [],
  projection: null,
  preview: null,
  mode: 'projector',
  chosenEntry: readChosenEntry(),
  choice: followEntry(readChosenEntry(), []),
}))

/** Whether the page comes from the computer itself. It then never offers another one. */
export const isDirectAccess = () => !['', '80', '443'].includes(location.port)

/** Where the service hands out files. */
export const useResourceBase = () =>
  usePhone(({ host }) => (host ? `${location.protocol}//${host}/resources` : ''))
