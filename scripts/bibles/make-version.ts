import { readdirSync, readFileSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import { decodeText } from '../../bridge/decode-text'
import { getDownloadedBibleDbPath } from '../../main/library/bible-files'
import { writeBibleVersion } from '../../main/library/bible-writer'
import { findFaults, findGaps } from './check-text'
import { readPlainText, type TextFile } from './plain-text'
import { readSwordText } from './sword-text'
import { toTraditionalVersion } from './traditional'

/** Where the program looks for the versions that its user has added. */
export { getDownloadedBibleDbPath as getOwnVersionPath }

/** From one text file, or from a folder with one for each book. */
export function makeFromPlainText(path: string, dbPath: string): void {
  writeBibleVersion(dbPath, readPlainText(...readTextFiles(path)))
}

export interface Script {
  readonly dbPath: string
  readonly name: string
  readonly englishName: string
}

/**
 * Makes the Chinese version that ships, in both scripts. A fault in its form ends the set-up; what the text still
 * lacks is answered.
 */
export function makeChineseVersions(folder: string, simplifiedDbPath: string, traditional: Script): string {
  const version = readPlainText(...readTextFiles(folder))
  const faults = findFaults(version)
  if (faults.length > 0) throw new Error(`the text in ${basename(folder)} has faults:\n${faults.join('\n')}`)
  writeBibleVersion(simplifiedDbPath, version)
  writeBibleVersion(
    traditional.dbPath,
    toTraditionalVersion(version, traditional.name, traditional.englishName),
  )
  return findGaps(version)
}

export function makeFromSwordText(text: string, name: string, dbPath: string): void {
  writeBibleVersion(dbPath, readSwordText(text, name))
}

function readTextFiles(path: string): TextFile[] {
  const paths = statSync(path).isDirectory()
    ? readdirSync(path)
        .filter((name) => name.endsWith('.txt'))
        .sort()
        .map((name) => join(path, name))
    : [path]
  return paths.map((file) => ({ name: basename(file), text: decodeText(readFileSync(file)) ?? '' }))
}
