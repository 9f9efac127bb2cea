import { getHostHistory, removeHostFromHistory, saveHostToHistory } from './host-history'
import type { PhoneMessage, ServiceMessage } from './messages'
import { isDirectAccess, usePhone, type ViewMode } from './phone-store'
import { chooseAutomatically, chooseProfile } from './profile-choice'
import { holdProjection, holdVideoState, holdWidgetState } from './projection'
import { t } from './texts'

const DEFAULT_PORT = 3456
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
/** The computer's name for its address and the other way round: when one doesn't answer, the other may. */
const otherAddresses = new Map<string, string>()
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
  else chooseHost(host.includes(':') ? host : `${host}:${DEFAULT_PORT}`)
}

export function chooseHost(host: string): void {
  change({ connection: 'connecting', error: '', host })
  connect(host)
}

export function forgetHost(host: string): void {
  removeHostFromHistory(host)
  change({ hosts: getHostHistory() })
}

export function backToHosts(): void {
  giveUp()
  change({ connection: 'host_selection', probedHost: null, error: '' })
}

export function reconnect(): void {
  const { host } = read()
  if (host) chooseHost(host)
}

function openSocket(host: string): WebSocket | undefined {
  try {
    return new WebSocket(`${location.protocol === 'https:' ? 'wss:' : 'ws:'}//${host}`)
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
    change({ host, hosts: getHostHistory(), error: '' })
    isOpened = true
    // Without its name the computer is looked for where it was.
    learnName(host).catch(() => {})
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
  const next = isOpened ? host : (otherAddresses.get(host) ?? host)
  isOpened = false
  later(RECONNECT_AFTER_MS, () => {
    change({ connection: 'connecting' })
    connect(next)
  })
}

/** Networks hand out addresses anew, but the computer keeps its name. */
async function learnName(host: string): Promise<void> {
  const answer = await fetch(`${location.protocol}//${host}/api/resource-base`)
  const name = answer.headers.get('X-Selvane-Name')
  if (!name || name === host) return
  otherAddresses.set(host, name)
  otherAddresses.set(name, host)
}

/** Whatever the old connection still has to say no longer counts. */
function giveUp(): void {
  clearTimeout(timer)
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

export function sendPassword(password: string): void {
  const { host } = read()
  send({ type: 'auth', password })
  if (host) later(PASSWORD_TIMEOUT_MS, () => lose(host))
}

export function sendControl(action: 'next' | 'prev' | 'goto', targetIndex?: number): void {
  send({ type: 'control', action, targetIndex })
}

function subscribe(): void {
  const { mode, choice } = read()
  send({ type: 'subscribe', mode, ...(choice.profileId && { profileId: choice.profileId }) })
}

export function switchMode(mode: ViewMode): void {
  change({ mode })
  subscribe()
}

/** `entry`: a profile's id, or one of the chooser's own entries. */
export function followProfile(entry: string): void {
  change({ choice: chooseProfile(entry, read().profiles) })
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
  auth_required: () => change({ connection: 'auth_required' }),
  auth_result: ({ success, error }) => {
    change(success ? { connection: 'connected', error: '' } : { error: error || t('passwordError') })
    if (success) subscribe()
  },
  error: ({ message }) => change({ error: message }),
  profiles_list: ({ profiles }) => {
    change({ profiles })
    if (!read().choice.isAutomatic || profiles.length === 0) return
    change({ choice: chooseAutomatically(profiles) })
    subscribe()
  },
  projector_update: ({ data }) => {
    holdProjection(data)
    enter()
  },
  preview_update: ({ data }) => {
    change({ preview: data })
    enter()
  },
  video_state_update: ({ data }) => holdVideoState(data),
  widget_state_update: ({ data }) => holdWidgetState(data),
}

/** Shows the service, and asks it for what this phone wants to see. */
function enter(): void {
  if (read().connection === 'connected') return
  change({ connection: 'connected' })
  subscribe()
}
