/*
 * Passes sign-in calls on to the bridge's global object, looked up at each call so that the module
 * loads without it. Four operations have their answers put into the page's language; the others
 * pass through unchanged.
 */
import type { AuthAPI } from '../../bridge/page-bridge'
import { inPageLanguage } from './in-page-language'

/**
 * The calls need globalThis: a plain authAPI would mean this object, and each member would call
 * itself without end.
 */
export const authAPI: AuthAPI = Object.freeze({
  login: inPageLanguage((...args) => globalThis.authAPI.login(...args)),
  poll: inPageLanguage((...args) => globalThis.authAPI.poll(...args)),
  getState: () => globalThis.authAPI.getState(),
  logout: () => globalThis.authAPI.logout(),
  unbindDevice: inPageLanguage(() => globalThis.authAPI.unbindDevice()),
  verify: inPageLanguage(() => globalThis.authAPI.verify()),
  getToken: () => globalThis.authAPI.getToken(),
  onStateChanged: (...args) => globalThis.authAPI.onStateChanged(...args),
})
