import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { KnownFailure, say } from '../../bridge/say'
import { explainFullDisk } from '../files/file-errors'

const run = promisify(execFile)

/** Unpacking a slow disk full of small files. */
const LONGEST_UNPACKING_MS = 10 * 60_000

/** Answers when everything on the disk of a folder would outlive a power cut. Not every system can tell one disk from all. */
const flush = (folder: string) => run('sync', ['-f', folder]).catch(() => run('sync'))

/**
 * Lays a checked archive beside the version that runs, which stays as it is. The launcher takes the new one at the next
 * start, and goes back when it doesn't come up. What fails takes no room.
 */
export async function installVersion(root: string, version: string, archive: string): Promise<void> {
  const versions = join(root, 'versions')
  await mkdir(versions, { recursive: true })
  const unfinished = await mkdtemp(join(versions, '.unpacking-'))
  try {
    await run('tar', ['-xzf', archive, '-C', unfinished], { timeout: LONGEST_UNPACKING_MS })
    const unpacked = join(unfinished, 'selvane/versions', version)
    if (!existsSync(join(unpacked, 'dist/main/app.js'))) throw new KnownFailure(say('update-incomplete'))
    await flush(unpacked)
    await rm(join(versions, version), { recursive: true, force: true })
    await rename(unpacked, join(versions, version))
    await markReady(root, version).catch(async (error) => {
      await rm(join(versions, version), { recursive: true, force: true })
      throw error
    })
  } catch (error) {
    // Before the disk gets its room back.
    throw await explainFullDisk(error, [root])
  } finally {
    await rm(unfinished, { recursive: true, force: true })
  }
}

/** Asks the launcher to take this version at the next start. Fails when it couldn't mark anything either. */
export async function markReady(root: string, version: string): Promise<void> {
  const marks = ['awaited', 'next'].map((name) => ({
    coming: join(root, `${name}.new`),
    mark: join(root, name),
  }))
  try {
    for (const { coming } of marks) await writeFile(coming, `${version}\n`)
    await flush(root)
    for (const { coming, mark } of marks) await rename(coming, mark)
  } catch (error) {
    for (const { coming } of marks) await rm(coming, { force: true })
    throw error
  }
}

/** Why people have the version before again, if they have: the next one was to come up in its place. */
export async function findTakenBack(
  root: string,
  running: string,
): Promise<{ readonly version: string; readonly hasFailed: boolean } | undefined> {
  const version = await readMark(root, 'awaited')
  if (!version || version === (await readMark(root, 'next'))) return undefined
  await rm(join(root, 'awaited'), { force: true })
  if (version === running) return undefined
  return { version, hasFailed: version === (await readFailedVersion(root)) }
}

/** For launchers that leave it to the system when their marks reach the disk: without them nothing would start again. */
export async function keepWayBack(root: string, running: string): Promise<void> {
  if (await isOnTrial(root, running)) await flush(root)
}

/** Whether the launcher goes back to the version before when this one ends with a failure. */
export const isOnTrial = async (root: string, running: string): Promise<boolean> =>
  (await readMark(root, 'trial')) === running

/** Tells the launcher that the running version has come up, and clears away what nobody goes back to. */
export async function confirmVersion(root: string, running: string): Promise<void> {
  // Another one's mark still leads the launcher back from it.
  if (await isOnTrial(root, running)) await rm(join(root, 'trial'), { force: true })
  const marks = await Promise.all(['current', 'previous', 'next'].map((name) => readMark(root, name)))
  const wanted = new Set([running, ...marks])
  for (const version of await readdir(join(root, 'versions'))) {
    if (!wanted.has(version)) await rm(join(root, 'versions', version), { recursive: true, force: true })
  }
}

/** The version that lies ready for the next start. */
export const readReadyVersion = (root: string) => readMark(root, 'next')

/** A version that was tried here and didn't come up: it isn't offered a second time. */
export const readFailedVersion = (root: string) => readMark(root, 'failed')

/** One that a power cut has left empty says nothing. */
const readMark = (root: string, name: string) =>
  readFile(join(root, name), 'utf8').then(
    (version) => version.trim() || null,
    () => null,
  )
