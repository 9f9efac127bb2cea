/*
 * Checks how the program judges whether it is online and whether its web service can be reached,
 * against a small HTTP server on this computer. The server answers every request with `nextStatus`
 * and counts the health probes, while `pushed` collects what listeners are told. Each test loads
 * the module afresh, since its state lives in the module.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'

let webService: Server
let nextStatus = 200
let probes = 0
const pushed: string[] = []

beforeAll(async () => {
  webService = createServer((request, response) => {
    probes += request.method === 'HEAD' && request.url === '/health' ? 1 : 0
    response.writeHead(nextStatus, { Location: '/elsewhere' }).end()
  })
  // Port 0 lets the system pick a free one, so the address is known only after listening has
  // begun.
  await new Promise<void>((resolve) => webService.listen(0, '127.0.0.1', resolve))
  vi.stubEnv('HEALTH_CHECK_URL', `http://127.0.0.1:${(webService.address() as AddressInfo).port}/health`)
})

afterAll(() => {
  vi.unstubAllEnvs()
  // Connections kept alive would otherwise hold up the closing.
  webService.closeAllConnections()
  webService.close()
})

/** The module as it is at the start of the program. */
async function startNetworkStatus() {
  vi.resetModules()
  const network = await import('./network-status')
  network.onNetworkStatusChange(({ online, serverReachable }) => pushed.push(`${online} ${serverReachable}`))
  return network
}

beforeEach(() => {
  probes = 0
  nextStatus = 200
  // Emptied in place, because the listeners write to this same array.
  pushed.length = 0
})

test('offline, a service on this computer still counts; one that is gone doesn’t', async () => {
  const network = await startNetworkStatus()
  network.updateOnlineStatus(true)
  // The module starts out as online, so hearing it again neither pushes nor probes.
  expect([pushed, probes]).toEqual([[], 0])

  network.updateOnlineStatus(false)
  // The repeated report adds no push and no second probe.
  network.updateOnlineStatus(false)
  expect(pushed).toEqual(['false false'])
  await vi.waitFor(() => expect(pushed).toEqual(['false false', 'false true']))
  expect(probes).toBe(1)

  network.updateOnlineStatus(true)
  nextStatus = 503
  await network.checkServerReachable()
  expect(network.getNetworkStatus()).toEqual({ online: true, serverReachable: false })
})

test('an answer from before the network changed says nothing any more', async () => {
  const network = await startNetworkStatus()
  const check = network.checkServerReachable()
  nextStatus = 503
  network.updateOnlineStatus(false)
  await check
  expect(network.getNetworkStatus()).toEqual({ online: false, serverReachable: false })
  expect(pushed).toEqual(['false false'])
})

// The server gives every path the same status, so a followed redirect would only meet another 301:
// the redirect itself counts as reachable. A 404 doesn't, although a server answered.
test.each([
  [301, true],
  [404, false],
  [503, false],
])('an answer of %i counts as reachable: %s', async (status, reachable) => {
  nextStatus = status
  const network = await startNetworkStatus()
  expect(await network.pingServer()).toBe(reachable)
})
