import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { getResourcePath } from '../own-folders'
import { getCloudResourceDir } from '../resources/resource-paths'

const EXTENSION = '.db'

/** What a version is called. Stands in a small file beside the version's database. */
export interface BibleVersionInfo {
  readonly chineseName?: string
  readonly englishName?: string
  readonly language?: string
  /** "full" or "partial" */
  readonly scope?: string
  /** books with text */
  readonly bookCount?: number
}

const getBundledFolder = () => join(getResourcePath(), 'bible')

const getDownloadedFolder = () => getCloudResourceDir('bible')

export const getBundledBibleDbPath = (version: string) => join(getBundledFolder(), version + EXTENSION)

export const getDownloadedBibleDbPath = (version: string) => join(getDownloadedFolder(), version + EXTENSION)

export const getInfoPath = (dbPath: string) => `${dbPath.slice(0, -EXTENSION.length)}.json`

/** A code becomes part of a path. One that would lead out of the folder is no version. */
export const isVersionCode = (code: string) => /^[^/\\:]+$/.test(code) && code !== '..'

/** The shipped file wins over a downloaded one. */
export function resolveBibleDbFile(version: string): string | null {
  if (!isVersionCode(version)) return null
  const candidates = [getBundledBibleDbPath(version), getDownloadedBibleDbPath(version)]
  return candidates.find((path) => existsSync(path)) ?? null
}

export const listBundledVersions = () => listVersions(getBundledFolder())

/** Each version once: the shipped ones first. */
export const listLocalVersions = () => [
  ...new Set([...listBundledVersions(), ...listVersions(getDownloadedFolder())]),
]

export function readVersionInfo(version: string): BibleVersionInfo {
  const dbPath = resolveBibleDbFile(version)
  if (!dbPath) return {}
  try {
    return JSON.parse(readFileSync(getInfoPath(dbPath), 'utf8'))
  } catch {
    // A version without a name of its own goes by its code.
    return {}
  }
}

function listVersions(folder: string): string[] {
  if (!existsSync(folder)) return []
  return readdirSync(folder)
    .filter((name) => name.endsWith(EXTENSION))
    .map((name) => name.replace(EXTENSION, ''))
}
