import { useCallback, useEffect, useState } from 'react'
import type { CloudResource, CloudResourceType } from '../../../bridge/records'
import { resourcesAPI } from '../../system/resources'

/** The catalogue's entries of two types, the first type first. Read again on request and after a sync. */
export function useCatalogue(...types: readonly [CloudResourceType, CloudResourceType]) {
  const [images, videos] = types
  const [entries, setEntries] = useState<readonly CloudResource[]>([])

  const read = useCallback(async () => {
    const list = [
      ...(await resourcesAPI.syncGetCloudResources(images)),
      ...(await resourcesAPI.syncGetCloudResources(videos)),
    ]
    setEntries(list)
    return list
  }, [images, videos])

  useEffect(() => {
    const refresh = () => void read().catch((error) => console.error('The catalogue is unknown:', error))
    refresh()
    return resourcesAPI.onSyncCatalogUpdated(refresh)
  }, [read])

  return { entries, read }
}
