/*
 * Starts and stops the server for phones on the local network and passes on what the screens and
 * previews show. After a start, a stop or a new password, keepScreensOnAir runs, so that what it
 * keeps follows the server.
 */
import type { localNetwork } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import {
  broadcastPreviewState,
  broadcastPreviewStateForProfile,
  broadcastProjectorState,
  broadcastProjectorStateForProfile,
  setPassword,
  updateProfilesList,
} from '../sync/hub'
import { getStatus, startSyncServer, stopSyncServer } from '../sync/server'
import { keepScreensOnAir } from '../unsaved/unsaved-work'

export const localNetworkHandlers: Handlers<typeof localNetwork> = {
  // Should the app die, the next start lets the same phones in.
  start: (_page, port, password) => startSyncServer(port, password).finally(keepScreensOnAir),
  // With finally this runs after a failed stop as well, and the server's own reply or error still
  // reaches the page.
  stop: () => stopSyncServer().finally(keepScreensOnAir),
  getStatus,
  // The password is set first, so that keepScreensOnAir runs with the new one in force.
  setPassword(_page, password) {
    setPassword(password)
    keepScreensOnAir()
  },
  updateProjectorState: (_page, data) => broadcastProjectorState(data),
  updatePreviewState: (_page, state) => broadcastPreviewState(state),
  updateProjectorStateForProfile: (_page, profileId, data) =>
    broadcastProjectorStateForProfile(profileId, data),
  updatePreviewStateForProfile: (_page, profileId, state) =>
    broadcastPreviewStateForProfile(profileId, state),
  updateProfiles: (_page, profiles) => updateProfilesList(profiles),
}
