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

export const localNetworkHandlers: Handlers<typeof localNetwork> = {
  start: (_page, port, password) => startSyncServer(port, password),
  stop: () => stopSyncServer(),
  getStatus,
  setPassword: (_page, password) => setPassword(password),
  updateProjectorState: (_page, data) => broadcastProjectorState(data),
  updatePreviewState: (_page, state) => broadcastPreviewState(state),
  updateProjectorStateForProfile: (_page, profileId, data) =>
    broadcastProjectorStateForProfile(profileId, data),
  updatePreviewStateForProfile: (_page, profileId, state) =>
    broadcastPreviewStateForProfile(profileId, state),
  updateProfiles: (_page, profiles) => updateProfilesList(profiles),
}
