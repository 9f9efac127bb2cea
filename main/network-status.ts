import { joinAddress } from '../bridge/join-address'
import type { NetworkStatus } from '../bridge/records'
import { webServiceUrl } from './cloud/platform'

const REQUEST_TIMEOUT = 8_000
const PING_INTERVAL = 30_000

let status: NetworkStatus = { online: true, serverReachable: true }
let statusChangeCallback: ((status: NetworkStatus) => void) | undefined
let repeatedCheck: NodeJS.Timeout | undefined
let checks = 0

export const getNetworkStatus = (): NetworkStatus => ({ ...status })

/** Registers the one listener; it gets the record after each change. */
export function onNetworkStatusChange(callback: (status: NetworkStatus) => void): void {
  statusChangeCallback = callback
}

/** Keeps an eye on the web service, which can fail and come back while the computer stays online. */
export function initNetworkService(): void {
  clearInterval(repeatedCheck)
  repeatedCheck = setInterval(checkServerReachable, PING_INTERVAL)
  // Never the reason why the program doesn't end.
  repeatedCheck.unref()
  void checkServerReachable()
}

/**
 * Takes the page's word on whether the computer is online. Offline, the service may still run on this computer: it
 * counts as gone until it has answered.
 */
export function updateOnlineStatus(online: boolean): void {
  if (online === status.online) return
  change({ online, serverReachable: online && status.serverReachable })
  void checkServerReachable()
}

export async function checkServerReachable(): Promise<void> {
  checks += 1
  const check = checks
  const serverReachable = await pingServer()
  // The network may have changed while the answer was on its way: the next one counts.
  if (check === checks && serverReachable !== status.serverReachable) change({ ...status, serverReachable })
}

/** Whether the web service gives a sign of life. A redirection is one too. */
export async function pingServer(): Promise<boolean> {
  try {
    const address = process.env.HEALTH_CHECK_URL || joinAddress(webServiceUrl(), 'health')
    const response = await fetch(address, {
      method: 'HEAD',
      redirect: 'manual',
      signal: AbortSignal.timeout(REQUEST_TIMEOUT),
    })
    return response.status >= 200 && response.status < 400
  } catch {
    return false
  }
}

function change(next: NetworkStatus): void {
  status = next
  statusChangeCallback?.(getNetworkStatus())
}
