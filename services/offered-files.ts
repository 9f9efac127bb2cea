import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { type PlatformDatabase, readSetting, writeSetting } from './database'

/** A file that everybody may fetch, as its catalogue tells of it. */
interface OfferedFile {
  readonly name: string
  readonly size: number
  readonly checksum: string
}

const checksums = new Map<string, string>()

/** The files of a folder with one of these endings, by name. */
export function listOfferedFiles(folder: string, endings: RegExp): OfferedFile[] {
  if (!existsSync(folder)) return []
  return readdirSync(folder)
    .filter((name) => endings.test(name))
    .sort()
    .map((name) => {
      const path = join(folder, name)
      const { size, mtimeMs } = statSync(path)
      const key = `${path} ${size} ${mtimeMs}`
      const checksum = checksums.get(key) ?? createHash('md5').update(readFileSync(path)).digest('hex')
      checksums.set(key, checksum)
      return { name, size, checksum }
    })
}

/**
 * A number that rises whenever a catalogue says something else. Programs ask for what is newer than theirs, so it
 * also has to rise when the services have lost their database.
 */
export function catalogueVersion(database: PlatformDatabase, name: string, catalogue: unknown): number {
  const mark = createHash('sha256').update(JSON.stringify(catalogue)).digest('hex')
  const [knownMark, knownVersion = '0'] = readSetting(database, `${name}Catalogue`)?.split(' ') ?? []
  if (mark === knownMark) return Number(knownVersion)
  const version = Math.max(Number(knownVersion) + 1, Math.floor(Date.now() / 1000))
  writeSetting(database, `${name}Catalogue`, `${mark} ${version}`)
  return version
}
