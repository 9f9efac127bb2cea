/*
 * Runs the phone service on a real local port and checks it from outside, through WebSocket
 * phones, plain HTTP requests and raw sockets. Pages, previews and passwords go in through the
 * hub's functions; `TestPhone` objects and `ask` read what comes out on the network, and
 * `commands` reads what phones have caused in the editor window. A test starts the service first,
 * since `start` sets the `port` that `phone` and `ask` use. The service's modules are shared by
 * all tests and keep what they were shown, so the hooks empty the global page and preview before a
 * test, and afterwards drop the phones and stop the server.
 */
import { createHmac, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { appendFile, readdir, readFile, rm, stat, symlink, writeFile } from 'node:fs/promises'
import { Agent, request } from 'node:http'
import { connect, createServer } from 'node:net'
import { basename, extname } from 'node:path'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { toFileUrl } from '../../bridge/file-url'
import { ASKS_FOR_DRAWINGS, KEY_HEADER } from '../../bridge/phones/requests'
import type {
  PreviewState,
  ProjectionData,
  SlideStyle,
  SvgAnimationWidget,
  SyncControlMessage,
  Widget,
} from '../../bridge/records'
import { findNewAddresses } from '../files/file-versions'
import { importCustomFont } from '../fonts/custom-fonts'
import { savePackage } from '../programs/package-writer'
import { announcement, programmeOf, setUpTestFolder } from '../programs/programme.fixture'
import { setEditorWindow } from '../windows/current-editor'
import { closeScreen, openScreenOn, takeOutputPlan } from '../windows/screens'
import { BrowserWindow, display, displays } from '../windows/shell.fixture'
import {
  broadcastPreviewState,
  broadcastPreviewStateForProfile,
  broadcastProjectorState,
  broadcastProjectorStateForProfile,
  broadcastVideoState,
  broadcastWidgetState,
  setPassword,
  updateProfilesList,
} from './hub'
import { getLocalIPAddress } from './lan-address'
import { TestPhone } from './phone.fixture'
import { getStatus, startSyncServer, stopSyncServer } from './server'

// Vitest moves this call above the imports, so the service's own modules also get the fixture when
// they load the shell.
vi.mock('../../shell', () => import('../windows/shell.fixture'))

const { at, media } = setUpTestFolder()
/**
 * One window serves all tests, and what is pushed to it stays in `webContents.received` until
 * `commands` takes it out. A test that leaves commands there hands them to the next one.
 */
const editor = new BrowserWindow({})

const page = (content: string, more: Partial<ProjectionData> = {}) =>
  ({ type: 'lyrics', title: '', content, ...more }) as ProjectionData
const preview = (slideTitle: string) => ({ slideTitle }) as PreviewState
const hall = { id: 'hall', name: '主堂', canvasWidth: 1920, canvasHeight: 1080 }
const video = { isPlaying: true, currentTime: 3, duration: 9, volume: 1, playbackRate: 1, muted: false }

/**
 * Filled by `start` and read at the moment of each call. It keeps its value after a stop, which
 * lets a test start the service again on the same port.
 */
let port = 0
let phones: TestPhone[] = []

/**
 * Port 0 lets the system pick a free one, and the returned status carries the port that was really
 * opened.
 */
async function start(password = ''): Promise<void> {
  ;({ port } = await startSyncServer(0, password))
}

/**
 * Tests open phones through this and not through `TestPhone.connect`, so that the hook after each
 * test can drop them.
 */
async function phone(path?: string): Promise<TestPhone> {
  const connected = await TestPhone.connect(port, path)
  phones.push(connected)
  return connected
}

/** How files of these kinds begin. */
const BEGINNINGS: Readonly<Record<string, string>> = {
  '.jpg': '\xff\xd8\xff\xe0',
  '.png': '\x89PNG\r\n\x1a\n',
  '.MKV': '\x1a\x45\xdf\xa3',
  '.mp4': '\0\0\0\x20ftypisom',
  '.ttf': '\0\x01\0\0',
}

/** A real picture, film or font, as far as anybody looks. */
async function realMedia(name: string): Promise<string> {
  const path = await media(name)
  // In latin1 each character becomes one byte, so '\xff' stays a single byte where UTF-8 would
  // write two. The lookup minds upper and lower case, and a kind without an entry, such as .db,
  // gets a text that still holds "content of", which is what the test about strangers searches
  // for.
  const content = Buffer.from(`${BEGINNINGS[extname(name)]}content of ${basename(name)}`, 'latin1')
  await writeFile(path, content)
  return path
}

/** Where the page that a phone gets says that its pictures and films are. */
async function receivedPage(): Promise<ProjectionData> {
  // Works only while no password is set. The phone gets the global page on connecting and the page
  // of the hall as the answer to its subscription, so the first `projector_update` is thrown away
  // and the second is returned.
  const one = await phone()
  one.send({ type: 'subscribe', mode: 'projector', profileId: 'hall' })
  await one.gets('projector_update')
  return (await one.gets('projector_update')).data as ProjectionData
}

/**
 * The page names its picture without a leading slash and with its characters as they are, so
 * callers put the result through `encodeURI` before they ask for it.
 */
const pictureAddress = async () => `/${(await receivedPage()).style.background?.path}`

const ask = (path: string, options?: RequestInit) => fetch(`http://127.0.0.1:${port}${path}`, options)
/**
 * Each entry is a channel with its command, and only the command is kept. Taking the entries out
 * means that a call returns just what came since the previous one.
 */
const commands = () =>
  editor.webContents.received.splice(0).map(([, command]) => command as SyncControlMessage)

/** Without the pause in which phones wait for the end of a burst: it would run into what comes next. */
function atOnce(broadcast: () => void): void {
  // Only `setTimeout` is faked, and only for this synchronous stretch, because the sockets need
  // real time. `broadcast` must do its work without awaiting: whatever ran later would meet the
  // real clock again and wait out the pause.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  broadcast()
  vi.runAllTimers()
  vi.useRealTimers()
}

beforeAll(() => setEditorWindow(editor as never))
// Stopping the server doesn't clear what the hub was shown, so the last test's global page and
// preview would greet this test's phones. The list of outputs is put back too, as a test may have
// replaced it.
beforeEach(() => {
  atOnce(() => {
    broadcastProjectorState(null)
    broadcastPreviewState(null)
  })
  updateProfilesList([hall])
})
// A test may have stopped the service itself: `stopSyncServer` then returns at once. The list is
// emptied so that the next test doesn't drop these phones again.
afterEach(async () => {
  for (const phone of phones) phone.leave()
  phones = []
  await stopSyncServer()
})

test('a large drawing isn’t on every page, but asked for by its name, and whole for phones that can’t ask', async () => {
  await start()
  // 500,011 characters, against the few of the star that stays in the page as it is.
  const logo = `<svg>${'photo'.repeat(100_000)}</svg>`
  const drawing = (id: string, svgContent: string) => ({ id, type: 'svg-animation', svgContent }) as Widget
  const withLogo = (text: string) =>
    page(text, { widgets: [drawing('logo', logo), drawing('star', '<svg/>')] })
  // The query in the address is how a phone says that it can ask for drawings. The first phone
  // doesn't say so and must get them whole.
  const [earlier, own] = [await phone(), await phone(`/?${ASKS_FOR_DRAWINGS}`)]
  const both = async (text: string) => {
    atOnce(() => broadcastProjectorState(withLogo(text)))
    // The messages sent on connecting may still lie before the page, so only the last one counts.
    const [whole, named] = await Promise.all(
      [earlier, own].map(async (one) => (await one.takes()).at(-1)!.data),
    )
    expect(whole).toEqual(withLogo(text))
    expect(named).toMatchObject({ content: text, widgets: [{ id: 'logo' }, { svgContent: '<svg/>' }] })
    const [{ svgContent: address }] = (named as ProjectionData).widgets as SvgAnimationWidget[]
    expect(address.length).toBeLessThan(100)
    return address
  }
  const address = await both('one')
  // The same drawing keeps its address from page to page, so a phone that has fetched it needn't
  // do so again.
  expect(await both('two')).toBe(address)
  const answer = await ask(address)
  expect(answer.headers.get('Content-Type')).toContain('text/plain')
  // Compared as a boolean, a failure prints `false` and not half a million characters.
  expect((await answer.text()) === logo).toBe(true)
  // After two further pages without the logo its address answers 404. Shown again, the logo gets
  // the address it had before.
  atOnce(() => broadcastProjectorState(page('three')))
  atOnce(() => broadcastProjectorState(null))
  expect((await ask(address)).status).toBe(404)
  expect(await both('again')).toBe(address)
})

test('a phone gets what it follows, and nothing else', async () => {
  await start()
  atOnce(() => {
    broadcastProjectorState(page('global'))
    broadcastPreviewState(preview('global'))
  })
  broadcastProjectorStateForProfile('hall', page('hall'))
  const one = await phone()
  await one.gets('profiles_list')
  expect((await one.gets('projector_update')).data).toEqual(page('global'))

  // Returns everything that came since the last look, not just the expected type, so a message too
  // many makes the comparison fail.
  const follow = async (mode: string, profileId?: string) => {
    one.send({ type: 'subscribe', mode, profileId })
    return (await one.takes()).map(({ type, data }) => [type, data])
  }
  expect(await follow('projector', 'hall')).toEqual([['projector_update', page('hall')]])
  // An output that was shown nothing has an empty page. It doesn't fall back to the global one,
  // while a preview in the next step does.
  expect(await follow('projector', 'stage')).toEqual([['projector_update', null]])
  expect(await follow('preview', 'stage')).toEqual([['preview_update', preview('global')]])
  // An explicit `null` is a preview of its own: from here on the stage is empty and no longer
  // falls back to the global preview. The update this causes is taken out first, so that `follow`
  // sees only the answer to its own request.
  broadcastPreviewStateForProfile('stage', null)
  await one.gets('preview_update')
  expect(await follow('preview', 'stage')).toEqual([['preview_update', null]])
  // The phone follows the preview of the stage now, so a countdown, a page for the projector of
  // that same stage and the preview of another output are all none of its business.
  broadcastWidgetState('clock', { isRunning: true, remainingTime: 5 })
  broadcastProjectorStateForProfile('stage', page('not for previews'))
  broadcastPreviewStateForProfile('hall', preview('another profile'))
  expect(await one.takes()).toEqual([])
  // An empty `profileId` stands for the global output.
  expect(await follow('projector', '')).toEqual([['projector_update', page('global')]])
  broadcastVideoState(video)
  expect(await one.takes()).toEqual([{ type: 'video_state_update', data: video }])
})

test('a phone that comes, or asks again, finds a countdown where it was stopped', async () => {
  await start()
  const [running, stopped] = [true, false].map((isRunning) => ({ isRunning, remainingTime: 300 }))
  broadcastProjectorStateForProfile('hall', page('welcome', { widgetStates: { clock: running } }))
  expect((await receivedPage()).widgetStates).toEqual({ clock: running })
  // The page isn't broadcast again, so the new state has to find its way into the page that the
  // hub keeps. The next `receivedPage` uses a fresh phone and sees only that kept page.
  broadcastWidgetState('clock', stopped)
  expect((await receivedPage()).widgetStates).toEqual({ clock: stopped })
})

test('a burst of pages reaches phones as its last one', async () => {
  await start()
  const one = await phone()
  await one.gets('projector_update')
  // Sent without `atOnce`, so the real pause does its work. `gets` returns the first update to
  // arrive: had page 1 been sent on its own, it would be found here and not page 3.
  for (const text of ['1', '2', '3']) broadcastProjectorState(page(text))
  expect((await one.gets('projector_update')).data).toEqual(page('3'))
  expect(await one.takes()).toEqual([])
})

test('however many phones don’t take a page in, it lies in memory once', async () => {
  await start()
  atOnce(() => broadcastPreviewState(preview('long sermon')))
  // Service and test phones share this class in one process, so the spy sees the frames of both
  // sides. The filter by title keeps the two that carry the preview and drops subscriptions and
  // everything else.
  const sent = vi.spyOn(WebSocket.prototype, 'send')
  const deaf = [await phone(), await phone()]
  for (const one of deaf) one.send({ type: 'subscribe', mode: 'preview' })
  await Promise.all(deaf.map((one) => one.gets('preview_update')))
  const [[first], [second]] = sent.mock.calls.filter(([frame]) => String(frame).includes('long sermon'))
  sent.mockRestore()
  // `toBe` asks for the very same object. Two equal buffers would mean one copy in memory for each
  // phone.
  expect(first).toBe(second)
  expect(first).toBeInstanceOf(Buffer)
})

test('of a preview that a phone has it only gets what has changed, in its own output', async () => {
  await start()
  const style = { text: { color: '#fff' } } as SlideStyle
  const long = 'word '.repeat(1000)
  const first = { slideType: 'sermon', slideTitle: '光', content: '1', sermonManuscript: long, style }
  broadcastPreviewState(first as PreviewState)
  const dark = { text: { color: '#000' } } as SlideStyle
  // With `changes` only the named fields are replaced. The hall keeps the rest of the global
  // preview and differs from it in style alone.
  broadcastPreviewStateForProfile('hall', { changes: { style: dark } })
  const follow = async (more: object) => {
    const one = await phone()
    one.send({ type: 'subscribe', mode: 'preview', ...more })
    return [one, (await one.gets('preview_update')).data] as const
  }
  const [earlier, whole] = await follow({})
  const [ofHall, inTheHall] = await follow({ profileId: 'hall', takesChanges: true })
  expect([whole, inTheHall]).toEqual([first, { ...first, style: dark }])

  // A `null` among the changes takes the field away. The first phone gets a whole preview without
  // the manuscript, while the one that takes changes is sent the `null` itself, so that it can
  // drop its copy.
  broadcastPreviewState({ changes: { content: '2', sermonManuscript: null } })
  const { sermonManuscript: _, ...second } = { ...first, content: '2' }
  expect((await earlier.gets('preview_update')).data).toEqual(second)
  expect(await ofHall.gets('preview_change')).toMatchObject({
    data: { content: '2', sermonManuscript: null },
  })
  // It asks now and then whether anybody is there.
  ofHall.send({ type: 'subscribe', mode: 'preview', profileId: 'hall', takesChanges: true })
  // Subscribing again to what it already follows brings an empty change, and not the thousand
  // words once more.
  expect(await ofHall.takes()).toEqual([{ type: 'preview_change', data: {} }])
  // Another kind of slide is sent whole even to a phone that takes changes. It also ends the
  // hall's own style: the expected preview has the white text of `second` and not the dark one.
  broadcastPreviewState({ ...second, slideType: 'lyrics' } as PreviewState)
  expect((await ofHall.gets('preview_update')).data).toEqual({ ...second, slideType: 'lyrics' })

  // What comes while the last one is on its way isn't lost.
  for (const content of ['3', '4']) atOnce(() => broadcastPreviewState({ changes: { content } }))
  // `gets` drops whatever lies before the match, so this holds only if both changes arrive, and in
  // this order.
  for (const content of ['3', '4'])
    expect(await ofHall.gets('preview_change')).toMatchObject({ data: { content } })
  // With a new password the pictures that it has got lie nowhere any more.
  setPassword('lamp')
  ofHall.send({ type: 'auth', password: 'lamp' })
  await ofHall.gets('auth_result')
  expect((await ofHall.takes()).map(({ type }) => type)).toEqual(['profiles_list', 'preview_update'])
})

test('a phone knows the computer again by a proof that holds for nobody else', async () => {
  await start()
  // The header holds an id and a secret with a space between them. A new secret comes with each
  // request, yet the first pair still has to work below, after a second one was given out.
  const acquaint = async () => (await ask('/api/resource-base')).headers.get(KEY_HEADER)?.split(' ') ?? []
  const [id, secret] = await acquaint()
  expect((await acquaint())[1]).not.toBe(secret)
  const prove = (challenge: string) => ask(`/api/proof?${new URLSearchParams({ id, challenge })}`)
  const challenge = 'a5'.repeat(16)
  const address = `127.0.0.1:${port}`
  // The proof is an HMAC over the challenge, a space and the address. The address is part of it,
  // so a proof made for one address doesn't fit another.
  const proof = createHmac('sha256', secret).update(`${challenge} ${address}`).digest('hex')
  expect(await (await prove(challenge)).json()).toEqual({ address, proof })
  // As challenge and address are joined by a space, a challenge that brings its own space and
  // address could be read in two ways. It is refused before anything is proved.
  expect((await prove(`${challenge} 10.0.0.66:3456/`)).status).toBe(400)
})

test('of a film the preview tells the name, and not where it lies', async () => {
  await start()
  const film = { slideType: 'video', slideTitle: '清晨', items: [{ index: 0, content: at('film.png') }] }
  // Both ways of writing a path have to be cut down to the name, whatever system the tests run on.
  for (const content of ['/home/lydia/影片 #1.mp4', 'D:\\Lydia\\影片 #1.mp4']) {
    atOnce(() => broadcastPreviewState({ ...film, content } as unknown as PreviewState))
    const one = await phone()
    one.send({ type: 'subscribe', mode: 'preview' })
    const { data } = await one.gets('preview_update')
    expect(data).toMatchObject({ content: '影片 #1.mp4' })
    // Searches the whole message, since the path in `items` would give the folder away just as
    // well as `content`.
    expect(JSON.stringify(data)).not.toMatch(/Lydia|lydia|user-data|tmp/)
  }
})

test('without the password there is no content, no command and no upload', async () => {
  await start('lamp')
  broadcastProjectorState(page('secret'))
  const one = await phone()
  // The service answers in order, so the replies below match these three: two refusals, then a
  // failed sign-in. The password differs from the right one only in its capital letter.
  one.send({ type: 'subscribe', mode: 'preview' })
  one.send({ type: 'control', action: 'next' })
  one.send({ type: 'auth', password: 'Lamp' })
  await one.gets('auth_required')
  const refused = { type: 'error', message: '未认证' }
  expect(await one.gets('error')).toEqual(refused)
  expect(await one.gets('error')).toEqual(refused)
  expect(await one.gets('auth_result')).toEqual({ type: 'auth_result', success: false, error: '密码错误' })
  expect(await one.takes()).toEqual([])
  expect(commands()).toEqual([])
  // The password is judged before the file name. With the right one, a .zip would be answered with
  // 400.
  expect((await ask('/api/upload?filename=a.zip', { method: 'POST', body: 'x' })).status).toBe(401)

  one.send({ type: 'auth', password: 'lamp' })
  await one.gets('projector_update')
  // Fields that don't fit are left out and the command still goes through: `volume` is no text,
  // and 1.5 is no index, so the second command arrives as a bare `goto`. The last one carries the
  // stage because the phone has subscribed to it in between.
  one.send({ type: 'control', action: 'goto', targetIndex: 2, volume: 'loud' })
  one.send({ type: 'control', action: 'goto', targetIndex: 1.5 })
  one.send({ type: 'subscribe', mode: 'preview', profileId: 'stage' })
  one.send({ type: 'control', action: 'goto', targetIndex: 3 })
  await one.takes()
  expect(commands()).toEqual([
    { action: 'goto', targetIndex: 2 },
    { action: 'goto' },
    { action: 'goto', targetIndex: 3, profileId: 'stage' },
  ])

  setPassword('oil')
  await one.gets('auth_required')
  // Taking the password away doesn't by itself let in a phone that was already asked for one. It
  // stays refused until it signs in, and then even the password that no longer holds is accepted.
  setPassword('')
  one.send({ type: 'subscribe', mode: 'projector' })
  expect(await one.gets('error')).toEqual(refused)
  // Typed while the operator took it away.
  one.send({ type: 'auth', password: 'oil' })
  expect(await one.gets('auth_result')).toEqual({ type: 'auth_result', success: true })
})

test('who guesses passwords waits longer and longer, on whatever connection', async () => {
  await start('lamp')
  const guessers = await Promise.all([phone(), phone()])
  const begin = Date.now()
  // Each phone gets two of the four guesses. The time runs from before the first one until all
  // four are answered, so it is the sum of the waits that matters.
  const guesses = ['a', 'b', 'c', 'd']
  for (const one of guessers) {
    for (const password of guesses.splice(0, 2)) one.send({ type: 'auth', password })
  }
  for (const one of guessers) {
    await one.gets('auth_result')
    await one.gets('auth_result')
  }
  expect(Date.now() - begin).toBeGreaterThan(900)
})

test('the service says how it stands, and what it was shown outlives a stop', async () => {
  await start('lamp')
  // The second start must fail before it touches anything: it would have set an empty password,
  // and the status below still shows the old one.
  await expect(startSyncServer(port)).rejects.toThrow('服务器已在运行')
  const one = await phone()
  // The phone counts as connected although it hasn't signed in, and no output is followed because
  // it hasn't subscribed.
  expect(getStatus()).toEqual({
    isRunning: true,
    port,
    serverUrl: `http://${getLocalIPAddress()}:${port}`,
    connectedClients: 1,
    followedOutputs: [],
    password: 'lamp',
  })
  broadcastProjectorStateForProfile('hall', page('kept'))
  // Starts to listen before the stop. The close event comes only once and would be missed if it
  // were awaited afterwards.
  const closed = one.closed()
  await stopSyncServer()
  expect(await closed).toEqual({ code: 1000, reason: '服务器关闭' })
  expect(getStatus()).toMatchObject({ isRunning: false, port, serverUrl: null, connectedClients: 0 })

  const blocker = createServer().listen(port)
  await expect(startSyncServer(port)).rejects.toThrow('EADDRINUSE')
  // A failed start has to leave the service as stopped, or the start below would be refused as a
  // second one.
  expect(getStatus().isRunning).toBe(false)
  await new Promise((resolve) => blocker.close(resolve))
  // Nothing is broadcast after this start, so the page that the phone gets can only have come
  // through the stop. There is no password now, as none is passed.
  await startSyncServer(port)
  const again = await phone()
  again.send({ type: 'subscribe', mode: 'projector', profileId: 'hall' })
  await again.gets('projector_update')
  expect((await again.gets('projector_update')).data).toEqual(page('kept'))
})

test.each([
  ['a host-only adapter beats a 10.x network', { 'VirtualBox Host': '192.168.56.1', WLAN: '10.0.0.5' }, 0],
  ['Wi-Fi beats a virtual switch', { 'vEthernet (WSL)': '172.20.0.1', 'Wi-Fi': '192.168.1.20' }, 1],
  ['of equals the first', { en0: '192.168.1.2', en1: '192.168.1.3' }, 0],
])('the address for phones: %s', (_name, addresses, expected) => {
  // Builds the shape that Node's `networkInterfaces` returns, a list of addresses under each
  // adapter's name. The last column of the table is the position of the expected address.
  const interfaces = Object.fromEntries(
    Object.entries(addresses).map(([name, address]) => [
      name,
      [{ address, family: 'IPv4', internal: false } as never],
    ]),
  )
  expect(getLocalIPAddress(interfaces)).toBe(Object.values(addresses)[expected])
})

test('films are streamed in parts, and only while they are shown', async () => {
  await start()
  // Capitals in the extension, a space, a # and Chinese characters: the type must be recognised
  // and the address must survive encoding.
  const film = await realMedia('影片 #1.MKV')
  const { size } = await stat(film)
  broadcastProjectorStateForProfile('hall', page('', { type: 'video', content: film, videoUrl: film }))
  const { videoUrl = '', content } = await receivedPage()
  expect(content).toBe(videoUrl)
  const stream = (range?: string, path = videoUrl) =>
    ask(`/video-stream?path=${encodeURIComponent(path)}`, range ? { headers: { range } } : {})
  const whole = await stream()
  expect([whole.headers.get('content-type'), whole.headers.get('content-length')]).toEqual([
    'video/x-matroska',
    String(size),
  ])
  const answers = []
  // The file has 24 bytes: 4 of beginning and 20 of text. So `bytes=3-33` is cut to 3-23,
  // `bytes=-4` means the last four, 20-23, and `bytes=24-` starts behind the end and gets 416.
  for (const range of ['bytes=0-', 'bytes=2-5', `bytes=3-${size + 9}`, 'bytes=-4', `bytes=${size}-`]) {
    const { status, headers } = await stream(range)
    answers.push([status, headers.get('content-range')])
  }
  expect(answers).toEqual([
    [206, `bytes 0-${size - 1}/${size}`],
    [206, `bytes 2-5/${size}`],
    [206, `bytes 3-${size - 1}/${size}`],
    [206, `bytes ${size - 4}-${size - 1}/${size}`],
    [416, `bytes */${size}`],
  ])
  // Whoever knows where it lies doesn't get it for that.
  expect(await (await stream(undefined, film)).text()).toBe(`Video file not found: ${film}`)
  // A film ends with its page: one broadcast without it is enough for a 404. A request that names
  // no film at all is a 400.
  broadcastProjectorStateForProfile('hall', null)
  expect((await stream()).status).toBe(404)
  expect((await ask('/video-stream')).status).toBe(400)
})

test('a programme from a phone opens in the editor and leaves no file behind', async () => {
  const focus = vi.spyOn(editor, 'focus')
  await start()
  await media('programme')
  const file = at('主日.qz')
  await savePackage(programmeOf([announcement('welcome')]), file)
  const send = async (name: string, body: string | Buffer<ArrayBuffer>, language = 'zh-CN') => {
    const answer = await ask(`/api/upload?filename=${encodeURIComponent(name)}`, {
      method: 'POST',
      headers: { 'accept-language': language },
      body,
    })
    return [answer.status, await answer.json()]
  }
  expect(await send('主日.QZ', await readFile(file))).toEqual([
    200,
    { success: true, message: '流程单已加载', slideCount: 1 },
  ])
  // `filePath` is null because the sent file is deleted after opening, so the first save has to
  // ask for a place.
  expect(commands()).toMatchObject([{ filePath: null, program: { program: [{ id: 'welcome' }] } }])
  expect(focus).toHaveBeenCalledOnce()
  expect(await send('主日.zip', 'x')).toEqual([400, { error: '只支持 .qz 文件' }])
  const english = 'en-US,en;q=0.9,zh;q=0.8'
  expect(await send('Sunday.zip', 'x', english)).toEqual([400, { error: 'Only .qz files can be sent' }])
  const page = await ask('/upload', { headers: { 'accept-language': english } })
  // The pattern finds the English words and any run of Chinese characters. Two English hits and
  // nothing else show that no Chinese text is left on the page.
  expect((await page.text()).match(/Choose a file|[\u4e00-\u9fff]+/g)).toEqual([
    'Choose a file',
    'Choose a file',
  ])
  // The name passes as a .qz file, and its slashes become underscores before anything is written:
  // `.._.._x.qz`. Opening the content then fails, which is the 500.
  expect(await send('../../x.qz', 'not a programme')).toEqual([
    500,
    { error: expect.stringMatching(/^加载失败: ./) },
  ])
  expect(await readdir(at('user-data', 'qz-uploads'))).toEqual([])
})

test('what a programme from a phone lacks is for whoever opens it, and no news before; while people watch, it leaves the keyboard alone', async () => {
  await start()
  displays.push(display(0))
  takeOutputPlan({ outputs: [{ id: 'hall', isForSingers: false }], named: {} })
  // An open screen is what makes `openInEditor` leave the focus where it is.
  openScreenOn('hall', 2)
  // The previous test watched the same method, and its calls would still be counted without this.
  const focus = vi.spyOn(editor, 'focus').mockClear()
  commands()
  const damaged = { ...announcement('welcome'), widgets: ['no widget'] } as never
  const file = at('坏.qz')
  // The first item has a widget that can't be read, the second a picture that isn't on this
  // computer. Only the first may be listed as damage; the missing picture is looked for when
  // somebody opens the programme.
  await savePackage(programmeOf([damaged, announcement('film', '/home/lydia/dusk.jpg')]), file)
  await ask('/api/upload?filename=x.qz', { method: 'POST', body: await readFile(file) })
  // Leaves time for a second message. The list below has to hold exactly one.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(commands()).toMatchObject([
    { sentAs: 'x.qz', damage: [{ message: expect.stringContaining('第 1 项“welcome”') }] },
  ])
  expect(focus).not.toHaveBeenCalled()
  // The list of screens is shared as well: left open, the screen would keep later tests' uploads
  // from focusing the editor.
  closeScreen('hall')
  commands()
})

test('imported fonts reach phones while they are shown, with a password only those that know it', async () => {
  await start()
  // The apostrophe in the name has to survive inside the quoted `url('…')` of the style sheet.
  const { success } = await importCustomFont(await realMedia("choir/O'Hara.ttf"))
  expect(success).toBe(true)
  const faces = async () => (await ask('/fonts.css')).text()
  expect(await faces()).toBe('')
  const style = { text: { fontFamily: "O'Hara" } } as SlideStyle
  broadcastProjectorStateForProfile('hall', page('', { style }))
  const findAddress = async () => /url\('(.*?)'\)/.exec(await faces())?.[1] ?? ''
  const address = await findAddress()
  expect(await (await ask(address)).text()).toMatch(/content of O'Hara.ttf$/)

  setPassword('lamp')
  // A new password empties the list of fonts and ends the address that was given out before. After
  // a phone has signed in, the font is listed again, at an address that works.
  expect([await findAddress(), (await ask(address)).status]).toEqual(['', 404])
  const one = await phone()
  one.send({ type: 'auth', password: 'lamp' })
  await one.gets('projector_update')
  expect((await ask(await findAddress())).status).toBe(200)
  const shown = await findAddress()
  broadcastProjectorStateForProfile('hall', null)
  expect([await findAddress(), (await ask(shown)).status]).toEqual(['', 404])
})

const behind = (path: string) => page('', { style: { background: { type: 'image', path } } as SlideStyle })

test('a phone gets the pictures of its page by names that nobody can guess', async () => {
  await start()
  // Same name, different folders: the address shows only the name, so the part before it has to
  // tell the two apart.
  const [chosen, twin] = [await realMedia('照片 #1/team 100%.jpg'), await realMedia('video/team 100%.jpg')]
  const address = async (path: string) => {
    broadcastProjectorStateForProfile('hall', behind(path))
    // The space and the percent sign are still raw in the page: `team 100%.jpg` becomes
    // `team%20100%25.jpg` here.
    return encodeURI(await pictureAddress())
  }
  const first = await address(chosen)
  expect(first).toMatch(/^\/resources\/[\da-f]{32}\/team%20100%25.jpg$/)
  const answer = await ask(first)
  expect([answer.status, answer.headers.get('content-type')]).toEqual([200, 'image/jpeg'])
  expect(answer.headers.get('content-security-policy')).toContain('sandbox')
  expect(await address(chosen)).toBe(first)

  // Another file of the same name is another picture. The first one stays for those who are late, and then goes.
  const second = await address(twin)
  expect(second).not.toBe(first)
  expect([(await ask(second)).status, (await ask(first)).status]).toEqual([200, 200])
  // The page without a picture is the current one now. The second picture belongs to the page just
  // before it and is still served, while the first has fallen one further back and is gone.
  broadcastProjectorStateForProfile('hall', page(''))
  expect([(await ask(second)).status, (await ask(first)).status]).toEqual([200, 404])
  // A file URL and a plain path to the same file lead to the same address, also after that address
  // had stopped working.
  expect(await address(toFileUrl(chosen))).toBe(first)
  // Nor is a corrected one the same, and phones keep what they have got under a name.
  await findNewAddresses([toFileUrl(chosen)])
  // The change lies between two looks at the file, and the address has to change with the content.
  // Otherwise a phone would go on showing the copy it has kept.
  await appendFile(chosen, ' and Ann')
  await findNewAddresses([toFileUrl(chosen)])
  const corrected = await address(chosen)
  expect(corrected).not.toBe(first)
  expect(await (await ask(corrected)).text()).toMatch(/ and Ann$/)

  // What an old password has shown stays behind with it, but nobody loses a picture when one is taken away.
  setPassword('lamp')
  expect((await ask(first)).status).toBe(404)
  const one = await phone()
  one.send({ type: 'auth', password: 'lamp' })
  one.send({ type: 'subscribe', mode: 'projector', profileId: 'hall' })
  // Signing in and subscribing each bring a page. The second is the one of the hall.
  await one.gets('projector_update')
  const { style } = (await one.gets('projector_update')).data as ProjectionData
  setPassword('')
  expect((await ask(encodeURI(`/${style.background?.path}`))).status).toBe(200)
})

test('what a programme names travels only when the user has brought it, and only as a picture or film', async () => {
  await start()
  // Begins like a real picture, but was put straight into the test folder and not brought in
  // through `media`, so only its place speaks against it.
  await writeFile(at('private.jpg'), `${BEGINNINGS['.png']}private`, 'latin1')
  // Here it is the other way round: the place is right, but the file wasn't given the beginning of
  // a film.
  const secret = await media('sign-in.mp4')
  const link = await media('link.png')
  await rm(link)
  // `media` made the folder and the name; the file is then replaced by a link that leads out of
  // the folder.
  await symlink('/etc/passwd', link)
  for (const path of [at('private.jpg'), secret, link, '/etc/passwd', '/dev/zero', at('gone.png'), at('.')]) {
    broadcastProjectorStateForProfile('hall', behind(path))
    expect((await ask(encodeURI(await pictureAddress()))).status, path).toBe(404)
    broadcastProjectorStateForProfile('hall', page('', { type: 'video', videoUrl: path }))
    const film = encodeURIComponent((await receivedPage()).videoUrl ?? '')
    expect((await ask(`/video-stream?path=${film}`)).status, path).toBe(404)
  }
})

test('strangers find nothing of this computer', async () => {
  await start()
  // These files really exist and contain "content of", so an answer that gave one away would be
  // caught by its text as well as by its status.
  for (const path of ['image/dawn.jpg', 'bible/CUV.db']) await realMedia(`resources/${path}`)
  for (const path of ['auth.enc', 'ppt-cache/d41/page-2.png', 'user-resources/image/own.jpg']) {
    await realMedia(`user-data/${path}`)
  }
  // Only page 1 is shown. Page 2 lies beside it in the same folder and must not become reachable
  // through it.
  const deck = at('user-data/ppt-cache/d41/page-1.png')
  broadcastProjectorStateForProfile('hall', page(deck, { type: 'ppt' }))
  const outside = [
    '/resources/page-1.png',
    '/resources/ppt-cache/d41/page-1.png',
    '/resources/ppt-cache/d41/page-2.png',
    '/resources/image/dawn.jpg',
    '/user-resources/image/own.jpg',
    '/resources/bible/CUV.db',
    '/resources/image/',
    '/resources/image/..%2fbible%2fCUV.db',
    '/resources/%2e%2e/%2e%2e/auth.enc',
    '/resources/__proto__/a.png',
    '/resources//a.png',
    '/resources/%ff/%ff',
    '/fonts/__proto__',
    '/editor.html',
    '/renderer/editor.html',
    '/assets/',
    '/..%2fmain%2fapp.js',
    '/auth.enc',
  ]
  for (const path of outside) {
    const answer = await ask(path)
    expect(answer.status, path).toBeGreaterThanOrEqual(400)
    expect(answer.status, path).toBeLessThan(500)
    expect(await answer.text(), path).not.toMatch(/content of|node_modules|Error/)
  }
})

/** As a browser or another program sends it: `fetch` doesn't let anybody choose these. */
function askAs(headers: Readonly<Record<string, string>>, path = '/api/resource-base', method = 'GET') {
  return new Promise<number | undefined>((resolve, reject) => {
    const asked = request({ port, path, method, headers }, (answer) => {
      // The body isn't needed but has to be read, or the connection would stay occupied.
      answer.resume()
      resolve(answer.statusCode)
    })
    // When the service agrees to a WebSocket, Node reports an upgrade and no response. A refusal
    // comes as an ordinary response and is handled above. The socket is closed at once, as nobody
    // is going to speak over it.
    asked.on('upgrade', (answer, socket) => {
      socket.destroy()
      resolve(answer.statusCode)
    })
    asked.on('error', reject).end()
  })
}

/**
 * With these headers `askAs` asks for a WebSocket. Such a request doesn't pass through the routes,
 * so `verifyClient` has to come to the same verdict by itself.
 */
const CONNECT = {
  connection: 'upgrade',
  upgrade: 'websocket',
  'sec-websocket-version': '13',
  'sec-websocket-key': Buffer.alloc(16).toString('base64'),
}

// The columns are the Host header, which holds the name that was typed, the Origin header, which
// tells where the asking page came from, and whether the visitor is let in.
test.each([
  ['the code on the screen', '192.168.1.20:3456', undefined, true],
  ['an address of the newer kind', '[fe80::1]:3456', undefined, true],
  ["the computer's own name", 'Buehne.local:3456', 'http://buehne.local:3456', true],
  ['a page that came from another computer', '192.168.1.20:3456', 'http://10.0.0.7:3456', true],
  ['a page installed on the phone', '192.168.1.20:3456', 'http://phones.local', true],
  ['a page of the wide world', '192.168.1.20:3456', 'https://example.org', false],
  ['a page of the wide world without a name', '192.168.1.20:3456', 'http://93.184.215.14', false],
  ['a page that hides where it comes from', '192.168.1.20:3456', 'null', false],
  ['a foreign name for this computer', 'rebound.example.org:3456', 'http://rebound.example.org:3456', false],
  ['a foreign name that looks like an address', '192.168.1.20.example.org:3456', undefined, false],
])('who comes by %s', async (_name, host, origin, isWelcome) => {
  await start()
  // Without an origin the header is left out altogether. The text 'null' is a real value that
  // browsers send, and it counts as foreign.
  const headers = { host, ...(origin && { origin }) }
  expect(await askAs(headers)).toBe(isWelcome ? 200 : 403)
  expect(await askAs(headers, '/upload')).toBe(isWelcome ? 200 : 403)
  expect(await askAs({ ...headers, ...CONNECT })).toBe(isWelcome ? 101 : 403)
})

test('only the own upload page may send a programme', async () => {
  await start()
  const send = (origin: string, type: string) =>
    askAs(
      { host: 'a.local:3456', origin, 'content-type': type, 'content-length': '0' },
      '/api/upload?filename=a.zip',
      'POST',
    )
  // A 400 is the good case: the request got past the check of its origin and failed only at the
  // name a.zip. A 403 is given before the name is looked at.
  expect(await send('http://a.local:3456', 'application/octet-stream')).toBe(400)
  // Browsers send text/plain to other sites without asking first, so this type is refused even
  // with the right origin.
  expect(await send('http://a.local:3456', 'text/plain')).toBe(403)
  // The same kind of origin is welcome to look, as the table above shows, but not to send.
  expect(await send('http://10.0.0.7:3456', 'application/octet-stream')).toBe(403)
  expect((await ask('/upload')).headers.get('x-frame-options')).toBe('SAMEORIGIN')
})

test('a flood from one phone reaches the editor at the pace of people, with its newest wish last', async () => {
  await start()
  const [flooder, singer] = [await phone(), await phone()]
  const begin = performance.now()
  for (let index = 0; index <= 200; index++) {
    flooder.send({ type: 'control', action: 'goto', targetIndex: index })
    flooder.send({ type: 'subscribe', mode: 'preview' })
  }
  // Answers come in order, so all 402 messages have been handled once this returns. Commands that
  // are held back may still reach the editor later.
  await flooder.takes()
  const reached = commands()
  expect(reached.length).toBeGreaterThan(1)
  // A dozen at once, and a busy machine takes its time for the others.
  expect(reached.length).toBeLessThan(14 + (performance.now() - begin) / 100)
  // `commands` empties the list, so each look adds its findings to `reached`. The newest command
  // is then found even if an earlier look has taken it.
  const newest = () => {
    // It may have been among the first.
    reached.push(...commands())
    return reached.at(-1)
  }
  await expect.poll(newest).toEqual({ action: 'goto', targetIndex: 200 })
  singer.send({ type: 'control', action: 'next' })
  await expect.poll(commands).toEqual([{ action: 'next' }])

  for (let index = 0; index < 3000 && flooder.isOpen; index++) flooder.send({ type: 'subscribe' })
  await flooder.closed()
  expect(singer.isOpen).toBe(true)
})

test('who asks a thousand things in one breath gets no answer to them; one after the other all are answered', async () => {
  await start()
  // Written by hand as raw HTTP, because ordinary clients wait for an answer before they send the
  // next request on a connection.
  const question = `GET /upload HTTP/1.1\r\nHost: 127.0.0.1:${port}\r\n\r\n`
  const hasty = connect({ port, host: '127.0.0.1' }).on('error', () => {})
  let heard = ''
  hasty.on('data', (part) => {
    heard += part
  })
  hasty.write(question.repeat(1000))
  await once(hasty, 'close')
  // The service cuts a connection as soon as a fourth request is open on it. Splitting gives one
  // part more than there are answers, so at most eight may have got through.
  expect(heard.split('HTTP/1.1 200').length).toBeLessThan(10)

  // One kept connection makes the 200 requests queue up, each sent after the answer to the one
  // before. The count of open requests falls again with each answer and never reaches the limit.
  const agent = new Agent({ keepAlive: true, maxSockets: 1 })
  const askOnce = () =>
    new Promise((resolve, reject) => {
      const asked = request({ port, host: '127.0.0.1', path: '/upload', agent }, (answer) => {
        answer.resume().once('end', () => resolve(answer.statusCode))
      })
      asked.on('error', reject).end()
    })
  const answers = await Promise.all(Array.from({ length: 200 }, askOnce))
  agent.destroy()
  expect(new Set(answers)).toEqual(new Set([200]))
})

// Elsewhere a computer has only one address to itself.
test.runIf(process.platform === 'linux')(
  'who takes every place from many addresses keeps nobody out',
  async () => {
    await start('lamp')
    // The sign-in is what makes the connection a trusted one, and trusted connections are never
    // chosen when room has to be made.
    const enter = async () => {
      const one = await phone()
      one.send({ type: 'auth', password: 'lamp' })
      await one.gets('projector_update')
      return one
    }
    const first = await enter()
    const crowd = Array.from({ length: 2100 }, (_, index) =>
      connect({ port, host: '127.0.0.1', localAddress: `127.0.0.${2 + (index % 9)}` }).on('error', () => {}),
    )
    await Promise.all(crowd.map((socket) => socket.connecting && once(socket, 'connect')))
    const late = await enter()
    expect([first.isOpen, late.isOpen]).toEqual([true, true])
    for (const socket of crowd) socket.destroy()
  },
)

test('the outputs of last week take their pages with them', async () => {
  await start()
  broadcastProjectorStateForProfile('hall', page('last week'))
  broadcastPreviewStateForProfile('hall', preview('last week'))
  const one = await phone()
  const follow = async (mode: string) => {
    one.send({ type: 'subscribe', mode, profileId: 'hall' })
    return (await one.takes()).at(-1)?.data
  }
  expect(await follow('projector')).toEqual(page('last week'))
  // The hall is missing from the new list, so its pages go. The phone that still follows it is
  // told with an empty page right after the list.
  updateProfilesList([{ ...hall, id: 'stage' }])
  expect((await one.takes()).map(({ type, data }) => [type, data])).toEqual([
    ['profiles_list', undefined],
    ['projector_update', null],
  ])
  expect(await follow('preview')).toBeNull()
})

test('five hundred hostile messages and requests change nothing', async () => {
  await start('lamp')
  broadcastProjectorState(page('secret'))
  const good = await phone()
  good.send({ type: 'auth', password: 'lamp' })
  await good.gets('projector_update')

  let stranger = await phone()
  const seen: string[] = []
  for (let index = 0; index < 500; index++) {
    // The service may hang up on the stranger at any time, and a fresh connection then carries on.
    if (!stranger.isOpen) stranger = await phone()
    // Odd numbers go over the WebSocket, even ones as HTTP requests.
    if (index % 2) stranger.send(makeHostileMessage(index))
    else seen.push(await askHostile(index))
    if (index % 50 === 0) seen.push(JSON.stringify(stranger.received))
  }
  seen.push(JSON.stringify(stranger.received))
  // Looks for the page, the password, a successful sign-in, any page update and the lines of a
  // stack trace.
  expect(seen.join('\n')).not.toMatch(/secret|lamp|"success":true|projector_update|at file:/)
  expect(commands()).toEqual([])

  // Without the password nobody has much to say, and what they say costs the operator's keys their time.
  const chatterer = await phone()
  for (let index = 0; index < 100; index++) chatterer.send({ type: 'control', action: 'next' })
  await chatterer.closed()

  await good.takes()
  // The phone that signed in before all this must still be connected and get new pages.
  broadcastProjectorState(page('still here'))
  expect((await good.gets('projector_update')).data).toEqual(page('still here'))
})

test('whoever sends rubbish all evening does not fill the log', async () => {
  await start('lamp')
  const said = (['error', 'warn'] as const).map((way) => vi.spyOn(console, way).mockReturnValue())
  for (let count = 0; count < 10; count++) {
    const stranger = await phone()
    // Half of it can't be parsed and half is proper JSON of an unknown type. Ten strangers with 50
    // messages each make 500, which may leave fewer than 100 lines.
    for (let index = 0; index < 50; index++) stranger.send(index % 2 ? 'rubbish' : { type: 'rubbish' })
    await stranger.takes()
    stranger.leave()
  }
  const lines = said.flatMap(({ mock }) => mock.calls)
  // The console is given back before the check, so it works again even when the check fails.
  for (const spy of said) spy.mockRestore()
  expect(lines.length).toBeLessThan(100)
})

const ODD_VALUES: readonly unknown[] = [
  null,
  '',
  0,
  -1,
  1e308,
  true,
  [],
  {},
  '__proto__',
  'constructor',
  '../../etc/passwd',
  '<script>alert(1)</script>',
  "' OR 1=1 --",
  '密'.repeat(2000),
  { toString: null },
  [[[[[[]]]]]],
]
/**
 * Starts over at the end: with 16 values, index 16 is `null` again. Callers add different offsets,
 * so the fields of one message get different values.
 */
const odd = (index: number) => ODD_VALUES[index % ODD_VALUES.length]

function makeHostileMessage(index: number): string | Buffer {
  const types = ['subscribe', 'control', 'auth', odd(index * 3)]
  const message = {
    type: types[index % 4],
    mode: odd(index),
    profileId: odd(index + 5),
    action: odd(index + 7),
  }
  const text = JSON.stringify({ ...message, password: odd(index + 1), targetIndex: odd(index + 3) })
  // The remainder chooses the kind of damage: random bytes, JSON cut off after `index` characters,
  // a bare value in place of a message, or a text of 100,000 characters, far above the 16,384
  // bytes that the service takes. That last one comes at 45, for example, where 45 % 7 is 3 and 45
  // % 5 is 0. The rest is well-formed JSON with odd fields.
  switch (index % 7) {
    case 0:
      return randomBytes(index)
    case 1:
      return text.slice(0, index)
    case 2:
      return JSON.stringify(odd(index))
    case 3:
      return index % 5 ? text : 'x'.repeat(100_000)
    default:
      return text
  }
}

async function askHostile(index: number): Promise<string> {
  // Only even numbers arrive here. Halved, they count 0, 1, 2 and so on, which reaches every value
  // and every path in turn.
  const value = encodeURIComponent(String(JSON.stringify(odd(index >> 1))))
  const paths = [
    `/video-stream?path=${value}`,
    `/video-stream?path[]=${value}&path[a]=1`,
    `/user-resources/${'..%2f'.repeat(index % 9)}etc/passwd`,
    `/resources/${value}`,
    `/api/upload?filename=${value}`,
    `/${value}/%`,
    `/resources/qz-packages/${'%2e%2e/'.repeat(index % 5)}auth.enc`,
  ]
  const method = ['GET', 'PUT', 'DELETE', 'OPTIONS', 'PROPFIND'][index % 5]
  const answer = await ask(paths[(index >> 1) % paths.length], { method })
  // The body goes back to the caller, which searches all answers together for anything that should
  // have stayed inside.
  return answer.text()
}
