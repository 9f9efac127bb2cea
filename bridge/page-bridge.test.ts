/*
 * Runs the pages' globals against the real registration and push code, joined by an in-memory line
 * in place of the shell. A request goes from the bridge through `transport.invoke` to the handler
 * that `registerHandlers` stored; a push goes through `page.send` to the listeners that the bridge
 * registered. Both ends meet in the two maps of `createLine`, keyed by channel, so a channel name
 * that differs between them makes a test fail. The line and the bridge are built anew before each
 * test, and no subscription outlives its test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { displays, type domains } from './contract'
import { type AllHandlers, type Handlers, registerHandlers } from './handlers'
import { type ChurchAPI, publishBridge, type SecretsAPI, type SyncAPI, type Transport } from './page-bridge'
import { push } from './push'

type Listener = (...payload: unknown[]) => void

/** A page and a main process in one, with nothing between them. */
function createLine() {
  const handlers = new Map<string, (...args: unknown[]) => unknown>()
  // Holds wrapper objects and not the listeners themselves: a Set would merge the same function
  // added twice, and a subscription made twice has to count twice.
  const listeners = new Map<string, Set<{ listener: Listener }>>()
  const sent: unknown[][] = []
  const page = {
    id: 1,
    isDestroyed: () => false,
    // Delivers at once, within the call, so tests can look at a listener right after a push. The
    // fallback covers channels that nobody listens to or that `off` has dropped.
    send: (channel: string, ...payload: unknown[]) => {
      for (const { listener } of listeners.get(channel) ?? []) listener(...payload)
    },
  }
  const transport: Transport = {
    // Being async, it turns a plain reply into a promise and a throwing handler into a rejection.
    // A channel without a handler answers undefined.
    invoke: async (channel, ...args) => handlers.get(channel)?.({ sender: page }, ...args),
    send: (channel, ...args) => void sent.push([channel, ...args]),
    on: (channel, listener) => {
      const registrations = listeners.get(channel) ?? new Set()
      listeners.set(channel, registrations)
      const registration = { listener }
      registrations.add(registration)
      // Removes this one registration; a second call finds nothing to delete and leaves the others
      // alone.
      return () => void registrations.delete(registration)
    },
    // Drops the whole set of a channel, whoever subscribed.
    off: (channel) => void listeners.delete(channel),
    values: { platform: 'darwin' },
  }
  const ipc = {
    handle: (channel: string, handler: (event: { sender: typeof page }, ...args: unknown[]) => unknown) =>
      void handlers.set(channel, handler as (...args: unknown[]) => unknown),
    on: () => {},
  }
  return { page, transport, ipc, sent }
}

let line: ReturnType<typeof createLine>
let bridge: { church: ChurchAPI; sync: SyncAPI; secrets: SecretsAPI }

beforeEach(() => {
  line = createLine()
  // Starts empty, since `publishBridge` puts the globals on it; the cast holds only after that
  // call.
  bridge = {} as typeof bridge
  publishBridge(bridge, line.transport)
})

test('the globals are frozen, and a language that the system did not tell is an empty text', () => {
  expect(Object.keys(bridge)).toEqual([
    'church',
    'sync',
    'authAPI',
    'updater',
    'secrets',
    'files',
    'workingCopy',
    'sermonDesk',
    'openOutputs',
    'environment',
  ])
  // `isFrozen` looks at each global itself, not at objects inside it. The transport supplies
  // `platform` but no `systemLanguage`, which is why the latter has to come out as an empty text.
  expect(Object.values(bridge).every(Object.isFrozen)).toBe(true)
  expect(bridge.church).toMatchObject({ platform: 'darwin', systemLanguage: '' })
})

test('a request reaches its handler with the asking page and the arguments, and brings the reply back', async () => {
  const getDisplays = vi.fn(() => [])
  // `identifyDisplays` is not asked here, but the type demands a handler for each request and
  // message of the domain.
  registerHandlers(line.ipc, displays, { getDisplays, identifyDisplays: () => {} })
  expect(await bridge.church.getDisplays()).toEqual([])
  expect(getDisplays).toHaveBeenCalledWith({ sender: line.page })
})

test('a subscription made twice hears everything twice, and each unsubscribe ends one', () => {
  const listener = vi.fn()
  const first = bridge.church.onZoomChanged(listener)
  bridge.church.onZoomChanged(listener)
  push(line.page, 'onZoomChanged', 2)
  expect(listener.mock.calls).toEqual([[2], [2]])
  first()
  // The repeated call must not end the second subscription: two calls from the first push and one
  // from the next make 3, where a lost subscription would leave 2.
  first()
  push(line.page, 'onZoomChanged', 3)
  expect(listener).toHaveBeenCalledTimes(3)
})

test('a widget state arrives as two values', () => {
  const listener = vi.fn()
  bridge.church.onWidgetStateUpdate(listener)
  push(line.page, 'onWidgetStateUpdate', 'countdown', { isRunning: true, remainingTime: 60 })
  expect(listener).toHaveBeenCalledWith('countdown', { isRunning: true, remainingTime: 60 })
})

test('subscriptions that last as long as the page return nothing; offEscape drops those to Escape', () => {
  const { church } = bridge
  const listener = vi.fn()
  const returned = [
    church.onProjectorStatus(listener),
    church.onEscape(listener),
    church.onShowSlide(listener),
    church.onClearSlide(listener),
    church.onProjectorInstanceStatus(listener),
  ]
  expect(returned).toEqual(Array(5).fill(undefined))
  // Now two subscriptions to Escape exist, and `offEscape` has to drop both. The same listener
  // also serves the other channels, so the single call counted at the end can come from
  // `onClearSlide` alone and shows that those survived.
  church.onEscape(listener)
  church.offEscape()
  push(line.page, 'onEscape', false)
  expect(listener).not.toHaveBeenCalled()
  push(line.page, 'onClearSlide')
  expect(listener).toHaveBeenCalledOnce()
})

test('pushes to a page that is gone are dropped', () => {
  const send = vi.fn()
  // The result tells the caller whether the page could be reached: false for no page as well as
  // for a destroyed one.
  expect(push(null, 'onClearSlide')).toBe(false)
  expect(push({ id: 1, send, isDestroyed: () => true }, 'onClearSlide')).toBe(false)
  expect(send).not.toHaveBeenCalled()
})

test('the compiler refuses what the contract does not say', () => {
  const never = () => {
    // @ts-expect-error a handler is missing
    registerHandlers(line.ipc, displays, { identifyDisplays: () => {} })
    // @ts-expect-error a handler answers something else
    registerHandlers(line.ipc, displays, { getDisplays: () => 'two', identifyDisplays: () => {} })
    // @ts-expect-error a push carries something else
    push(line.page, 'onZoomChanged', 'large')
    // @ts-expect-error a push lacks its payload
    push(line.page, 'onShowSlide')
    // @ts-expect-error requests are no pushes
    push(line.page, 'getDisplays')
    // @ts-expect-error a page passes something else
    bridge.church.closeProjectorInstance(5)
    // @ts-expect-error a page expects something else
    const count: Promise<number> = bridge.church.getDisplays()
    // @ts-expect-error most subjects are missing
    const services: AllHandlers = { displays: { getDisplays: () => [], identifyDisplays: () => {} } }
    // @ts-expect-error subjects that only push need no handlers
    const shortcuts: keyof AllHandlers = 'shortcuts'
    // Has no expected error above it: a handler that names its direction as 'next' or 'prev' must
    // be accepted.
    const relay: Handlers<typeof domains.projection>['sendNavigate'] = (
      _context,
      direction: 'next' | 'prev',
    ) => void direction
    return [count, services, shortcuts, relay]
  }
  expect(never).toBeTypeOf('function')
})
