import type { AuthAPI } from '../../bridge/page-bridge'

export const authAPI: AuthAPI = Object.freeze({
  login: (...args) => globalThis.authAPI.login(...args),
  poll: (...args) => globalThis.authAPI.poll(...args),
  getState: () => globalThis.authAPI.getState(),
  logout: () => globalThis.authAPI.logout(),
  unbindDevice: () => globalThis.authAPI.unbindDevice(),
  verify: () => globalThis.authAPI.verify(),
  getToken: () => globalThis.authAPI.getToken(),
  onStateChanged: (...args) => globalThis.authAPI.onStateChanged(...args),
})
