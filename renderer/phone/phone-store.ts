import { create } from 'zustand'
import type { ViewMode } from '../../bridge/phones/messages'
import type { PreviewState, ProjectionData, SyncProfile } from '../../bridge/records'
import { getHostHistory, type SyncHostRecord } from './host-history'
import { followEntry, type ProfileChoice, readChosenEntry } from './profile-choice'

/** Each has a page of its own. */
type ConnectionState =
  'host_selection' | 'connecting' | 'auth_required' | 'connected' | 'disconnected' | 'error'

/** Of a sermon. */
export type Tab = 'manuscript' | 'outline' | 'thumbnails'

/** The line of a text that stands at the upper edge, and how much of it has gone up already, from 0 to 1. */
export interface ReadingPlace {
  readonly line: number
  /** it and the next ones, by which it is known again */
  readonly words: readonly string[]
  readonly passed: number
}

/** What somebody has before them on this phone, whatever comes in between. */
interface View {
  readonly mode: ViewMode
  readonly tab: Tab
  /** of manuscripts, by their item */
  readonly places: Readonly<Record<string, ReadingPlace>>
}

interface PhoneState extends View {
  readonly connection: ConnectionState
  /** The computer has let this phone in: what it shows stays readable while the line is lost. */
  readonly isJoined: boolean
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
  /** as it was made in the chooser, whether the output is there or not */
  readonly chosenEntry: string
  readonly choice: ProfileChoice
}

const VIEW_KEY = 'selvane_sync_view'

/** For the page that takes the place of this one: browsers end those of phones that sleep. */
export function keepView(): () => void {
  const store = () => {
    if (document.visibilityState === 'visible') return
    const { mode, tab, places } = usePhone.getState()
    try {
      sessionStorage.setItem(VIEW_KEY, JSON.stringify({ mode, tab, places } satisfies View))
    } catch {
      // A browser that keeps nothing begins anew.
    }
  }
  document.addEventListener('visibilitychange', store)
  return () => document.removeEventListener('visibilitychange', store)
}

function readView(): Partial<View> {
  try {
    return JSON.parse(sessionStorage.getItem(VIEW_KEY) ?? '{}')
  } catch {
    return {}
  }
}

export const usePhone = create<PhoneState>()(() => ({
  connection: 'host_selection',
  isJoined: false,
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
  tab: 'manuscript',
  places: {},
  ...readView(),
  chosenEntry: readChosenEntry(),
  choice: followEntry(readChosenEntry(), []),
}))

/** Of a phone that still shows what it had. */
export const isLineLost = ({ connection }: PhoneState) => connection !== 'connected'

/** Whether the page comes from the computer itself. It then never offers another one. */
export const isDirectAccess = () => !['', '80', '443'].includes(location.port)

/** Where the service hands out files. */
export const useResourceBase = () =>
  usePhone(({ host }) => (host ? `${location.protocol}//${host}/resources` : ''))
