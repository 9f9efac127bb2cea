import type { IncomingMessage } from 'node:http'
import type { Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import * as v from 'valibot'
import type { WebSocket } from 'ws'
import {
  type PhoneMessageBody,
  type PhoneMessageType,
  phoneMessages,
  type ServiceMessage,
  type ViewMode,
} from '../../bridge/phones/messages'
import { findChanges, isEmpty, type PreviewNews } from '../../bridge/phones/preview-changes'
import { ASKS_FOR_DRAWINGS, REFUSALS } from '../../bridge/phones/requests'
import type {
  PreviewState,
  ProjectionData,
  SyncControlMessage,
  SyncProfile,
  VideoPlaybackState,
  WidgetRuntimeState,
} from '../../bridge/records'
import { DEFAULT_OUTPUT } from '../../bridge/records/program'
import { nameMediaOfPage } from '../../bridge/shown-files'
import { logDetail } from '../log-detail'
import { pushToEditor } from '../windows/current-editor'
import { noteFilm, notePageOfFilm, readFilmOnAir } from '../windows/film-on-air'
import { getRunningCountdowns, notePageOfCountdowns } from '../windows/running-countdowns'
import { changePassword, getPassword, judgePassword, type Verdict } from './password'
import { type ShownPage, ShownPages, ShownPreviews } from './shown-pages'
import { keepPace, thinOut } from './thin-out'

/** One open connection. What it follows starts as the projection without a profile. */
interface Phone {
  readonly socket: WebSocket
  readonly connection: Socket
  readonly address: string
  readonly asksForDrawings: boolean
  authenticated: boolean
  /** the answer to its last password is still to come */
  isJudged: boolean
  mode: ViewMode
  /** null: the pages that belong to no profile */
  profileId: string | null
  /** it puts a preview together from what has changed */
  takesChanges: boolean
  /** the preview that it has got */
  preview: PreviewState | null | undefined
  /** the last one is still on its way to it, and whether there has been another since */
  isTaking: boolean
  isBehind: boolean
  /** it has answered since the last call */
  isThere: boolean
  /** frames since then */
  heard: number
  readonly mayGuess: () => boolean
  readonly command: (command: SyncControlMessage) => void
  readonly showPage: (phone: Phone) => void
}

/** Every step of the operator projects to each window in turn: phones get the last of such a burst. */
const THROTTLE_MS = 50

/** A phone that sleeps takes nothing in. It comes back by itself and starts with the newest page. */
const MOST_UNSENT_BYTES = 4 * 1024 * 1024

/** Between two calls. A phone that says more is broken or means harm, and the operator's keys wait for it. */
const MOST_FRAMES = 600
/** Of somebody who only has a password to say. */
const MOST_FRAMES_OF_STRANGERS = 60

/** A quick thumb. The editor has to redraw itself and every screen after each page, and the whole hall may swipe. */
const PHONE_PACE = { burst: 10, everyMs: 150 }
const HALL_PACE = { burst: 12, everyMs: 120 }
/** Another page costs this computer less than the phone. */
const LOOK_PACE = { burst: 50, everyMs: 100 }

const GUESS_PACE = { burst: 10, everyMs: 500 }
/** Guesses that weren't looked at are answered no sooner than others. */
const LATER_MS = 1000

/** Many desktops keep what programs say: whoever sends rubbish all evening would fill the disk with our complaints. */
const COMPLAINT_PACE = { burst: 50, everyMs: 10_000 }

const phones = new Map<WebSocket, Phone>()
const mayComplain = keepPace(COMPLAINT_PACE)
let profiles: readonly SyncProfile[] = []

const projector = new ShownPages<ProjectionData>('projector', nameMediaOfPage)
const preview = new ShownPreviews()

export const countPhones = () => phones.size

export const listFollowedOutputs = (): string[] => [
  ...new Set(
    [...phones.values()]
      .filter(({ authenticated, mode }) => authenticated && mode === 'projector')
      .map(({ profileId }) => profileId ?? DEFAULT_OUTPUT),
  ),
]

/** Whether somebody is connected from there who may see the service. */
export const hasTrustedPhone = (address: string | undefined) =>
  [...phones.values()].some((phone) => phone.authenticated && phone.address === address)

/** Of the phones that may see the service. */
export const getTrustedConnections = (): ReadonlySet<Socket> =>
  new Set(
    [...phones.values()].filter(({ authenticated }) => authenticated).map(({ connection }) => connection),
  )

function notePage(page: ProjectionData | null): void {
  notePageOfFilm(page)
  if (page) notePageOfCountdowns(page)
}

/** What the editor shows now, for phones that follow no profile. */
export function broadcastProjectorState(page: ProjectionData | null): void {
  notePage(page)
  projector.show(null, page)
  showProjectionSoon()
}

export function broadcastProjectorStateForProfile(followed: string, page: ProjectionData | null): void {
  notePage(page)
  const shown = projector.show(followed, page)
  showPageTo(shown, ({ mode, profileId }) => mode === 'projector' && profileId === followed)
}

/** The item that phones have before them, and with it every output that only differs from it. */
export function broadcastPreviewState(news: PreviewNews): void {
  preview.take(news)
  showPreviewsSoon()
}

export function broadcastPreviewStateForProfile(followed: string, news: PreviewNews): void {
  preview.takeForOutput(followed, news)
  showPreviewsSoon()
}

const showProjectionSoon = onceInABurst(() =>
  showPageTo(projector.get(null), ({ mode, profileId }) => mode === 'projector' && !profileId),
)

const showPreviewsSoon = onceInABurst(() => {
  for (const phone of phones.values()) {
    const { authenticated, mode, profileId } = phone
    if (authenticated && mode === 'preview' && preview.has(profileId)) showPreview(phone)
  }
})

function onceInABurst(show: () => void): () => void {
  let isComing = false
  return () => {
    if (isComing) return
    isComing = true
    setTimeout(() => {
      isComing = false
      show()
    }, THROTTLE_MS)
  }
}

export function updateProfilesList(newProfiles: readonly SyncProfile[]): void {
  profiles = newProfiles
  const ids = new Set(profiles.map(({ id }) => id))
  const isGone = ({ profileId }: Phone) => profileId !== null && !ids.has(profileId)
  projector.keepOnly(ids)
  preview.keepOnly(ids)
  broadcast({ type: 'profiles_list', profiles }, () => true)
  for (const phone of phones.values()) if (phone.authenticated && isGone(phone)) sendCurrentState(phone)
}

export function broadcastVideoState(state: VideoPlaybackState): void {
  noteFilm(state)
  broadcast({ type: 'video_state_update', data: state }, ({ mode }) => mode === 'projector')
}

export function broadcastWidgetState(widgetId: string, state: WidgetRuntimeState): void {
  projector.follow((page) =>
    page.widgetStates ? { ...page, widgetStates: { ...page.widgetStates, [widgetId]: state } } : page,
  )
  broadcast({ type: 'widget_state_update', data: { widgetId, state } }, ({ mode }) => mode === 'projector')
}

/** The picture or film that phones know by this name, as long as a page on show has it. */
export function findShownFile(secret: string): string | undefined {
  for (const shown of [...projector.all(), ...preview.all()]) {
    const path = shown.pack().files.get(secret)
    if (path) return path
  }
  return undefined
}

/** The drawing that phones know by this name, as long as a page on show has it. */
export function findShownDrawing(secret: string): string | undefined {
  for (const shown of projector.all()) {
    const drawing = shown.pack().drawings.get(secret)
    if (drawing) return drawing
  }
  return undefined
}

/** The fonts of everything that phones may show right now. */
export function getShownFontFamilies(): Set<string> {
  const pages = projector.all().map(({ page }) => page)
  const previews = preview.all().map(({ page }) => page)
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
    phone.heard = 0
    // Its pictures have other names by then.
    phone.preview = undefined
    send(phone, { type: 'auth_required' })
  }
}

export function acceptPhone(socket: WebSocket, request: IncomingMessage): void {
  logDetail('[Sync] 新客户端连接')
  const phone: Phone = {
    socket,
    connection: request.socket,
    address: request.socket.remoteAddress ?? '',
    asksForDrawings: request.url?.includes(ASKS_FOR_DRAWINGS) ?? false,
    authenticated: !getPassword(),
    isJudged: false,
    mode: 'projector',
    profileId: null,
    takesChanges: false,
    preview: undefined,
    isTaking: false,
    isBehind: false,
    isThere: true,
    heard: 0,
    mayGuess: keepPace(GUESS_PACE),
    command: thinOut((command) => phones.has(socket) && commandEditor(command), PHONE_PACE),
    showPage: thinOut(sendCurrentState, LOOK_PACE),
  }
  phones.set(socket, phone)
  socket.on('pong', () => {
    phone.isThere = true
  })
  socket.on('message', (frame) => {
    if (++phone.heard > (phone.authenticated ? MOST_FRAMES : MOST_FRAMES_OF_STRANGERS)) {
      socket.terminate()
      return
    }
    try {
      handleClientMessage(phone, JSON.parse(String(frame)))
    } catch (error) {
      if (mayComplain()) console.error('[Sync] 解析消息失败:', (error as Error).message)
    }
  })
  socket.on('close', () => {
    // Those that a stop has sent away are forgotten already.
    if (phones.delete(socket)) logDetail('[Sync] 客户端断开')
  })
  socket.on('error', (error) => {
    if (mayComplain()) console.error('[Sync] WebSocket 错误:', error.message)
    phones.delete(socket)
  })
  if (phone.authenticated) welcome(phone)
  else send(phone, { type: 'auth_required' })
}

const handlers: { [Type in PhoneMessageType]: (phone: Phone, body: PhoneMessageBody<Type>) => void } = {
  auth: (phone, { password }) => {
    // People wait for an answer before they try again.
    if (phone.isJudged || !phone.mayGuess()) return
    const verdict = judgePassword(password, phone.address, () => phones.has(phone.socket))
    if (verdict === 'right' || verdict === 'wrong') return answerPassword(phone, verdict)
    phone.isJudged = true
    const answer = verdict === 'later' ? wait(LATER_MS, verdict, { ref: false }) : verdict
    void answer.then((late) => {
      phone.isJudged = false
      answerPassword(phone, late)
    })
  },
  subscribe: (phone, { mode, profileId, takesChanges = false }) => {
    phone.mode = mode
    phone.profileId = profileId || null
    phone.takesChanges = takesChanges
    phone.showPage(phone)
  },
  control: (phone, wish) => {
    const followed = phone.profileId !== null && { profileId: phone.profileId }
    phone.command({ ...(wish as SyncControlMessage), ...followed })
  },
}

function handleClientMessage(phone: Phone, message: { readonly type?: unknown } | null): void {
  if (!phones.has(phone.socket)) return
  const type = message?.type
  if (typeof type !== 'string' || !Object.hasOwn(phoneMessages, type)) {
    if (mayComplain()) console.warn('[Sync] 未知消息类型:', String(type).slice(0, 40))
    return
  }
  if (type !== 'auth' && !phone.authenticated) {
    send(phone, { type: 'error', message: '未认证' })
    return
  }
  const read = v.safeParse(phoneMessages[type as PhoneMessageType], message)
  if (read.success) handlers[type as PhoneMessageType](phone, read.output as never)
}

function answerPassword(phone: Phone, verdict: Verdict): void {
  if (verdict !== 'right') {
    const error = verdict === 'wrong' ? REFUSALS.wrongPassword : REFUSALS.tooManyTries
    send(phone, { type: 'auth_result', success: false, error })
    return
  }
  phone.authenticated = true
  send(phone, { type: 'auth_result', success: true })
  welcome(phone)
}

/** From all phones together. */
const commandEditor = thinOut((command: SyncControlMessage) => {
  if (pushToEditor('onSyncControl', command)) {
    logDetail('[Sync] 转发控制命令:', command.action, command.targetIndex ?? '')
  }
}, HALL_PACE)

function welcome(phone: Phone): void {
  send(phone, { type: 'profiles_list', profiles })
  sendCurrentState(phone)
}

function sendCurrentState(phone: Phone): void {
  if (!phone.authenticated) return
  if (phone.mode === 'preview') {
    showPreview(phone, true)
    return
  }
  const shown = projector.get(phone.profileId)
  sendText(phone, writePage(phone, shown))
  if (shown.page) sendRunningCountdowns(phone)
  const film = shown.page?.type === 'video' && readFilmOnAir()
  if (film) send(phone, { type: 'video_state_update', data: film })
}

/** The newest waits for the last one to be taken. `isAsked`: the phone wants an answer, also when it has it already. */
function showPreview(phone: Phone, isAsked = false): void {
  if (phone.isTaking) {
    phone.isBehind = true
    return
  }
  const shown = preview.get(phone.profileId)
  const { page } = shown
  const changes = findChanges(phone.preview, page)
  const isKnown = changes ? isEmpty(changes) : phone.preview === null && page === null
  if (isKnown && !isAsked) return
  const message = shown.write((phone.takesChanges && changes && phone.preview) || undefined)
  phone.preview = page
  phone.isTaking = true
  sendText(phone, message, () => {
    phone.isTaking = false
    if (!phone.isBehind) return
    phone.isBehind = false
    sendCurrentState(phone)
  })
}

/** A page only tells where a countdown started, not when. */
function sendRunningCountdowns(phone: Phone): void {
  for (const { widgetId, state, startedAt } of getRunningCountdowns()) {
    const data = { widgetId, state, runningFor: Date.now() - startedAt }
    send(phone, { type: 'widget_state_update', data })
  }
}

const write = (message: ServiceMessage) => Buffer.from(JSON.stringify(message))

function send(phone: Phone, message: ServiceMessage): void {
  sendText(phone, write(message))
}

function broadcast(message: ServiceMessage, isMeant: (phone: Phone) => boolean): void {
  let text: Buffer | undefined
  broadcastText(() => (text ??= write(message)), isMeant)
}

const writePage = ({ asksForDrawings }: Phone, shown: ShownPage) =>
  asksForDrawings ? shown.write() : shown.writeWhole()

const showPageTo = (shown: ShownPage, isMeant: (phone: Phone) => boolean) =>
  broadcastText((phone) => writePage(phone, shown), isMeant)

/** `getText`: written when the first phone needs it. */
function broadcastText(getText: (phone: Phone) => Buffer, isMeant: (phone: Phone) => boolean): void {
  for (const phone of phones.values()) {
    if (phone.authenticated && isMeant(phone)) sendText(phone, getText(phone))
  }
}

function sendText({ socket }: Phone, text: Buffer, onTaken?: () => void): void {
  if (socket.readyState !== socket.OPEN) return
  if (socket.bufferedAmount > MOST_UNSENT_BYTES) socket.terminate()
  else socket.send(text, { binary: false }, onTaken)
}

/** Calls every phone and lets go of those that haven't answered the last call. */
export function callPhones(): void {
  for (const phone of phones.values()) {
    if (!phone.isThere) {
      phone.socket.terminate()
      continue
    }
    phone.isThere = false
    phone.heard = 0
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
