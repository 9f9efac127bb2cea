import { joinAddress } from '../../bridge/join-address'

/** As the main process takes it beside a token: without a slash at its end. */
export const platformAddress = () => environment.platformApiUrl.replace(/\/+$/, '')

/** The full address of a path of the cloud platform. */
export const buildUrl = (path: string) => joinAddress(environment.platformApiUrl, path)
