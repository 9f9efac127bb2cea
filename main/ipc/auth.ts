/*
 * Answers the page's sign-in requests by handing each one to the cloud account code, without
 * keeping any state here.
 */
import type { auth } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import {
  getAccessToken,
  getAuthState,
  initiateLogin,
  logout,
  pollForAuthorization,
  unbindDevice,
  verifyDevice,
} from '../cloud/auth'
import { giveLockBack } from '../cloud/open-file-lock'

export const authHandlers: Handlers<typeof auth> = {
  authLogin: (_page, deviceName) => initiateLogin(deviceName),
  authPoll: (_page, deviceCode) => pollForAuthorization(deviceCode),
  authLogout: async () => {
    // The lock goes back first, and logout waits for it: a rejection here ends the request before
    // the sign-out begins.
    await giveLockBack()
    await logout()
  },
  authGetState: getAuthState,
  authVerify: verifyDevice,
  authGetToken: getAccessToken,
  authUnbindDevice: unbindDevice,
}
