import { createHash, randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { access, type FileHandle, open, readdir, realpath, rename, rm, stat } from 'node:fs/promises'
import { hostname } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { installationId } from '../cloud/installation'
import { giveUpWaiting } from '../until-app-ends'

/** Short whatever the programme's name: file systems limit names, and Chinese ones are close to the limit soon. */
const UNFINISHED_FILE = /^\.qz-[0-9a-f]{12}\.unfinished$/
/** Another computer may be saving into the same folder. A save that is still going on touches its file all the time. */
const ABANDONED_AFTER_MS = 10 * 60 * 1000

/**
 * What the unfinished files of this installation begin with. It runs once at a time, so no other run has any. The
 * computer's name counts, too: a copied disk has the same installation on it.
 */
const ownSign = () =>
  createHash('sha256').update(`${installationId()} ${hostname()}`).digest('hex').slice(0, 6)
const beingWritten = new Set<string>()

/** What is being written now, by the file it is for. */
const running = new Map<string, Promise<unknown>>()

/**
 * Lets `write` fill a new file beside `path` and puts it in that place when it is whole; until then, and after any
 * failure, the old file stands. Of several at a time the one asked for last stays.
 */
export function replaceSafely<T>(path: string, write: (file: FileHandle) => Promise<T>): Promise<T> {
  return inTurn(path, () => writeBeside(path, write))
}

/** Runs the jobs for one file one after another, in the order they were asked for. */
export async function inTurn<T>(path: string, job: () => Promise<T>): Promise<T> {
  const key = resolve(path)
  const before = running.get(key)
  const run = before ? before.then(job, job) : job()
  running.set(key, run)
  try {
    return await run
  } finally {
    if (running.get(key) === run) running.delete(key)
  }
}

/** Whoever reads a file gets what is just being written to it. */
export async function whenWritten(path: string): Promise<void> {
  await running.get(resolve(path))?.catch(() => {})
}

/** Wait for this before the program ends, or the last save is lost. */
export async function finishWriting(): Promise<void> {
  giveUpWaiting()
  while (running.size > 0) await Promise.allSettled(running.values())
}

/**
 * `replaceSafely` for a caller that has taken its turn already. `beforeReplacing` sees the old file for the last time: a
 * long write leaves others time to change it.
 */
export async function writeBeside<T>(
  path: string,
  write: (file: FileHandle) => Promise<T>,
  beforeReplacing?: () => Promise<void>,
): Promise<T> {
  // A link stays a link, and what it points to is replaced.
  const target = await realpath(path).catch(() => path)
  const old = await stat(target).catch(() => undefined)
  // Replacing would get round the write protection of the file itself.
  if (old) await access(target, constants.W_OK)

  const folder = dirname(target)
  await removeAbandoned(folder)
  const name = `.qz-${ownSign()}${randomUUID().slice(-6)}.unfinished`
  const unfinished = join(folder, name)
  beingWritten.add(name)
  try {
    const file = await open(unfinished, 'wx')
    let result: T
    try {
      result = await write(file)
      if (old) {
        await file.chmod(old.mode).catch(() => {}) // some drives know no rights
        // The old file may only go when the new one would survive a power cut.
        await file.sync()
      }
    } finally {
      await file.close()
    }
    await beforeReplacing?.()
    await renamePatiently(unfinished, target)
    if (!old) void flush(target)
    return result
  } catch (error) {
    await rm(unfinished, { force: true }).catch(() => {})
    throw error
  } finally {
    beingWritten.delete(name)
  }
}

/** On Windows a virus scanner or a cloud drive may hold either file for a moment. */
async function renamePatiently(from: string, to: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await rename(from, to)
    } catch (error) {
      const isHeld = ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '')
      if (process.platform !== 'win32' || !isHeld || attempt === 8) throw error
      await wait(attempt * 50)
    }
  }
}

/** A new file replaces nothing, so nobody has to wait while it goes from memory to the disk. */
async function flush(path: string): Promise<void> {
  try {
    const file = await open(path, 'r+')
    await file.sync().finally(() => file.close())
  } catch {
    // The system writes it a little later.
  }
}

/** Makes room by taking away what saves have left that were cut off: by a crash, or with the stick they went to. */
async function removeAbandoned(folder: string): Promise<void> {
  try {
    for (const name of await readdir(folder)) {
      if (!UNFINISHED_FILE.test(name) || beingWritten.has(name)) continue
      const { mtimeMs } = await stat(join(folder, name))
      const isOwn = name.startsWith(`.qz-${ownSign()}`)
      if (isOwn || Date.now() - mtimeMs > ABANDONED_AFTER_MS) await rm(join(folder, name))
    }
  } catch {
    // Then they stay a little longer.
  }
}
