import { buildUrl } from '../../cloud/platform-address'
import { systemAPI } from '../../system/system'

/** The product's website stands on the same server as the platform. */
export const openSite = (path: string) => systemAPI.openExternal(buildUrl(path))
