import { useCallback, useEffect } from 'react'
import { create } from 'zustand'
import { useNewestAddress } from './new-addresses'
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

/** The address under which pages first get a file that has this path; empty when it has none. */
export function findFileUrl(
  path: string | null | undefined,
  folders = useResourceFolders.getState(),
): string {
  if (!path || path.startsWith('file://')) return path ?? ''
  return pathToUrl(path, folders.resources, folders.userResources)
}

/** For screens, which are told when a file is another one. */
export function useFirstUrl(): (path: string) => string {
  const folders = useResourceFolders()
  return useCallback((path) => findFileUrl(path, folders), [folders])
}

/** Gives a stored path the address under which this page can show what the file holds by now; empty when it has none. */
export function useFileUrl(): (path: string | null | undefined) => string {
  const folders = useResourceFolders()
  const toNewest = useNewestAddress()
  return useCallback((path) => toNewest(findFileUrl(path, folders)), [folders, toNewest])
}
