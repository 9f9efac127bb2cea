import { useCallback } from 'react'
import type { BackgroundResource } from '../../bridge/records'
import { getVideoThumbnailPath, isAbsoluteFilePath } from '../../bridge/resource-paths'
import { useFileUrl } from '../system/resource-folders'

/** Gives a background the address of its small picture; empty when it has none. */
export function useThumbnailUrl(): (resource: BackgroundResource) => string {
  const toUrl = useFileUrl()
  return useCallback((resource) => getResourceThumbnailUrl(resource, toUrl), [toUrl])
}

export function getResourceThumbnailUrl(
  { source, type, localPath, thumbnailPath, downloadStatus }: BackgroundResource,
  toUrl: (path: string) => string,
): string {
  if (source !== 'cloud') return toUrl(thumbnailPath || localPath)
  if (downloadStatus === 'downloaded' && localPath) {
    return toUrl(type === 'video' ? getVideoThumbnailPath(localPath) : localPath)
  }
  // The catalogue's own thumbnails are web addresses.
  return thumbnailPath && isAbsoluteFilePath(thumbnailPath) ? toUrl(thumbnailPath) : (thumbnailPath ?? '')
}
