import { join } from 'node:path'
import { isAbsoluteFilePath, isUserResourcePath, stripUserPrefix } from '../../bridge/resource-paths'
import { getResourcePath, getUserDataPath } from '../own-folders'

/** The user's own library of backgrounds. */
export const getUserResourcePath = () => join(getUserDataPath(), 'user-resources')

export const getUserResourceDbPath = () => join(getUserDataPath(), 'user-resources.db')

/** Files of cloud spaces, named by their content. */
export const getCloudCachePath = () => join(getUserDataPath(), 'cloud-cache')

/** Where a file of the cloud catalogue goes, by its resource type. */
export function getCloudResourceDir(resourceType: string): string {
  switch (resourceType) {
    case 'background-image':
      return join(getUserResourcePath(), 'cloud', 'image')
    case 'background-video':
      return join(getUserResourcePath(), 'cloud', 'video')
    case 'bible':
      return join(getUserDataPath(), 'bible')
    default:
      return join(getUserDataPath(), 'downloads')
  }
}

/** The file that a stored media path means; not for cloud references, which have no file of their own. */
export function toAbsolutePath(path: string): string {
  if (isUserResourcePath(path)) return join(getUserResourcePath(), stripUserPrefix(path))
  return isAbsoluteFilePath(path) ? path : join(getResourcePath(), path)
}
