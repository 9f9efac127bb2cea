import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { KnownFailure, say } from '../../bridge/say'

const run = promisify(execFile)

/** Unpacking a slow disk full of small files. */
const LONGEST_UNPACKING_MS = 10 * 60_000

/**
 * Lays a checked archive beside the version that runs, which stays as it is. The launcher takes the new one at the next
 * start, and goes back when it doesn't come up.
 */
export async function installVersion(root: string, version: string, archive: string): Promise<void> {
  const versions = join(root, 'versions')
  await mkdir(versions, { recursive: true })
  const unfinished = await mkdtemp(join(versions, '.unpacking-'))
  try {
    await run('tar', ['-xzf', archive, '-C', unfinished], { timeout: LONGEST_UNPACKING_MS })
    const unpacked = join(unfinished, 'selvane/versions', version)
    if (!existsSync(join(unpacked, 'dist/main/app.js'))) throw new KnownFailure(say('update-incomplete'))
    await rm(join(versions, version), { recursive: true, force: true })
    await rename(unpacked, join(versions, version))
    await writeFile(join(root, 'next.new'), `${version}\n`)
    await rename(join(root, 'next.new'), join(root, 'next'))
  } finally {
    await rm(unfinished, { recursive: true, force: true })
  }
}

/** Tells the launcher that this version has come up, and clears away what nobody goes back to. */
export async function confirmVersion(root: string): Promise<void> {
  await rm(join(root, 'trial'), { force: true })
  const marks = await Promise.all(
    ['current', 'previous', 'next'].map((name) => readFile(join(root, name), 'utf8').catch(() => '')),
  )
  const wanted = new Set(marks.map((mark) => mark.trim()))
  for (const version of await readdir(join(root, 'versions'))) {
    if (!wanted.has(version)) await rm(join(root, 'versions', version), { recursive: true, force: true })
  }
}

/** The version that lies ready for the next start. */
export const readReadyVersion = (root: string) => readMark(root, 'next')

/** A version that was tried here and didn't come up: it isn't offered a second time. */
export const readFailedVersion = (root: string) => readMark(root, 'failed')

const readMark = (root: string, name: string) =>
  readFile(join(root, name), 'utf8').then(
    (version) => version.trim(),
    () => null,
  )
