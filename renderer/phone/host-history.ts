/*
 * Keeps the computers this phone has used as JSON in the page's storage. Saving and removing both
 * read the whole list, change it and write it back. Failures are logged and not thrown, so a
 * caller never learns of them.
 */
import { pageStorage } from '../system/page-storage'

/** A computer that this phone has been connected to. */
export interface SyncHostRecord {
  /** address and port */
  readonly host: string
  /** ms since 1970 */
  readonly lastUsed: number
}

const STORAGE_KEY = 'selvane_sync_hosts'
const MAX_HISTORY = 5

/** The latest first. */
export function getHostHistory(): readonly SyncHostRecord[] {
  try {
    const stored: unknown = JSON.parse(pageStorage()?.getItem(STORAGE_KEY) ?? '[]')
    if (!Array.isArray(stored)) return []
    // Entries of the wrong shape are dropped singly; the rest of the list survives.
    return stored.filter(isHostRecord).toSorted((one, other) => other.lastUsed - one.lastUsed)
  } catch (error) {
    console.error('[SyncClient] 读取主机历史失败:', error)
    return []
  }
}

function isHostRecord(record: unknown): record is SyncHostRecord {
  // JSON may hold null, which can't be destructured.
  const { host, lastUsed } = (record ?? {}) as Partial<SyncHostRecord>
  return typeof host === 'string' && typeof lastUsed === 'number'
}

export function saveHostToHistory(host: string): void {
  try {
    // Taking the host out first keeps it unique: saving B to [A, B] gives [B, A]. A sixth host
    // pushes out the oldest.
    const others = getHostHistory().filter((record) => record.host !== host)
    store([{ host, lastUsed: Date.now() }, ...others].slice(0, MAX_HISTORY))
  } catch (error) {
    console.error('[SyncClient] 保存主机历史失败:', error)
  }
}

export function removeHostFromHistory(host: string): void {
  try {
    store(getHostHistory().filter((record) => record.host !== host))
  } catch (error) {
    console.error('[SyncClient] 删除主机历史失败:', error)
  }
}

function store(hosts: readonly SyncHostRecord[]): void {
  pageStorage()?.setItem(STORAGE_KEY, JSON.stringify(hosts))
}
