/*
 * Unpacks a programme file into a folder of its own and answers its manifest and a list of its
 * media, in a form that can be compared with another reading. Whatever the service changes as it
 * runs is left out.
 */
import { mkdtemp, readdir, readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { ProgramDocument } from '../../bridge/records'
import { extractZip } from '../../main/programs/zip/extract-zip'

/** Where a service stands, which every step of it changes. */
const PLACES = [
  'currentSection',
  'currentPage',
  'currentProjectionIndex',
  '_revealedCount',
  '_revealedCountByProjection',
  'framesByProfile',
  'playbackState',
]

export interface SavedProgram {
  readonly manifest: ProgramDocument
  /** by name and size */
  readonly media: readonly string[]
}

/** What a programme file holds. Fails when anything in it isn't whole. */
export async function readSavedProgram(file: string, folder: string): Promise<SavedProgram> {
  const unpacked = await mkdtemp(join(folder, 'unpacked-'))
  try {
    const damaged = await extractZip(file, unpacked)
    // Thrown inside the try, so it reaches the caller with the same opening words as a missing or
    // unreadable manifest.
    if (damaged.length > 0) throw new Error(`damaged: ${damaged}`)
    // A reviver that answers undefined removes the key, at whatever depth it stands.
    const manifest = JSON.parse(await readFile(join(unpacked, 'manifest.json'), 'utf8'), (key, value) =>
      PLACES.includes(key) ? undefined : value,
    )
    // Sorted, so that the order in which the folder is read makes no difference.
    const names = (await readdir(unpacked, { recursive: true })).sort()
    const media = await Promise.all(
      names
        .filter((name) => name !== 'manifest.json')
        .map(async (name) => `${name} ${(await stat(join(unpacked, name))).size}`),
    )
    return { manifest, media }
  } catch (error) {
    throw new Error(`the saved file isn't whole: ${(error as Error).message}`)
  } finally {
    await rm(unpacked, { recursive: true, force: true })
  }
}

/**
 * Answers a changed copy and leaves the given one alone. It needs a programme with at least one
 * item.
 */
export function withFirstTitle({ manifest, media }: SavedProgram, title: string): SavedProgram {
  const [first, ...others] = manifest.program
  return { manifest: { ...manifest, program: [{ ...first, title }, ...others] }, media }
}
