import type { BackgroundResource } from '../../bridge/records'

/** There is no copy of it on this computer yet. */
export const isInCloud = ({ source, downloadStatus }: BackgroundResource) =>
  source === 'cloud' && downloadStatus !== 'downloaded'
