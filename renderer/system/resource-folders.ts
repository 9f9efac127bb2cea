import { useCallback, useEffect } from 'react'
import { create } from 'zustand'
import { pathToUrl } from './path-to-url'
import { resourcesAPI } from './resources'

const useResourceFolders = create(() => ({ resources: '', userResources: '' }))

/** Asks once where the pictures and videos lie; what is shown before the answer is drawn again with it. */
export function useLoadedResourceFolders(): void {
  useEffect(() => {
    Promise.all([resourcesAPI.getResourcePath(), resourcesAPI.getUserResourcePath()]).then(
      ([resources, userResources]) => useResourceFolders.setState({ resources, userResources }),
      // Files with a full path still show; the others have no address.
      (error) => console.error('Resource folders unknown:', error),
    )
  }, [])
}

/** Gives a stored path the address under which this page can show it; empty when it has none. */
export function useFileUrl(): (path: string | null | undefined) => string {
  const { resources, userResources } = useResourceFolders()
  return useCallback(
    (path) => {
      if (!path || path.startsWith('file://')) return path ?? ''
      return pathToUrl(path, resources, userResources)
    },
    [resources, userResources],
  )
}
