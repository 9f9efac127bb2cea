import type { AuthAPI } from '../../bridge/page-bridge'
import { inWords } from './in-words'

export const authAPI: AuthAPI = Object.freeze({
  login: inWords((...args) => globalThis.authAPI.login(...args)),
  poll: inWords((...args) => globalThis.authAPI.poll(...args)),
  getState: () => globalThis.authAPI.getState(),
  logout: () => globalThis.authAPI.logout(),
  unbindDevice: inWords(() => globalThis.authAPI.unbindDevice()),
  verify: inWords(() => globalThis.authAPI.verify()),
  getToken: () => globalThis.authAPI.getToken(),
  onStateChanged: (...args) => globalThis.authAPI.onStateChanged(...args),
})
