import { CONTROL_HEADER, type Fault, type RecordedRequest } from './control'

export type { Fault, RecordedRequest }

/** Drives services that were started with a control secret. For tests. */
export function controlServices(url: string, secret: string) {
  async function call<T>(method: string, path: string, body?: unknown): Promise<T> {
    const response = await fetch(`${url}/__control/${path}`, {
      method,
      headers: { 'Content-Type': 'application/json', [CONTROL_HEADER]: secret },
      body: body === undefined ? undefined : JSON.stringify(body),
    })
    if (!response.ok) throw new Error(`${method} ${path}: ${response.status} ${await response.text()}`)
    return response.json() as Promise<T>
  }

  return {
    /** Makes the next calls of a route fail, wait or go unanswered. */
    fail: (fault: Fault) => call('POST', 'faults', fault),
    /** The requests so far, oldest first; those to this interface are left out. */
    requests: () => call<RecordedRequest[]>('GET', 'requests'),
    reset: () => call('POST', 'reset', {}),
    /** Approves a waiting device as the person at the browser would. */
    approve: (userCode: string, email: string, name: string) =>
      call('POST', 'approve', { userCode, email, name }),
    /** Takes a person who has signed in before into a team. */
    join: (teamId: string, email: string, role: 'admin' | 'editor' | 'viewer') =>
      call('POST', 'join', { teamId, email, role }),
    expireCode: (userCode: string) => call('POST', 'expire-code', { userCode }),
    /** For access tokens issued from now on. The program renews them a minute before they expire. */
    setAccessTokenLifetime: (seconds: number) => call('POST', 'access-token-lifetime', { seconds }),
  }
}
