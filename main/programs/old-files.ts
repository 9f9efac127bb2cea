import { createHash } from 'node:crypto'
import { constants } from 'node:fs'
import { copyFile, link, open, realpath, rm } from 'node:fs/promises'
import { basename, dirname, extname, join, resolve } from 'node:path'
import type { PackageMeta, ProgramMark, WorkingCopy } from '../../bridge/records'
import { type Said, say } from '../../bridge/say'
import { readStoredJson, writeStoredJson } from '../files/stored-json'
import { getUserDataPath } from '../own-folders'
import { QZ_PACKAGE } from './package-format'
import { readPackedText } from './zip/extract-zip'

/** The latest stay. */
const MAX_REMEMBERED = 1000
/** Letters of a name. File systems count bytes, and Chinese letters have three. */
const MOST_LETTERS = 60

/** It outlives a crash, after which the programme goes on with its file. */
const listPath = () => join(getUserDataPath(), 'opened-in-part.json')

/** Read once for each data folder. */
let remembered: { readonly list: string; readonly files: readonly string[] } | undefined

function readList(): readonly string[] {
  const list = listPath()
  if (remembered?.list !== list) {
    const stored = readStoredJson(list)
    const files = Array.isArray(stored) ? stored.filter((path) => typeof path === 'string') : []
    remembered = { list, files }
  }
  return remembered.files
}

function writeList(files: readonly string[]): void {
  const list = listPath()
  remembered = { list, files }
  try {
    writeStoredJson(list, files)
  } catch (error) {
    // A full disk must not keep anybody from opening a file. It is known until the program ends.
    console.warn('A file that was not loaded whole could not be noted:', error)
  }
}

const locate = (path: string) => realpath(path).catch(() => resolve(path))

/** Every opening of a programme file says here whether the programme has all that the file holds. */
export async function noteOpened(path: string, isWhole: boolean): Promise<void> {
  const file = await locate(path)
  const files = readList()
  if (isWhole && !files.includes(file)) return
  const others = files.filter((other) => other !== file)
  writeList(isWhole ? others : [...others, file].slice(-MAX_REMEMBERED))
}

/** How each file was when this app read or wrote it last. That outlives the app, as unsaved work does. */
const versionsPath = () => join(getUserDataPath(), 'file-versions.json')
let known: { readonly list: string; readonly versions: Map<string, string> } | undefined

function readVersions(): Map<string, string> {
  const list = versionsPath()
  if (known?.list !== list) {
    const stored = readStoredJson(list)
    const isPair = (entry: unknown): entry is [string, string] =>
      Array.isArray(entry) && entry.length === 2 && entry.every((part) => typeof part === 'string')
    known = { list, versions: new Map(Array.isArray(stored) ? stored.filter(isPair) : []) }
  }
  return known.versions
}

/** A package ends with its table of contents, which has a sum of each part, and one part says when it was written. */
const TAIL_BYTES = 64 * 1024

async function readVersion(path: string): Promise<string | undefined> {
  const file = await open(path).catch(() => undefined)
  try {
    if (!file) return undefined
    const { size } = await file.stat()
    const tail = Buffer.alloc(Math.min(size, TAIL_BYTES))
    await file.read(tail, 0, tail.length, size - tail.length)
    return `${size} ${createHash('sha256').update(tail).digest('hex')}`
  } catch {
    return undefined
  } finally {
    await file?.close()
  }
}

/** Names what one programme has grown from, among all that have this file. */
const originKey = (mark: ProgramMark, path: string) => `${mark} ${path}`

/** After each opening and each save, the latter by the programme of this mark. */
export async function noteVersion(path: string, mark?: ProgramMark): Promise<void> {
  const file = await locate(path)
  remember(await readVersion(file), mark ? [file, originKey(mark, path)] : [file])
}

/**
 * For the programme at hand. It may be left or set aside, and come back when its file has been opened anew and holds what
 * somebody has saved since.
 */
export async function noteOrigin({ mark, filePath }: WorkingCopy): Promise<void> {
  if (!filePath || readVersions().has(originKey(mark, filePath))) return
  const file = await locate(filePath)
  remember(readVersions().get(file), [originKey(mark, filePath)])
}

function remember(version: string | undefined, keys: readonly string[]): void {
  const versions = readVersions()
  const news = keys.filter((key) => versions.get(key) !== version)
  if (news.length === 0) return
  for (const key of news) {
    versions.delete(key)
    if (version) versions.set(key, version)
  }
  try {
    writeStoredJson(versionsPath(), [...versions].slice(-MAX_REMEMBERED))
  } catch (error) {
    console.warn('The version of a file could not be noted:', error)
  }
}

/** In a folder that two computers share, somebody else may have saved into it since. */
async function hasChangedSince(file: string, origin: string): Promise<boolean> {
  const before = readVersions().get(origin) ?? readVersions().get(file)
  const now = before && (await readVersion(file))
  return Boolean(now) && now !== before
}

/**
 * Before a save takes the place of a file that holds what nothing else does: the words of somebody else, or a part that
 * was skipped when it was opened. The old file then stays beside the new one. Of two people who save in turn, each keeps
 * the other's newest words in one copy. Answers what to tell of a new one.
 */
export async function keepOldFile(path: string, mark?: ProgramMark): Promise<Required<Said> | undefined> {
  const file = await locate(path)
  const isTheirs = await hasChangedSince(file, mark ? originKey(mark, path) : file)
  if (!isTheirs && !readList().includes(file)) return undefined
  const copy = await copyBeside(file)
  await noteOpened(file, true)
  // A save that fails now and is tried again leaves no second one.
  await noteVersion(path, mark)
  return copy?.isNew ? say(isTheirs ? 'their-file-kept' : 'old-file-kept', { name: copy.name }) : undefined
}

/** It names the titles of a service, and who has saved it. */
const MOST_META_BYTES = 1024 * 1024

async function readOrigin(path: string): Promise<Partial<PackageMeta>> {
  try {
    return JSON.parse(await readPackedText(path, QZ_PACKAGE.META_FILE, MOST_META_BYTES)) ?? {}
  } catch {
    return {}
  }
}

/** Whether somebody has gone on from what one file holds, and saved that into the other. */
async function isOutgrown(older: string, newer: string): Promise<boolean> {
  const [before, now] = await Promise.all([readOrigin(older), readOrigin(newer)])
  return before.mark !== undefined && before.mark === now.mark && before.createdAt! < now.createdAt!
}

async function copyBeside(
  file: string,
): Promise<{ readonly name: string; readonly isNew: boolean } | undefined> {
  const ending = extname(file)
  const name = [...basename(file, ending)].slice(0, MOST_LETTERS).join('')
  for (let number = 1; ; number++) {
    const kept = `${name} (${number === 1 ? '原文件' : `原文件 ${number}`})${ending}`
    const place = join(dirname(file), kept)
    const isNew = !(await isOutgrown(place, file))
    // One that is held open somewhere stays, and the next number is free.
    if (!isNew) await rm(place).catch(() => {})
    try {
      // Takes no room where the drive can give a file two names.
      await link(file, place).catch((error: NodeJS.ErrnoException) => {
        if (error.code === 'EEXIST' || error.code === 'ENOENT') throw error
        return copyFile(file, place, constants.COPYFILE_EXCL)
      })
      return { name: kept, isNew }
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException
      if (code === 'ENOENT') return undefined // there is nothing to lose any more
      if (code !== 'EEXIST') throw error
    }
  }
}
