/*
 * Forwards calls to the global `sync` and adds `onControl`, which comes from the `church` bridge
 * instead. Each arrow reads `sync` only when it is called, so this module loads without a bridge
 * and a replaced one counts from the next call.
 */
import type { SyncAPI } from '../../bridge/page-bridge'
import { bridgeMembers } from './members'

/** The service that phones connect to, and what phones ask of the editor. */
export const syncClientAPI: SyncAPI & { readonly onControl: typeof church.onSyncControl } = Object.freeze({
  start: (...args) => sync.start(...args),
  stop: () => sync.stop(),
  getStatus: () => sync.getStatus(),
  setPassword: (...args) => sync.setPassword(...args),
  updateProjectorState: (...args) => sync.updateProjectorState(...args),
  updatePreviewState: (...args) => sync.updatePreviewState(...args),
  updateProjectorStateForProfile: (...args) => sync.updateProjectorStateForProfile(...args),
  updatePreviewStateForProfile: (...args) => sync.updatePreviewStateForProfile(...args),
  updateProfiles: (...args) => sync.updateProfiles(...args),
  ...bridgeMembers({ onControl: 'onSyncControl' }),
})
