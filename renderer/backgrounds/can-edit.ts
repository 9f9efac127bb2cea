import type { BackgroundResource } from '../../bridge/records'

/** What ships stays as it is, and what isn't here yet has nothing to change. */
export const canEditMetadata = ({ canEditMetadata, source, downloadStatus }: BackgroundResource) =>
  canEditMetadata ?? (source === 'user' || (source === 'cloud' && downloadStatus === 'downloaded'))
