/*
 * Keeps files that are referenced from spaces in a local folder, named by checksum and extension,
 * so that the same content is fetched once. A download asks the platform for an address, checks
 * the bytes while they are written and then starts a trim that it doesn't wait for. The time
 * stamps of the files record their last use, and trimming goes by them. Paths given to callers are
 * remembered until the program ends, and their files are spared however old they are.
 */
import { createHash } from 'node:crypto'
import { mkdir, readdir, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { ask, type PlatformFailure } from '../../bridge/platform/ask'
import { files } from '../../bridge/platform/files'
import type { CloudResourceRef } from '../../bridge/records'
import { KnownFailure, say } from '../../bridge/say'
import { inNameOf } from '../cloud/platform-request'
import { replaceSafely } from '../files/replace-safely'
import { logDetail } from '../log-detail'
import { readWebFile } from './read-web-file'
import { getCloudCachePath } from './resource-paths'

const DEFAULT_CACHE_MAX_BYTES = 5 * 1024 ** 3
const DEFAULT_CACHE_MAX_AGE_DAYS = 365
/**
 * Trimming goes on to 80 percent of the limit, 4 of 5 GiB, so that the next download doesn't need
 * another round at once.
 */
const CACHE_TRIM_RATIO = 0.8
const DAY_MS = 24 * 60 * 60 * 1000

/** Files that something in this run may be showing; trimming leaves them alone. */
const handedOut = new Set<string>()

/** The cached copy of a referenced file, or null. */
export async function resolveCloudResourceFromCache(ref: CloudResourceRef): Promise<string | null> {
  const path = cachePathOf(ref)
  const cached = path !== undefined && (await touch(path))
  logDetail(`[cloud-cache] 快速检查${cached ? '命中' : '未命中'}: checksum=${ref.checksum}`)
  return cached ? path : null
}

/** The local path of a referenced file, fetched from its space unless it is cached. */
export async function downloadCloudResource(
  ref: CloudResourceRef,
  token: string,
  platformUrl: string,
): Promise<string> {
  const { checksum, fileId = '', spaceId = '' } = ref
  const path = cachePathOf(ref)
  if (path === undefined) throw new KnownFailure(say('cloud-reference-invalid'))
  if (await touch(path)) {
    logDetail(`[cloud-cache] 命中: checksum=${checksum} -> ${path}`)
    return path
  }

  logDetail(`[cloud-cache] 未命中，开始下载: checksum=${checksum}, fileId=${fileId}`)
  const started = Date.now()
  const { url } = await ask(inNameOf(token, platformUrl), files.download, { spaceId, fileId }).catch(
    (error: PlatformFailure) => {
      const { status } = error
      // With a status the platform has answered, and the message can name it. An error without one
      // is passed on unchanged.
      throw status ? new KnownFailure(say('no-download-address', { status }), { cause: error }) : error
    },
  )
  if (!url) throw new KnownFailure(say('download-failed'))
  let size = 0
  // A generator does nothing until it is read, so hashing and counting happen during writeFile,
  // and size is complete only after that.
  const bytes = checked(readWebFile(url), checksum, (byteCount) => {
    size += byteCount
  })
  await mkdir(getCloudCachePath(), { recursive: true })
  // A wrong checksum shows only after the last chunk, when the bytes are written already. They
  // therefore go to the path that replaceSafely hands over, and the error makes the write fail.
  await replaceSafely(path, (cached) => writeFile(cached, bytes))
  // Has to come before the trim, which could otherwise choose the new file.
  handedOut.add(path)
  void enforceCloudCacheLimit()
  logDetail(
    `[cloud-cache] 下载完成并写入缓存: checksum=${checksum}, size=${size}, 耗时=${Date.now() - started}ms`,
  )
  return path
}

/** Passes the bytes on and fails at their end when they aren't the ones asked for. */
async function* checked(
  body: AsyncIterable<Uint8Array>,
  expected: string,
  onReceived: (byteCount: number) => void,
): AsyncGenerator<Uint8Array> {
  const hash = createHash('md5')
  for await (const chunk of body) {
    hash.update(chunk)
    onReceived(chunk.length)
    yield chunk
  }
  const actual = hash.digest('hex')
  // References may write the checksum in capitals, while the digest is in lower case.
  if (actual !== expected.toLowerCase()) {
    throw new KnownFailure(say('download-damaged', { expected, actual }))
  }
}

/** References come out of other people's files: only one that names a plain file of the cache gets a path. */
function cachePathOf({ checksum, ext }: CloudResourceRef): string | undefined {
  // Neither part can hold a slash or two dots in a row, so the joined path stays in the cache
  // folder: '.jpg' or no extension passes, '/../../secret' doesn't.
  const isSound = /^[0-9a-f]{32}$/i.test(checksum) && /^(\.[a-z0-9]+)?$/i.test(ext)
  return isSound ? join(getCloudCachePath(), checksum + ext) : undefined
}

/** Notes the use of a cached file in its time stamps; false when it isn't there. */
async function touch(path: string): Promise<boolean> {
  const found = await stat(path).catch(() => undefined)
  if (!found?.isFile()) return false
  handedOut.add(path)
  const now = new Date()
  // A file whose time can't be changed is still usable. It merely looks older to a later run.
  await utimes(path, now, now).catch(() => {})
  return true
}

const totals = { runs: 0, files: 0, bytes: 0, ms: 0 }
let trimming: Promise<void> | undefined

/** Deletes what hasn't been used for a year, then the oldest files while the cache is too large. */
export function enforceCloudCacheLimit(): Promise<void> {
  // Calls during a trim get the promise of the one at work, so two never choose files at the same
  // time. Once it has ended, the next call starts a new one.
  trimming ??= trimCache().finally(() => {
    trimming = undefined
  })
  return trimming
}

async function trimCache(): Promise<void> {
  const started = Date.now()
  const files = await listCache()
  if (files.length === 0) return

  const maxBytes = Math.floor(readLimit('SELVANE_CLOUD_CACHE_MAX_BYTES', DEFAULT_CACHE_MAX_BYTES))
  const maxAge = Math.floor(
    readLimit('SELVANE_CLOUD_CACHE_MAX_AGE_DAYS', DEFAULT_CACHE_MAX_AGE_DAYS) * DAY_MS,
  )
  const expired = files.filter(({ usedAt, inUse }) => !inUse && usedAt <= started - maxAge)
  const remaining = files.filter((file) => !expired.includes(file)).sort((a, b) => a.usedAt - b.usedAt)

  // Files in use count here although they can't go, so the total may stay above the goal.
  let total = remaining.reduce((sum, { size }) => sum + size, 0)
  const surplus: typeof files = []
  if (total > maxBytes) {
    // With a limit of 100 the goal is 80: of files with 50, 40 and 30 bytes, oldest first, the
    // first goes, 70 are left, and the loop ends.
    for (const file of remaining) {
      if (total <= Math.floor(maxBytes * CACHE_TRIM_RATIO)) break
      if (file.inUse) continue
      surplus.push(file)
      total -= file.size
    }
  }

  const deleted = [...expired, ...surplus]
  // One file that can't be deleted mustn't keep the others from going. The next trim finds it
  // again.
  await Promise.all(deleted.map(({ path }) => rm(path).catch(() => {})))
  logTrim(deleted, expired.length, Date.now() - started)
}

async function listCache() {
  const folder = getCloudCachePath()
  const names = await readdir(folder).catch(() => [])
  const files = await Promise.all(
    names.map(async (name) => {
      const path = join(folder, name)
      // A file may vanish after the folder was read. Like a subfolder it gives an empty list,
      // which flat() drops.
      const found = await stat(path).catch(() => undefined)
      return found?.isFile()
        ? [{ path, size: found.size, usedAt: found.mtimeMs, inUse: handedOut.has(path) }]
        : []
    }),
  )
  return files.flat()
}

function logTrim(deleted: readonly { readonly size: number }[], expiredCount: number, ms: number): void {
  const bytes = deleted.reduce((sum, { size }) => sum + size, 0)
  // Raised before the average is worked out, so the division is never by zero.
  totals.runs += 1
  totals.files += deleted.length
  totals.bytes += bytes
  totals.ms += ms
  const megabytes = (value: number) => (value / 1024 ** 2).toFixed(2)
  logDetail(
    `[cloud-cache] 清理: 删除=${deleted.length}, 释放=${megabytes(bytes)}MB, 耗时=${ms}ms, ` +
      `按时间=${expiredCount}, 按容量=${deleted.length - expiredCount} | 累计: 次数=${totals.runs}, ` +
      `删除=${totals.files}, 释放=${megabytes(totals.bytes)}MB, 平均耗时=${Math.round(totals.ms / totals.runs)}ms`,
  )
}

function readLimit(name: string, standard: number): number {
  // Fractions count: 0.5 days are twelve hours. Unset, unreadable, zero and negative values give
  // the standard.
  const value = Number.parseFloat(process.env[name] ?? '')
  return Number.isFinite(value) && value > 0 ? value : standard
}
