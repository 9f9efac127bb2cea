import { isAccepted } from '../../../bridge/platform/ask'
import { usage } from '../../../bridge/platform/usage'
import { askWithToken } from '../../cloud/ask-platform'
import { pageStorage } from '../../system/page-storage'

const DEVICE_ID_KEY = 'qz-analytics-device-id'
const QUEUE_KEY = 'qz-analytics-queue'
const FLUSH_INTERVAL = 30_000
const MAX_QUEUE_SIZE = 200
const MAX_BATCH_SIZE = 50

/** A step that somebody took. The properties are choices and numbers, never what was typed. */
interface UsageEvent {
  readonly name: string
  readonly properties: Readonly<Record<string, string | number | boolean>>
  /** ms since 1970 */
  readonly time: number
}

let queue: readonly UsageEvent[] = []
let analyticsEnabled = true

/** Notes one event for the next batch. While the user doesn't want them, none is kept. */
export function trackEvent(name: string, properties: UsageEvent['properties'] = {}): void {
  if (analyticsEnabled) setQueue([...queue, { name, properties, time: Date.now() }])
}

/** Takes up what the last run didn't get rid of, and sends from then on until the returned function is called. */
export function initAnalytics(enabled: boolean): () => void {
  loadPersistedQueue()
  setAnalyticsEnabled(enabled)
  const flushTimer = setInterval(flushEvents, FLUSH_INTERVAL)
  return () => clearInterval(flushTimer)
}

export function setAnalyticsEnabled(enabled: boolean): void {
  analyticsEnabled = enabled
  if (!enabled) setQueue([])
}

/** Sends the oldest events; they come back when nobody takes them. */
export async function flushEvents(): Promise<void> {
  if (queue.length === 0 || !analyticsEnabled) return
  const batch = queue.slice(0, MAX_BATCH_SIZE)
  setQueue(queue.slice(MAX_BATCH_SIZE))
  const isTaken = await post(batch).catch(() => false)
  if (!isTaken && analyticsEnabled) setQueue([...batch, ...queue])
}

async function post(events: readonly UsageEvent[]): Promise<boolean> {
  const appVersion = await globalThis.updater?.getAppVersion().catch(() => undefined)
  const envelope = {
    deviceId: getDeviceId(),
    appVersion: appVersion || 'unknown',
    platform: church.platform || navigator.platform,
    language: document.documentElement.lang || navigator.language,
    events: [...events],
  }
  // Nobody's name stands on it.
  return isAccepted(askWithToken('', usage.report, {}, envelope))
}

/** A random number that stands for this computer. */
export function getDeviceId(): string {
  const known = pageStorage()?.getItem(DEVICE_ID_KEY)
  if (known) return known
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  const id = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  store(DEVICE_ID_KEY, id)
  return id
}

export function loadPersistedQueue(): void {
  const text = pageStorage()?.getItem(QUEUE_KEY)
  if (!text) return
  try {
    const stored = JSON.parse(text)
    pageStorage()?.removeItem(QUEUE_KEY)
    if (Array.isArray(stored)) setQueue(stored)
  } catch {
    // Nobody misses a few counts.
  }
}

/** Kept on the disk as well, so that a program which is closed at once loses nothing. */
function setQueue(events: readonly UsageEvent[]): void {
  queue = events.slice(-MAX_QUEUE_SIZE)
  if (queue.length > 0) store(QUEUE_KEY, JSON.stringify(queue))
  else pageStorage()?.removeItem(QUEUE_KEY)
}

function store(key: string, value: string): void {
  try {
    pageStorage()?.setItem(key, value)
  } catch {
    // A full disk is no reason to disturb anybody over a count.
  }
}
