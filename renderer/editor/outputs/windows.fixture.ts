import type { ProjectorInstanceStatus } from '../../../bridge/records'

/** The windows of these outputs are open, as the main process tells it. */
export const openWindows = (...ids: readonly string[]) => ({
  statuses: Object.fromEntries(
    ids.map((profileId): [string, ProjectorInstanceStatus] => [profileId, { profileId, isOpen: true }]),
  ),
})
