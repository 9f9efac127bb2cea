import { Writable } from 'node:stream'
import { setImmediate, setTimeout as wait } from 'node:timers/promises'
import type { Response } from 'express'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { JsonText } from './json-text'
import { type Person, type ServicesForTest, startServicesForTest } from './people.fixture'

let services: ServicesForTest
let ana: Person
let ben: Person

beforeAll(async () => {
  services = await startServicesForTest()
  ana = await services.signIn('ana@example.org')
  ben = await services.signIn('ben@example.org')
})
afterAll(() => services.dispose())

const MANY = 40

test('whoever sends very much at once waits behind somebody who asks for little', async () => {
  const body = { checksums: Array.from({ length: 1000 }, (_, at) => String(at).padStart(32, '0')) }
  let answered = 0
  const flood = Array.from({ length: MANY }, async () => {
    const { status } = await ben.call('POST', '/api/resources/resolve', body)
    answered += 1
    return status
  })
  await wait(50)
  for (let time = 0; time < 5; time++) expect((await ana.call('GET', '/api/spaces')).status).toBe(200)
  expect(answered).toBeLessThan(MANY / 2)
  // Nobody is refused for it.
  expect(new Set(await Promise.all(flood))).toEqual(new Set([200]))
})

test('a long answer leaves the others their turn, however fast its line is', async () => {
  const line = new Writable({ write: (_piece, _encoding, done) => done() })
  const response = Object.assign(line, { type: () => {} }) as unknown as Response
  const calendar = new JsonText(...Array<string>(1000).fill('x'.repeat(5000)))
  let isSent = false
  const sending = calendar.send(response).then(() => {
    isSent = true
  })
  let turns = 0
  for (; !isSent; turns++) await setImmediate()
  await sending
  expect(turns).toBeGreaterThan(10)
})
