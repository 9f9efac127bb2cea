/*
 * Checks the queue of usage events from outside: how it is cut into batches, what a failed sending
 * does, and what is kept or dropped. The browser's globals are replaced by stubs, and fetch
 * answers with the current status and records what it accepted.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { flushEvents, getDeviceId, initAnalytics, setAnalyticsEnabled, trackEvent } from './usage-events'

/**
 * Bodies of the requests answered with 200; refused ones don't show up here.
 */
let sent: { readonly deviceId: string; readonly events: readonly { readonly name: string }[] }[]
let status = 200
const names = () => sent.map(({ events }) => events.map(({ name }) => name))

beforeEach(() => {
  sent = []
  status = 200
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  })
  vi.stubGlobal('document', { documentElement: { lang: 'zh-CN' } })
  vi.stubGlobal('environment', { platformApiUrl: 'http://platform.test' })
  vi.stubGlobal('church', { platform: 'linux' })
  vi.stubGlobal('fetch', async (_address: string, { body }: { body: string }) => {
    if (status === 200) sent.push(JSON.parse(body))
    return new Response('{}', { status })
  })
  // The module and its queue outlive each test. Switching off empties the queue, switching on lets
  // events in again; the storage stub has to be in place before.
  setAnalyticsEnabled(false)
  setAnalyticsEnabled(true)
})

// The failed flush takes 1 to 50 out and puts them back before 51 to 120. With the newest that
// makes 121, sent as 50, 50 and 21; the fourth turn finds nothing to send.
test('events go out in batches, and a failed batch comes back before the newer ones', async () => {
  for (let number = 1; number <= 120; number++) trackEvent(`${number}`)
  status = 500
  await flushEvents()
  trackEvent('newest')
  status = 200
  for (let turn = 0; turn < 4; turn++) await flushEvents()
  expect(names().map((batch) => batch.length)).toEqual([50, 50, 21])
  expect(names().flat()).toEqual([...Array.from({ length: 120 }, (_, index) => `${index + 1}`), 'newest'])
  expect(sent[0].deviceId).toMatch(/^[0-9a-f]{32}$/)
  expect(getDeviceId()).toBe(sent[0].deviceId)
})

test('whoever says no is not counted, not even later', async () => {
  trackEvent('before')
  setAnalyticsEnabled(false)
  trackEvent('meanwhile')
  setAnalyticsEnabled(true)
  await flushEvents()
  expect(sent).toEqual([])
})

test('the newest two hundred of an earlier run are taken up', async () => {
  const events = Array.from({ length: 250 }, (_, index) => ({ name: `${index}`, properties: {}, time: 0 }))
  localStorage.setItem('qz-analytics-queue', JSON.stringify(events))
  // The returned function is called at once, so no timer is left running; the queue has been
  // loaded by then. Of 0 to 249 the last 200 stay, which begin at 50.
  initAnalytics(true)()
  await flushEvents()
  expect(names()[0][0]).toBe('50')
})
