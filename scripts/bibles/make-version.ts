import { readFileSync } from 'node:fs'
import { getDownloadedBibleDbPath } from '../../main/library/bible-files'
import { writeBibleVersion } from '../../main/library/bible-writer'
import { readPlainText } from './plain-text'
import { readSwordText } from './sword-text'

/** Where the program looks for the versions that its user has added. */
export { getDownloadedBibleDbPath as getOwnVersionPath }

export function makeFromPlainText(textPath: string, dbPath: string): void {
  writeBibleVersion(dbPath, readPlainText(readFileSync(textPath, 'utf8')))
}

export function makeFromSwordText(text: string, name: string, dbPath: string): void {
  writeBibleVersion(dbPath, readSwordText(text, name))
}
