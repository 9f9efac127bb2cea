import { buildUrl } from '../../../shared/api/platform-fetch'
import { systemAPI } from '../../../shared/system-api'

/** The product's website stands on the same server as the platform. */
export const openSite = (path: string) => systemAPI.openExternal(buildUrl(path))
