// @vitest-environment happy-dom
// @vitest-environment-options { "url": "http://phones.local/" }
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PhoneMessage, ServiceMessage } from '../../bridge/phones/messages'
import {
  type IdentityProof,
  KEY_HEADER,
  NAME_HEADER,
  PHONE_PATHS,
  REFUSALS,
} from '../../bridge/phones/requests'
import {
  backToHosts,
  chooseHost,
  chooseProfile,
  enterHost,
  sendPassword,
  startConnection,
  typedPassword,
  typePassword,
} from './connection'
import { hmac } from './hmac'
import { usePhone } from './phone-store'
import { AUTOMATIC, BUILT_IN } from './profile-choice'

/** The computer's end of a connection. */
class Line {
  /**
   * `connection.ts` compares `readyState` with `WebSocket.OPEN`, and once the global is stubbed
   * that is this field. Without it no message would ever be sent.
   */
  static readonly OPEN = 1
  static all: Line[] = []
  static get latest(): Line {
    return Line.all.at(-1)!
  }

  readyState = 0
  readonly heard: PhoneMessage[] = []
  onopen: (() => void) | null = null
  onmessage: ((event: { data: string }) => void) | null = null
  onerror: (() => void) | null = null
  onclose: (() => void) | null = null

  /** without what the phone says about itself */
  readonly address: string
  constructor(address: string) {
    this.address = address.replace(/\/\?.*/, '')
    Line.all.push(this)
  }

  send(text: string): void {
    this.heard.push(JSON.parse(text))
  }

  /**
   * Tells nobody, unlike `breaks`: the connection code takes its handlers off before it closes a
   * line, so nothing there waits for `onclose`.
   */
  close(): void {
    this.readyState = 3
  }

  opens(): void {
    this.readyState = Line.OPEN
    this.onopen?.()
  }

  says(...messages: readonly ServiceMessage[]): void {
    for (const message of messages) this.onmessage?.({ data: JSON.stringify(message) })
  }

  /**
   * Error before close, as in a browser: `fail` sets 'error', then `lose` turns it into
   * 'disconnected' and sets the timer for the next attempt. The error text stays.
   */
  breaks(): void {
    this.readyState = 3
    this.onerror?.()
    this.onclose?.()
  }
}

const phone = usePhone.getState
const HOST = '192.168.1.20:3456'
const MOVED = '192.168.1.77:3456'
const NAME = 'stage.local:3456'
const SECRET = 'ab'.repeat(32)

/** The computer that answers over http, to its address and, if it is the same one, to its name. */
let address: string
let secret: string
/**
 * Takes the place of `fetch`, whichever host is asked: a test moves the computer by setting
 * `address`, and puts another in its place by setting `secret`. The key header holds an id and the
 * secret with a space between, as `askForAddress` splits it. The proof only fits if the phone
 * learned the same secret before.
 */
async function answer(url: string): Promise<Response> {
  const { pathname, searchParams } = new URL(url)
  if (pathname !== PHONE_PATHS.proof) {
    return new Response('{}', { headers: { [NAME_HEADER]: NAME, [KEY_HEADER]: `7 ${secret}` } })
  }
  const proof = hmac(secret, `${searchParams.get('challenge')} ${address}`)
  return Response.json({ address, proof } satisfies IdentityProof)
}
const output = (id: string, canvasWidth = 1920) => ({ id, name: id, canvasWidth, canvasHeight: 1080 })

let stop: () => void

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', Line)
  vi.stubGlobal('fetch', answer)
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  localStorage.clear()
  usePhone.setState(usePhone.getInitialState(), true)
  Line.all = []
  address = HOST
  secret = SECRET
  // Comes last because it looks up the host history: with storage not yet empty, a computer saved
  // by an earlier test could be probed and add a line of its own.
  stop = startConnection()
})
afterEach(() => {
  stop()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('an address without a port has the usual one, and none is no address', () => {
  enterHost('  ')
  expect([phone().connection, phone().error !== '', Line.all]).toEqual(['host_selection', true, []])
  enterHost(' 192.168.1.20 ')
  expect([phone().connection, Line.latest.address]).toEqual(['connecting', `ws://${HOST}`])
})

test('without a password the first page opens the display, and the phone says what it follows', () => {
  chooseHost(HOST)
  Line.latest.opens()
  // Even a page with no data lets the phone in, as `enter` runs whatever came. With no outputs the
  // choice has no `profileId`, so the subscription leaves that field out.
  Line.latest.says({ type: 'profiles_list', profiles: [] }, { type: 'projector_update', data: null })
  expect(phone().connection).toBe('connected')
  expect(Line.latest.heard.at(-1)).toEqual({ type: 'subscribe', mode: 'projector' })
})

test('a phone keeps its words while the line is lost, until a password is asked for or another computer chosen', async () => {
  const page = (content: string) =>
    ({ type: 'projector_update', data: { type: 'lyrics', content } }) as unknown as ServiceMessage
  const hall: ServiceMessage = { type: 'profiles_list', profiles: [output('hall')] }
  const seen = () => [phone().isJoined, phone().projection?.content]
  chooseHost(HOST)
  Line.latest.opens()
  // The first page after opening is the one for phones that follow no output. It is shown here
  // since there is nothing else yet, then the hall's own replaces it.
  Line.latest.says(hall, page('of all'), page('of the hall'))
  Line.latest.breaks()
  expect([phone().connection, ...seen()]).toEqual(['disconnected', true, 'of the hall'])
  await vi.advanceTimersByTimeAsync(5000)
  Line.latest.opens()
  // Nobody wants to see another output for a moment.
  Line.latest.says(hall, page('of all'))
  expect([phone().connection, ...seen()]).toEqual(['connected', true, 'of the hall'])
  Line.latest.says(page('next'))
  expect(seen()).toEqual([true, 'next'])
  Line.latest.says({ type: 'auth_required' })
  expect(phone().isJoined).toBe(false)
  Line.latest.says({ type: 'auth_result', success: true })
  expect(phone().isJoined).toBe(true)
  chooseHost('192.168.1.99:3456')
  expect(phone().isJoined).toBe(false)
})

test('a preview is put together from what has changed', () => {
  chooseHost(HOST)
  Line.latest.opens()
  const preview = { slideType: 'sermon', content: 'one', sermonManuscript: 'long', items: [] } as never
  Line.latest.says(
    { type: 'preview_update', data: preview },
    { type: 'preview_change', data: { content: null, sermonManuscript: null, currentIndex: 1 } },
  )
  // Nulls aren't all treated alike: `content` keeps its null, while `sermonManuscript` drops out
  // (`toEqual` would accept undefined there, too). What the change doesn't name, such as `items`,
  // stays.
  expect(phone().preview).toEqual({ slideType: 'sermon', content: null, items: [], currentIndex: 1 })
})

test('a password that is being checked is neither wrong nor sent twice', () => {
  chooseHost(HOST)
  Line.latest.opens()
  Line.latest.says({ type: 'auth_required' })
  typePassword('oil')
  sendPassword()
  // The text is cleared for this refusal only, and only while the field still holds what was sent,
  // here 'oil'.
  Line.latest.says({ type: 'auth_result', success: false, error: '密码错误' })
  expect(typedPassword(phone())).toBe('')
  const refused = phone().error
  expect([refused !== '', phone().isCheckingPassword]).toEqual([true, false])
  typePassword('lamp')
  sendPassword()
  expect([phone().error, phone().isCheckingPassword]).toEqual(['', true])
  expect(Line.latest.heard.at(-1)).toEqual({ type: 'auth', password: 'lamp' })
  Line.latest.says({ type: 'auth_result', success: true })
  expect([phone().connection, phone().isCheckingPassword]).toEqual(['connected', false])
})

test.each([
  ['the same computer at a new address is found by its name', SECRET, MOVED, false],
  ['a computer that only calls itself by the same name isn’t followed', 'cd'.repeat(32), HOST, true],
])('%s', async (_name, secretOfNamesake, found, isReplaced) => {
  chooseHost(HOST)
  Line.latest.opens()
  // Lets the http answers come in, as that is where the phone learns the computer's name and key.
  // It needs both to search by name after the line is lost.
  await vi.advanceTimersByTimeAsync(0)
  address = MOVED
  secret = secretOfNamesake
  Line.latest.says({ type: 'auth_required' })
  typePassword('lamp')
  Line.latest.breaks()
  // The same address first, then the name.
  await vi.advanceTimersByTimeAsync(5000)
  // This line never opened, which is what starts the search: `lose` looks for a known computer
  // only then, and `follow` asks for it by name after the wait.
  Line.latest.breaks()
  await vi.advanceTimersByTimeAsync(5000)
  // The same secret proves MOVED, and the phone goes there. With the other secret the proof
  // doesn't fit, so `follow` gets null, sets `isReplaced` and tries the old address again.
  expect(Line.latest.address).toBe(`ws://${found}`)
  expect(phone().isReplaced).toBe(isReplaced)
  Line.latest.opens()
  expect([typedPassword(phone()), phone().isReplaced]).toEqual(['lamp', false])
})

// The text is stored with its host and merely hidden from others, so choosing the first computer
// again brings it back.
test('a password is only meant for the computer that it was typed for', () => {
  chooseHost(HOST)
  typePassword('lamp')
  chooseHost('192.168.1.99:3456')
  expect(typedPassword(phone())).toBe('')
  chooseHost(HOST)
  expect(typedPassword(phone())).toBe('lamp')
})

test.each([
  ['is sent to the same computer once more, and the text stays', HOST, HOST, SECRET, true, 'lamp'],
  ['is sent to it at its new address, too', MOVED, MOVED, SECRET, true, 'lamp'],
  ['is never sent to another computer at its address', HOST, HOST, 'cd'.repeat(32), false, ''],
])('after a lost line the password %s', async (_name, reached, proven, ownSecret, isIn, left) => {
  chooseHost(HOST)
  Line.latest.opens()
  await vi.advanceTimersByTimeAsync(0)
  Line.latest.says({ type: 'auth_required' })
  typePassword('lamp')
  sendPassword()
  Line.latest.says({ type: 'auth_result', success: true })
  address = proven
  secret = ownSecret
  Line.latest.breaks()
  await vi.advanceTimersByTimeAsync(5000)
  if (reached !== HOST) {
    Line.latest.breaks()
    await vi.advanceTimersByTimeAsync(5000)
  }
  const line = Line.latest
  expect(line.address).toBe(`ws://${reached}`)
  line.opens()
  line.says({ type: 'auth_required' })
  // The request for a password came before the proof was in, so `comeBack` has been waiting. Only
  // now is it decided whether the password goes out.
  await vi.advanceTimersByTimeAsync(0)
  // The whole list is compared: nothing else, not even a subscription, goes out before the
  // computer lets the phone in.
  expect(line.heard).toEqual(isIn ? [{ type: 'auth', password: 'lamp' }] : [])
  expect([phone().isJoined, typedPassword(phone())]).toEqual([isIn, left])
  line.says({ type: 'auth_result', success: false, error: REFUSALS.wrongPassword })
  expect([phone().connection, phone().isJoined]).toEqual(['auth_required', false])
})

test.each([
  ['who opened the page by its name goes on at its address', NAME, true],
  ['one that passes the question on gets nothing', HOST, true],
  ['behind a router the password is asked for again', NAME, false],
])('a computer proves that it is reached at another address: %s', async (_name, host, isInReach) => {
  // In all three cases the computer proves MOVED although the phone reached it at `host`. The
  // phone then asks at MOVED itself: if that is confirmed it moves there, otherwise it stays and
  // wants the password, with the text kept.
  chooseHost(host)
  Line.latest.opens()
  await vi.advanceTimersByTimeAsync(0)
  typePassword('lamp')
  Line.latest.says({ type: 'auth_result', success: true })
  address = MOVED
  if (!isInReach) {
    const isAtAddress = (url: string) => new URL(url).host === MOVED
    vi.stubGlobal('fetch', (url: string) =>
      isAtAddress(url) ? Promise.reject(new TypeError()) : answer(url),
    )
  }
  Line.latest.breaks()
  await vi.advanceTimersByTimeAsync(5000)
  const first = Line.latest
  first.opens()
  first.says({ type: 'auth_required' })
  await vi.advanceTimersByTimeAsync(0)
  expect([first.address, first.heard]).toEqual([`ws://${host}`, []])
  expect([phone().isJoined, Line.latest.address]).toEqual([isInReach, `ws://${isInReach ? MOVED : host}`])
  if (isInReach) {
    Line.latest.opens()
    Line.latest.says({ type: 'auth_required' })
    await vi.advanceTimersByTimeAsync(0)
  }
  expect(typedPassword(phone())).toBe('lamp')
  expect(Line.latest.heard).toEqual(isInReach ? [{ type: 'auth', password: 'lamp' }] : [])
})

test('a line that is lost again before the computer has proved anything leaves the text there', async () => {
  chooseHost(HOST)
  Line.latest.opens()
  await vi.advanceTimersByTimeAsync(0)
  typePassword('lamp')
  Line.latest.says({ type: 'auth_result', success: true })
  Line.latest.breaks()
  await vi.advanceTimersByTimeAsync(5000)
  // A failed request is not the same as a wrong proof: nobody can tell who is there, so `comeBack`
  // loses the line and tries again, with the phone still joined and the text kept.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  Line.latest.opens()
  Line.latest.says({ type: 'auth_required' })
  await vi.advanceTimersByTimeAsync(0)
  expect([phone().connection, phone().isJoined, Line.latest.heard]).toEqual(['disconnected', true, []])
  vi.stubGlobal('fetch', answer)
  await vi.advanceTimersByTimeAsync(5000)
  Line.latest.opens()
  Line.latest.says({ type: 'auth_required' })
  await vi.advanceTimersByTimeAsync(0)
  expect(Line.latest.heard).toEqual([{ type: 'auth', password: 'lamp' }])
})

test('going back to the list of computers ends every attempt', async () => {
  chooseHost(HOST)
  Line.latest.breaks()
  expect(phone().connection).toBe('disconnected')
  backToHosts()
  // Twelve times the wait between attempts, yet the one line stays the only one, as `giveUp` has
  // cleared the timer.
  await vi.advanceTimersByTimeAsync(60_000)
  expect([phone().connection, Line.all.length]).toEqual(['host_selection', 1])
})

test('the phone follows what its chooser says, whichever outputs the programme has', () => {
  chooseHost(HOST)
  const line = Line.latest
  line.opens()
  // Sends a new list of outputs and gives the chooser's entry with the output of the last
  // subscription, undefined if that named none. When the choice hasn't changed, that subscription
  // may be an older one.
  const followed = (...ids: readonly string[]) => {
    line.says({ type: 'profiles_list', profiles: ids.map((id) => output(id)) })
    const last = line.heard.at(-1)
    return [phone().choice.entry, last?.type === 'subscribe' ? last.profileId : last]
  }
  expect(followed('hall', 'stage')).toEqual([AUTOMATIC, 'hall'])
  chooseProfile('stage')
  expect(followed('hall', 'stage')).toEqual(['stage', 'stage'])
  // Next week's programme has others, and the one after has none.
  expect(followed('chapel')).toEqual([AUTOMATIC, 'chapel'])
  expect(followed()).toEqual([AUTOMATIC, undefined])
  // The chosen entry is kept while the list lacks it, so 'stage' is followed again once it is
  // back.
  expect(followed('hall', 'stage')).toEqual(['stage', 'stage'])
  chooseProfile(BUILT_IN)
  expect(followed('hall')).toEqual([BUILT_IN, undefined])
})
