import type { DeviceAuthorization } from '../records'
import { maybeText, text } from './fields'
import { post } from './route'

/** Strangers send these, and nobody else notices: a name and a code fit into it. */
const FEW_BYTES = 4 * 1024

interface Session {
  readonly access_token: string
  readonly refresh_token: string
}

/** How a device gets a person's sign-in, renews it and gives it up. Nobody is signed in yet. */
export const accounts = {
  /** `installation` tells the program's copy on this computer from others, whoever signs in. */
  authorizeDevice: post(
    '/api/auth/device-authorize',
    { deviceName: text, installation: maybeText },
    FEW_BYTES,
  ).answers<DeviceAuthorization>(),
  claimDevice: post('/api/auth/device-token', { deviceCode: text }, FEW_BYTES).answers<
    | { readonly status: 'pending' | 'expired' }
    | {
        readonly status: 'authorized'
        readonly deviceToken: string
        readonly deviceName?: string
        readonly session: Session & { readonly user: { readonly id: string; readonly email: string } }
      }
  >(),
  verifyDevice: post('/api/auth/device-verify', { deviceToken: text }, FEW_BYTES).answers<{
    readonly valid: boolean
    readonly session?: Session
    readonly deviceName?: string
    readonly boundAt?: string
  }>(),
  revokeDevice: post('/api/auth/device-revoke', { deviceToken: text }, FEW_BYTES),
}
