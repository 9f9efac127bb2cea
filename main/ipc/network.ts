/*
 * Tells pages whether the network is there and takes their own reports of being online.
 */
import type { network } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { getNetworkStatus, updateOnlineStatus } from '../network-status'

export const networkHandlers: Handlers<typeof network> = {
  getNetworkStatus,
  reportOnlineStatus: (_page, online) => updateOnlineStatus(online),
}
