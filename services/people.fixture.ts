/*
 * Runs the local services in a temporary folder and lets tests talk to them over HTTP as people
 * who are signed in. Everything works on one `services` variable, which `restart` replaces, so the
 * address is read anew at each use. A test ends with `dispose`, or the server and its folder stay
 * behind.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startLocalServices } from '.'
import { controlServices } from './control-client'

const SECRET = 'only-for-this-test'

interface Answer {
  readonly status: number
  readonly body: ReturnType<typeof JSON.parse>
}

export type Call = (method: string, path: string, body?: unknown) => Promise<Answer>

export interface Person {
  readonly id: string
  readonly email: string
  readonly token: string
  readonly deviceToken: string
  readonly call: Call
}

/** Local services in a folder of their own, with a way to sign people in. */
export async function startServicesForTest() {
  const folder = await mkdtemp(join(tmpdir(), '.selvane-services-'))
  const start = (port?: number) => startLocalServices({ folder, port, controlSecret: SECRET })
  let services = await start()

  // Only the token is fixed here, so somebody who signed in before a restart still reaches the
  // services afterwards.
  const callAs =
    (token: string): Call =>
    async (method, path, body) => {
      const response = await fetch(services.url + path, {
        method,
        headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
        body: body === undefined ? undefined : JSON.stringify(body),
      })
      // Every reply is read as JSON, so a call that gets an empty body rejects.
      return { status: response.status, body: JSON.parse(await response.text()) }
    }

  return {
    folder,
    get url() {
      return services.url
    },
    get control() {
      return controlServices(services.url, SECRET)
    },
    /** Each sign-in is a device of its own. */
    async signIn(email: string, name = email.split('@')[0], installation?: string): Promise<Person> {
      const call = callAs('')
      const wanted = { deviceName: 'Booth', installation }
      const device = (await call('POST', '/api/auth/device-authorize', wanted)).body
      // Comes between the two requests: the approval names the user code, and the exchange after
      // it the device code from the same answer.
      await controlServices(services.url, SECRET).approve(device.userCode, email, name)
      const signedIn = await call('POST', '/api/auth/device-token', { deviceCode: device.deviceCode })
      const { session, deviceToken } = signedIn.body
      const { access_token: token, user } = session
      return { id: user.id, email, token, deviceToken, call: callAs(token) }
    },
    // The folder stays, so the new start finds the same database and, without a port, tries the
    // last one first. Stopping has to end before that, since it frees the port.
    async restart(port?: number) {
      await services.stop()
      services = await start(port)
    },
    async dispose() {
      await services.stop()
      await rm(folder, { recursive: true })
    },
  }
}

export type ServicesForTest = Awaited<ReturnType<typeof startServicesForTest>>
