import type { IncomingMessage } from 'node:http'
import type { WebSocket } from 'ws'
import type {
  PreviewState,
  ProjectionData,
  SlideType,
  SyncControlMessage,
  SyncProfile,
  VideoPlaybackState,
  WidgetRuntimeState,
} from '../../bridge/records'
import { pushToEditor } from '../windows/current-editor'
import { getRunningCountdowns } from '../windows/running-countdowns'
import { changePassword, getPassword, isRightPassword } from './password'

type Mode = 'projector' | 'preview'

/** One open connection. What it follows starts as the projection without a profile. */
interface Phone {
  readonly socket: WebSocket
  readonly address: string
  authenticated: boolean
  mode: Mode
  /** null: the payloads that belong to no profile */
  profileId: string | null
  /** it has answered since the last call */
  isThere: boolean
}

/** The newest payload of one kind, and of each profile that ever had one. Both outlive the service. */
interface Held<Payload> {
  readonly type: `${Mode}_update`
  readonly mode: Mode
  global: Payload | null
  readonly byProfile: Map<string, Payload | null>
  pending: NodeJS.Timeout | undefined
}

/** Every step of the operator projects to each window in turn: phones get the last of such a burst. */
const THROTTLE_MS = 50

/** A phone that sleeps takes nothing in. It comes back by itself and starts with the newest page. */
const MOST_UNSENT_BYTES = 4 * 1024 * 1024

const phones = new Map<WebSocket, Phone>()
let profiles: readonly SyncProfile[] = []

const projector = hold<ProjectionData>('projector')
const preview = hold<PreviewState>('preview')

function hold<Payload>(mode: Mode): Held<Payload> {
  return { type: `${mode}_update`, mode, global: null, byProfile: new Map(), pending: undefined }
}

export const countPhones = () => phones.size

/** What the editor shows now, for phones that follow no profile. */
export const broadcastProjectorState = (data: ProjectionData | null) => broadcastSoon(projector, data)
export const broadcastPreviewState = (state: PreviewState | null) => broadcastSoon(preview, state)
export const broadcastProjectorStateForProfile = (profileId: string, data: ProjectionData | null) =>
  broadcastToProfile(projector, profileId, data)
export const broadcastPreviewStateForProfile = (profileId: string, state: PreviewState | null) =>
  broadcastToProfile(preview, profileId, state)

function broadcastSoon<Payload>(held: Held<Payload>, payload: Payload | null): void {
  held.global = payload
  held.pending ??= setTimeout(() => {
    held.pending = undefined
    const message = { type: held.type, data: held.global }
    broadcast(message, ({ mode, profileId }) => mode === held.mode && !profileId)
  }, THROTTLE_MS)
}

function broadcastToProfile<Payload>(held: Held<Payload>, followed: string, payload: Payload | null): void {
  held.byProfile.set(followed, payload)
  const message = { type: held.type, data: payload }
  broadcast(message, ({ mode, profileId }) => mode === held.mode && profileId === followed)
}

export function updateProfilesList(newProfiles: readonly SyncProfile[]): void {
  profiles = newProfiles
  broadcast({ type: 'profiles_list', profiles }, () => true)
}

export function broadcastVideoState(state: VideoPlaybackState): void {
  broadcast({ type: 'video_state_update', data: state }, ({ mode }) => mode === 'projector')
}

export function broadcastWidgetState(widgetId: string, state: WidgetRuntimeState): void {
  broadcast({ type: 'widget_state_update', data: { widgetId, state } }, ({ mode }) => mode === 'projector')
}

/** The content videos that phones may load right now. */
export function getShownVideos(): string[] {
  return [projector.global, ...projector.byProfile.values()].flatMap((data) =>
    data?.type === 'video' ? data.videoUrl || data.content || [] : [],
  )
}

/** The pictures and background films of everything that phones may show right now. */
export function getShownMedia(): string[] {
  const isPicture = (type: SlideType) => type === 'ppt' || type === 'pdf' || type === 'image'
  const pages = [projector.global, ...projector.byProfile.values()].filter((page) => page !== null)
  const previews = [preview.global, ...preview.byProfile.values()].filter((state) => state !== null)
  return [
    ...[...pages, ...previews].map(({ style }) => style?.background?.path),
    ...pages.map(({ type, content }) => isPicture(type) && content),
    ...pages.map(({ sermonImagePath }) => sermonImagePath),
    ...previews.flatMap(({ slideType, items }) =>
      isPicture(slideType) ? (items ?? []).map(({ content }) => content) : [],
    ),
  ].filter((path): path is string => typeof path === 'string' && path !== '')
}

/** The fonts of everything that phones may show right now. */
export function getShownFontFamilies(): Set<string> {
  const pages = [projector.global, ...projector.byProfile.values()]
  const previews = [preview.global, ...preview.byProfile.values()]
  const styles = [
    ...pages.flatMap((page) => [page?.style, { text: page?.videoOverlay?.style }]),
    ...previews.flatMap((state) => [state?.style, ...(state?.items ?? []).map((item) => item.style)]),
  ]
  return new Set(styles.flatMap((style) => style?.text?.fontFamily ?? []))
}

/** A new password counts for the phones that are there already; without one nobody is sent away. */
export function setPassword(password: string): void {
  changePassword(password)
  if (!password) return
  for (const phone of phones.values()) {
    phone.authenticated = false
    send(phone, { type: 'auth_required' })
  }
}

export function acceptPhone(socket: WebSocket, request: IncomingMessage): void {
  console.log('[Sync] 新客户端连接')
  const phone: Phone = {
    socket,
    address: request.socket.remoteAddress ?? '',
    authenticated: !getPassword(),
    mode: 'projector',
    profileId: null,
    isThere: true,
  }
  phones.set(socket, phone)
  socket.on('pong', () => {
    phone.isThere = true
  })
  socket.on('message', (frame) => {
    try {
      handleClientMessage(phone, JSON.parse(String(frame)))
    } catch (error) {
      console.error('[Sync] 解析消息失败:', (error as Error).message)
    }
  })
  socket.on('close', () => {
    // Those that a stop has sent away are forgotten already.
    if (phones.delete(socket)) console.log('[Sync] 客户端断开')
  })
  socket.on('error', (error) => {
    console.error('[Sync] WebSocket 错误:', error.message)
    phones.delete(socket)
  })
  if (phone.authenticated) welcome(phone)
  else send(phone, { type: 'auth_required' })
}

/** Everything a phone may send, before it has been looked at. */
type PhoneMessage = Readonly<Partial<Record<string, unknown>>>

function handleClientMessage(phone: Phone, message: PhoneMessage): void {
  if (!phones.has(phone.socket)) return
  switch (message.type) {
    case 'auth': {
      const answer = isRightPassword(message.password, phone.address)
      if (typeof answer === 'boolean') answerPassword(phone, answer)
      else void answer.then((isRight) => answerPassword(phone, isRight))
      break
    }
    case 'subscribe':
      if (phone.authenticated) follow(phone, message)
      else refuse(phone)
      break
    case 'control':
      if (phone.authenticated) forwardControl(message)
      else refuse(phone)
      break
    default:
      console.warn('[Sync] 未知消息类型:', message.type)
  }
}

function answerPassword(phone: Phone, isRight: boolean): void {
  if (!isRight) {
    send(phone, { type: 'auth_result', success: false, error: '密码错误' })
    return
  }
  phone.authenticated = true
  send(phone, { type: 'auth_result', success: true })
  welcome(phone)
}

function follow(phone: Phone, { mode, profileId }: PhoneMessage): void {
  phone.mode = mode === 'preview' ? 'preview' : 'projector'
  phone.profileId = typeof profileId === 'string' ? profileId || null : null
  sendCurrentState(phone)
}

const refuse = (phone: Phone) => send(phone, { type: 'error', message: '未认证' })

function forwardControl({ action, targetIndex, seekTime, volume, playbackRate }: PhoneMessage): void {
  if (typeof action !== 'string') return
  const command = {
    // The editor leaves alone what it doesn't know.
    action: action as SyncControlMessage['action'],
    ...(Number.isInteger(targetIndex) && { targetIndex: targetIndex as number }),
    ...(Number.isFinite(seekTime) && { seekTime: seekTime as number }),
    ...(Number.isFinite(volume) && { volume: volume as number }),
    ...(Number.isFinite(playbackRate) && { playbackRate: playbackRate as number }),
  }
  if (pushToEditor('onSyncControl', command)) {
    console.log('[Sync] 转发控制命令:', command.action, command.targetIndex ?? '')
  }
}

function welcome(phone: Phone): void {
  send(phone, { type: 'profiles_list', profiles })
  sendCurrentState(phone)
}

function sendCurrentState(phone: Phone): void {
  const { type } = phone.mode === 'projector' ? projector : preview
  const data = getFollowed(phone) ?? null
  send(phone, { type, data })
  if (data && phone.mode === 'projector') sendRunningCountdowns(phone)
}

/** A page only tells where a countdown started, not when. */
function sendRunningCountdowns(phone: Phone): void {
  for (const { widgetId, state, startedAt } of getRunningCountdowns()) {
    const data = { widgetId, state, runningFor: Date.now() - startedAt }
    send(phone, { type: 'widget_state_update', data })
  }
}

function getFollowed({ mode, profileId }: Phone): ProjectionData | PreviewState | null | undefined {
  if (mode === 'projector') return profileId ? projector.byProfile.get(profileId) : projector.global
  // A profile whose preview is empty is not one that has none yet.
  const isOwn = profileId !== null && preview.byProfile.has(profileId)
  return isOwn ? preview.byProfile.get(profileId) : preview.global
}

function send(phone: Phone, message: object): void {
  sendText(phone, JSON.stringify(message))
}

function broadcast(message: object, isMeant: (phone: Phone) => boolean): void {
  let text: string | undefined
  for (const phone of phones.values()) {
    if (!phone.authenticated || !isMeant(phone)) continue
    text ??= JSON.stringify(message)
    sendText(phone, text)
  }
}

function sendText({ socket }: Phone, text: string): void {
  if (socket.readyState !== socket.OPEN) return
  if (socket.bufferedAmount > MOST_UNSENT_BYTES) socket.terminate()
  else socket.send(text)
}

/** Calls every phone and lets go of those that haven't answered the last call. */
export function callPhones(): void {
  for (const phone of phones.values()) {
    if (!phone.isThere) {
      phone.socket.terminate()
      continue
    }
    phone.isThere = false
    phone.socket.ping()
  }
}

/** A phone that no longer answers can't hold up the stop. */
const FAREWELL_MS = 1000

export function dismissPhones(): void {
  const sockets = [...phones.keys()]
  phones.clear()
  for (const socket of sockets) socket.close(1000, '服务器关闭')
  setTimeout(() => {
    for (const socket of sockets) socket.terminate()
  }, FAREWELL_MS).unref()
}
