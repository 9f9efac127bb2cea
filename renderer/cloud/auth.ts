import { create } from 'zustand'
import { spaces } from '../../bridge/platform/files'
import type { AuthState, DeviceAuthorization, SpaceInfo } from '../../bridge/records'
import { authAPI } from '../system/auth'
import { askPlatform } from './ask-platform'
import { normalizeSpaceInfo } from './space-info'

interface AuthSession extends AuthState {
  /** true until the sign-in is known */
  readonly isLoading: boolean
  readonly spaces: { readonly personal: readonly SpaceInfo[]; readonly team: readonly SpaceInfo[] }
  /** the space that the cloud screens show */
  readonly currentSpaceId: string | null
  /** The platform has ended the sign-in, and the person is renewing it beside what they have open. */
  readonly isSigningInAnew: boolean
  /** How often that was done. The platform takes each for a new computer, which holds no file yet. */
  readonly signInsAnew: number
}

/** Failures of the main process and of the platform reach the caller; the session then stays as it was. */
interface AuthActions {
  setAuthState(state: AuthState): void
  /** starts a sign-in that the user approves in the browser */
  login(): Promise<DeviceAuthorization>
  /** true once the user has approved; the session is then there */
  pollAuth(deviceCode: string): Promise<boolean>
  setSigningInAnew(isSigningInAnew: boolean): void
  logout(): Promise<void>
  unbindDevice(): Promise<void>
  verify(): Promise<void>
  checkAuth(): Promise<void>
  loadSpaces(): Promise<void>
  setCurrentSpace(spaceId: string | null): void
}

const signedOut = {
  isAuthenticated: false,
  user: null,
  accessToken: null,
  deviceName: null,
  boundAt: null,
  spaces: { personal: [], team: [] },
  currentSpaceId: null,
  isSigningInAnew: false,
} as const

/** The sign-in of the main process as this window knows it, and the user's spaces. */
export const useAuthStore = create<AuthSession & AuthActions>()((set, get) => {
  const takeState = async () => get().setAuthState(await authAPI.getState())
  const known = globalThis.environment?.signIn

  return {
    ...signedOut,
    lastVerifiedAt: null,
    signInsAnew: 0,
    ...known,
    isLoading: !known,

    setAuthState: ({ isAuthenticated, user, accessToken, lastVerifiedAt, deviceName, boundAt }) =>
      set({ isAuthenticated, user, accessToken, lastVerifiedAt, deviceName, boundAt, isLoading: false }),

    login: () => authAPI.login(),
    pollAuth: async (deviceCode) => {
      // The main process tells of the new sign-in before it answers.
      const before = get().user
      const isApproved = await authAPI.poll(deviceCode)
      if (!isApproved) return false
      await takeState()
      if (get().isSigningInAnew) set({ isSigningInAnew: false, signInsAnew: get().signInsAnew + 1 })
      if (before && before.id !== get().user?.id) {
        // Somebody else has other spaces.
        set({ spaces: signedOut.spaces, currentSpaceId: null })
        get()
          .loadSpaces()
          .catch((error) => console.warn('[auth]', error))
      }
      return true
    },
    setSigningInAnew: (isSigningInAnew) => set({ isSigningInAnew }),
    logout: async () => {
      await authAPI.logout()
      set(signedOut)
    },
    unbindDevice: async () => {
      await authAPI.unbindDevice()
      set(signedOut)
    },
    verify: async () => {
      await authAPI.verify()
      await takeState()
    },
    checkAuth: async () => {
      set({ isLoading: true })
      await takeState()
    },

    loadSpaces: async () => {
      const reply = await askPlatform(spaces.list, {})
      if (!reply) return
      const personal = (reply.personal ?? []).map(normalizeSpaceInfo)
      const team = (reply.team ?? []).map(normalizeSpaceInfo)
      set(({ currentSpaceId }) => ({
        spaces: { personal, team },
        currentSpaceId: currentSpaceId ?? personal[0]?.id ?? null,
      }))
    },
    setCurrentSpace: (currentSpaceId) => set({ currentSpaceId }),
  }
})

/** Follows the sign-in until the function it returns is called. */
export function initAuthListener(): () => void {
  const { isLoading, setAuthState, checkAuth } = useAuthStore.getState()
  const unsubscribe = authAPI.onStateChanged(setAuthState)
  // Known since the page's start, it may only have changed a moment ago: nobody has to wait for that.
  const checked = isLoading ? checkAuth() : authAPI.getState().then(setAuthState)
  checked.catch((error) => console.error('The sign-in is unknown', error))
  return unsubscribe
}
