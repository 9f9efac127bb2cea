import type { PhoneMessage, ServiceMessage, ViewMode } from '../../bridge/phones/messages'
import { layChanges } from '../../bridge/phones/preview-changes'
import {
  ASKS_FOR_DRAWINGS,
  type IdentityProof,
  KEY_HEADER,
  NAME_HEADER,
  PHONE_PATHS,
  PHONE_PORT,
  REFUSALS,
} from '../../bridge/phones/requests'
import { hmac, toHex } from './hmac'
import { getHostHistory, removeHostFromHistory, saveHostToHistory } from './host-history'
import { isDirectAccess, usePhone } from './phone-store'
import { AUTOMATIC, followEntry, rememberChosenEntry } from './profile-choice'
import { holdProjection, holdVideoState, holdWidgetState } from './projection'
import { t } from './texts'

const CONNECT_TIMEOUT_MS = 5000
const RECONNECT_AFTER_MS = 5000
const PROBE_TIMEOUT_MS = 3000
/** Wi-Fi that goes and sleep end a connection without a word. After so long without news the phone asks. */
const SILENCE_MS = 20_000
const ANSWER_TIMEOUT_MS = 5000
/** The service takes its time with those who guess. */
const PASSWORD_TIMEOUT_MS = 20_000

let socket: WebSocket | undefined
let isOpened = false
/** This connection has brought its first page. */
let isWelcomed = false
/** How a computer can be found again at another address, and known. */
interface Acquaintance {
  readonly name: string
  readonly key: string
}
const acquaintances = new Map<string, Acquaintance>()
/** The address of the computer that answers now, if it has let this phone in before. Fails when nobody can tell. */
let knownAddress: Promise<string | null> = Promise.resolve(null)
/** The search for a computer whose address has changed. */
let search: AbortController | undefined
/** One at a time: waiting for the connection, for news, for an answer, or to connect again. */
let timer: ReturnType<typeof setTimeout> | undefined

function later(milliseconds: number, act: () => void): void {
  clearTimeout(timer)
  timer = setTimeout(act, milliseconds)
}

const change = usePhone.setState
const read = usePhone.getState

/** Finds the computer as the page opens; the answer ends everything again. */
export function startConnection(): () => void {
  if (isDirectAccess()) chooseHost(location.host)
  else probeLatestHost()

  const wake = () => {
    if (document.visibilityState === 'visible') checkConnection()
  }
  window.addEventListener('online', wake)
  window.addEventListener('pageshow', wake)
  document.addEventListener('visibilitychange', wake)
  return () => {
    window.removeEventListener('online', wake)
    window.removeEventListener('pageshow', wake)
    document.removeEventListener('visibilitychange', wake)
    giveUp()
  }
}

/** Once, as the page opens: most people connect to the same computer every Sunday. */
function probeLatestHost(): void {
  const host = getHostHistory()[0]?.host
  if (!host) return
  console.log('[SyncClient] 自动尝试连接历史主机:', host)
  const probe = openSocket(host)
  if (!probe) return
  change({ probedHost: host })
  const end = (outcome: string) => {
    clearTimeout(timeout)
    probe.onopen = probe.onerror = null
    probe.close()
    console.log(`[SyncClient] ${outcome}`)
    const wasWanted = read().probedHost === host
    change({ probedHost: null })
    return wasWanted
  }
  const timeout = setTimeout(() => end('自动连接超时'), PROBE_TIMEOUT_MS)
  probe.onerror = () => end('自动连接失败')
  probe.onopen = () => {
    if (end('自动连接成功，正式连接')) chooseHost(host)
  }
}

/** An address as somebody types it. */
export function enterHost(text: string): void {
  const host = text.trim()
  if (!host) change({ error: t('enterHostAddress') })
  else chooseHost(host.includes(':') ? host : `${host}:${PHONE_PORT}`)
}

export function chooseHost(host: string): void {
  const { isJoined, host: previous } = read()
  change({
    connection: 'connecting',
    isJoined: isJoined && host === previous,
    error: '',
    host,
    isReplaced: false,
  })
  connect(host)
}

export function forgetHost(host: string): void {
  removeHostFromHistory(host)
  change({ hosts: getHostHistory() })
}

export function backToHosts(): void {
  giveUp()
  change({ connection: 'host_selection', isJoined: false, probedHost: null, error: '' })
}

export function reconnect(): void {
  const { host } = read()
  if (host) chooseHost(host)
}

function openSocket(host: string): WebSocket | undefined {
  try {
    return new WebSocket(`${location.protocol === 'https:' ? 'wss:' : 'ws:'}//${host}/?${ASKS_FOR_DRAWINGS}`)
  } catch {
    // Not an address at all.
    return undefined
  }
}

function connect(host: string): void {
  if (socket?.readyState === WebSocket.OPEN) return
  giveUp()
  console.log('[SyncClient] 尝试连接:', host)
  const opening = openSocket(host)
  socket = opening
  if (!opening) {
    fail(host)
    return
  }
  later(CONNECT_TIMEOUT_MS, () => {
    console.log('[SyncClient] 连接超时:', host)
    lose(host)
  })
  opening.onopen = () => {
    console.log('[SyncClient] WebSocket 已连接:', host)
    listen(host)
    saveHostToHistory(host)
    // That it couldn't be reached is over.
    change({ host, hosts: getHostHistory(), error: '', isReplaced: false })
    isOpened = true
    isWelcomed = false
    knownAddress = recognise(host)
    // Without its name the computer is looked for where it was.
    knownAddress.catch(() => {})
  }
  opening.onmessage = ({ data }) => {
    listen(host)
    receive(data)
  }
  opening.onerror = () => fail(host)
  opening.onclose = () => lose(host)
}

function fail(host: string): void {
  change({ connection: 'error', error: t('cannotConnect', { host }) })
}

/** Tries again until the computer answers, however long that takes. */
function lose(host: string): void {
  console.log('[SyncClient] WebSocket 已断开')
  giveUp()
  change({ connection: 'disconnected' })
  const acquaintance = isOpened ? undefined : acquaintances.get(host)
  isOpened = false
  later(RECONNECT_AFTER_MS, () => {
    change({ connection: 'connecting' })
    if (acquaintance) void follow(host, acquaintance)
    else connect(host)
  })
}

async function recognise(host: string): Promise<string | null> {
  const known = acquaintances.get(host)
  const { password } = read()
  if (known) {
    const address = await askForAddress({ ...known, name: host })
    if (address === host) return host
    if (address && (await answersAt(address, known))) return address
    // What had been typed was meant for another one.
    if (!address && read().password === password) typePassword('')
  }
  await getAcquainted(host)
  return null
}

/** It may be out of reach there, behind a router. */
const answersAt = (address: string, { key }: Acquaintance) =>
  askForAddress({ name: address, key }, AbortSignal.timeout(CONNECT_TIMEOUT_MS)).then(
    (proven) => proven === address,
    () => false,
  )

async function getAcquainted(host: string): Promise<void> {
  const answer = await fetch(`${location.protocol}//${host}${PHONE_PATHS.resourceBase}`)
  const [name, key] = [answer.headers.get(NAME_HEADER), answer.headers.get(KEY_HEADER)]
  if (name && key) acquaintances.set(host, { name, key })
  // Unread, it would hold its connection.
  await answer.text()
}

/** Networks hand out addresses anew, but the computer keeps its name. Anybody in the room can answer to that, though. */
async function follow(host: string, acquaintance: Acquaintance): Promise<void> {
  giveUp()
  const own = new AbortController()
  search = own
  later(CONNECT_TIMEOUT_MS, () => own.abort())
  const address = await askForAddress(acquaintance, own.signal).catch(() => undefined)
  // Somebody has gone back to the list meanwhile.
  if (search !== own) return
  change({ isReplaced: address === null })
  if (address) move(host, address)
  else connect(host)
}

/** To another address of the same computer: what was typed for it is still meant for it. */
function move(host: string, address: string): void {
  acquaintances.set(address, acquaintances.get(host)!)
  change(({ password }) => (password.host === host ? { password: { ...password, host: address } } : {}))
  giveUp()
  connect(address)
}

/** Where the computer is now. Null when another one answers to its name. */
async function askForAddress({ name, key }: Acquaintance, signal?: AbortSignal): Promise<string | null> {
  const [id, secret] = key.split(' ')
  const challenge = toHex(crypto.getRandomValues(new Uint8Array(16)))
  const question = new URLSearchParams({ id, challenge })
  const answer = await fetch(`${location.protocol}//${name}${PHONE_PATHS.proof}?${question}`, { signal })
  const { address, proof }: Partial<IdentityProof> = await answer.json().catch(() => ({}))
  return address && proof === hmac(secret, `${challenge} ${address}`) ? address : null
}

/** Whatever the old connection still has to say no longer counts. */
function giveUp(): void {
  clearTimeout(timer)
  search?.abort()
  search = undefined
  change({ isCheckingPassword: false })
  if (!socket) return
  socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null
  socket.close()
  socket = undefined
}

function listen(host: string): void {
  later(SILENCE_MS, () => {
    if (read().connection === 'connected') ask(host)
    if (read().connection === 'connecting') lose(host)
  })
}

/** The service answers every subscription, with what the phone shows already when nothing has changed. */
function ask(host: string): void {
  subscribe()
  later(ANSWER_TIMEOUT_MS, () => lose(host))
}

/** The phone wakes up, or has its network back. */
function checkConnection(): void {
  const { connection, host } = read()
  if (!host) return
  if (connection === 'connected') ask(host)
  if (connection === 'disconnected') reconnect()
  // Here the service has nothing to answer, and what has been typed stays.
  if (connection === 'auth_required') {
    giveUp()
    connect(host)
  }
}

function send(message: PhoneMessage): void {
  if (socket?.readyState === WebSocket.OPEN) socket.send(JSON.stringify(message))
}

export function typePassword(text: string): void {
  change({ password: { text, host: read().host } })
}

/** What has been typed for the computer that wants it now. */
export const typedPassword = ({ password, host }: ReturnType<typeof read>) =>
  password.host === host ? password.text : ''

/** Somebody may type the next one already while the computer still looks at this. */
let sentPassword = ''

export function sendPassword(): void {
  const { host } = read()
  sentPassword = typedPassword(read())
  change({ isCheckingPassword: true, error: '' })
  send({ type: 'auth', password: sentPassword })
  if (host) later(PASSWORD_TIMEOUT_MS, () => lose(host))
}

export function sendControl(action: 'next' | 'prev' | 'goto', targetIndex?: number): void {
  const { mode, preview } = read()
  const slideId = mode === 'preview' ? preview?.slideId : undefined
  send({ type: 'control', action, targetIndex, slideId })
}

function subscribe(): void {
  const { mode, choice } = read()
  const followed = choice.profileId && { profileId: choice.profileId }
  send({ type: 'subscribe', mode, ...followed, ...(mode === 'preview' && { takesChanges: true }) })
}

export function switchMode(mode: ViewMode): void {
  change({ mode })
  subscribe()
}

/** `entry`: a profile's id, or one of the chooser's own entries. */
export function chooseProfile(entry: string): void {
  rememberChosenEntry(entry)
  change({ chosenEntry: entry, choice: followEntry(entry, read().profiles) })
  subscribe()
}

function receive(frame: string): void {
  try {
    const message: ServiceMessage = JSON.parse(frame)
    if (Object.hasOwn(HANDLERS, message.type)) HANDLERS[message.type](message as never)
  } catch (error) {
    console.error('[SyncClient] 解析消息失败:', error)
  }
}

const HANDLERS: {
  readonly [Type in ServiceMessage['type']]: (message: Extract<ServiceMessage, { type: Type }>) => void
} = {
  auth_required: () => {
    if (read().isJoined && typedPassword(read())) void comeBack()
    else wantPassword()
  },
  auth_result: ({ success, error = '' }) => {
    change({ isCheckingPassword: false, error: success ? '' : translateRefusal(error) })
    if (success) knownAddress = Promise.resolve(read().host)
    else wantPassword()
    // Nobody sees what stands there, and the next one would be typed behind it.
    if (error === REFUSALS.wrongPassword && typedPassword(read()) === sentPassword) typePassword('')
    if (success) join()
  },
  error: ({ message }) => change({ error: message }),
  profiles_list: ({ profiles }) => {
    const { chosenEntry, choice: previous } = read()
    const choice = followEntry(chosenEntry, profiles)
    change({ profiles, choice })
    if (choice.entry === AUTOMATIC || choice.profileId !== previous.profileId) subscribe()
  },
  projector_update: ({ data }) => {
    const { mode, choice, projection } = read()
    // The first one is for phones that follow no output. Who comes back has a page already, and waits for their own.
    const isOwn = isWelcomed || (mode === 'projector' && choice.profileId === null)
    if (isOwn || !projection) holdProjection(data)
    isWelcomed = true
    enter()
  },
  preview_update: ({ data }) => {
    change({ preview: data })
    enter()
  },
  preview_change: ({ data }) => change(({ preview }) => ({ preview: preview && layChanges(preview, data) })),
  video_state_update: ({ data }) => holdVideoState(data),
  widget_state_update: ({ data }) => holdWidgetState(data),
}

const wantPassword = () => change({ connection: 'auth_required', isJoined: false })

/**
 * The same computer gets the password that it has let this phone in with, and the text stays until it refuses that. It
 * gets it at its own address only: whoever answers to its name may merely pass the question on.
 */
async function comeBack(): Promise<void> {
  const asked = socket
  const host = read().host!
  const address = await knownAddress.catch(() => undefined)
  if (socket !== asked) return
  if (address === host) sendPassword()
  else if (address) move(host, address)
  else if (address === null) wantPassword()
  // The line is gone again.
  else lose(host)
}

/** The service speaks Chinese. */
function translateRefusal(text: string): string {
  if (text === REFUSALS.tooManyTries) return t('tooManyTries')
  return text && text !== REFUSALS.wrongPassword ? text : t('passwordError')
}

function enter(): void {
  if (read().connection !== 'connected') join()
}

/** Shows the service, and asks it for what this phone wants to see. */
function join(): void {
  change({ connection: 'connected', isJoined: true })
  subscribe()
}
