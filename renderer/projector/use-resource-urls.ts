import { useCallback, useEffect, useState } from 'react'
import { resourcesAPI } from '../shared/api/resources'
import { pathToUrl } from '../shared/path-to-url'

/** Turns the paths of a programme into addresses; pictures are drawn again once the folders are known. */
export function useResourceUrls(): (path: string) => string {
  const [[resources, userResources], setFolders] = useState(['', ''])
  useEffect(() => {
    Promise.all([resourcesAPI.getResourcePath(), resourcesAPI.getUserResourcePath()]).then(
      setFolders,
      (error) => console.error('[SlideDisplay] Resource folders unknown:', error),
    )
  }, [])
  return useCallback((path) => pathToUrl(path, resources, userResources), [resources, userResources])
}
