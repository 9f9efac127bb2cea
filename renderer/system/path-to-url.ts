import { toFileUrl } from '../../bridge/file-url'
import {
  isAbsoluteFilePath,
  isCloudRefPath,
  isUserResourcePath,
  stripUserPrefix,
} from '../../bridge/resource-paths'

/**
 * The `file:` address under which a page can show a resource. The two folders come from the bridge and may still be
 * empty: the address then loads nothing, and the page draws again once it knows them. A file that is only in the
 * cloud has no address.
 */
export function pathToUrl(filePath: string, resourcePath = '', userResourcePath = ''): string {
  if (isCloudRefPath(filePath)) return ''
  if (isUserResourcePath(filePath)) return toFileUrl(`${userResourcePath}/${stripUserPrefix(filePath)}`)
  return toFileUrl(isAbsoluteFilePath(filePath) ? filePath : `${resourcePath}/${filePath}`)
}
