import type { auth, network } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { getNetworkStatus, updateOnlineStatus } from '../network-status'
import {
  getAccessToken,
  getAuthState,
  initiateLogin,
  logout,
  pollForAuthorization,
  unbindDevice,
  verifyDevice,
} from './auth'

export const authHandlers: Handlers<typeof auth> = {
  authLogin: (_page, deviceName) => initiateLogin(deviceName),
  authPoll: (_page, deviceCode) => pollForAuthorization(deviceCode),
  authLogout: logout,
  authGetState: getAuthState,
  authVerify: verifyDevice,
  authGetToken: getAccessToken,
  authUnbindDevice: unbindDevice,
}

export const networkHandlers: Handlers<typeof network> = {
  getNetworkStatus,
  reportOnlineStatus: (_page, online) => updateOnlineStatus(online),
}
