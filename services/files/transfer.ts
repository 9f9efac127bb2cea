import type { Response } from 'express'
import { createLanes } from '../../bridge/lanes'
import { say } from '../../bridge/say'
import { type SpaceAccess, signedInPerson } from '../access'
import { Refusal } from '../http'
import type { Platform } from '../platform'
import { requireUnlocked } from './locks'
import {
  addVersion,
  createFile,
  type FileRow,
  findFile,
  findHead,
  reserveVersion,
  reuseMedium,
  type VersionHead,
} from './records'
import { dropAbandoned, requireRightToRemove } from './remove'
import { requireRoom } from './room'
import { readText, writeText } from './texts'
import { writeAhead } from './write-ahead'

interface Transfer {
  readonly from: SpaceAccess
  readonly to: SpaceAccess
  readonly isMove: boolean
}

/**
 * Copies the newest version of a file into another space. A move leaves nothing behind, its history neither; the file
 * keeps its id, and so does its version, so that whoever has it open goes on with it there.
 */
export async function transferFile(
  platform: Platform,
  response: Response,
  fileId: string,
  transfer: Transfer,
): Promise<void> {
  const { from, to, isMove } = transfer
  const { userId } = signedInPerson(response)
  const find = () => {
    const file = findFile(platform, from.id, fileId)
    const version = file && findHead(platform, file)
    if (!file || !version) throw new Refusal(404, say('file-deleted'))
    if (isMove) {
      requireRightToRemove(response, from, file)
      requireUnlocked(platform, response, file)
    }
    return { file, version }
  }
  const { version } = find()
  requireRoom(platform, to, version.size)

  const isDone = await copyVersion(
    platform,
    userId,
    version,
    to,
    () => {
      const { file, version: newest } = find()
      // Somebody has saved while this one was copied, and their words would be lost.
      if (isMove && newest.id !== version.id) return undefined
      requireRoom(platform, to, version.size)
      const { name, type } = file
      if (isMove) platform.database.prepare('DELETE FROM files WHERE id = ?').run(file.id)
      const id = createFile(platform, userId, {
        id: isMove ? file.id : undefined,
        spaceId: to.id,
        name,
        type,
      })
      // Whoever has moved it has written nothing in it.
      return isMove
        ? addCopy(platform, version.createdBy, version, id, version)
        : addCopy(platform, userId, version, id)
    },
    from,
  )
  if (!isDone) return transferFile(platform, response, fileId, transfer)
  if (isMove) await dropAbandoned(platform)
}

/** Makes an earlier version of a file its newest one. */
export async function takeBack(
  platform: Platform,
  response: Response,
  space: SpaceAccess,
  file: FileRow,
  wanted: number,
): Promise<void> {
  const { userId } = signedInPerson(response)
  const earlier = findHead(platform, file, wanted)
  if (!earlier) throw new Refusal(404, say('version-missing'))
  const check = () => {
    requireUnlocked(platform, response, file)
    requireRoom(platform, space, earlier.size)
  }
  check()
  await copyVersion(platform, userId, earlier, space, () => {
    check()
    return addCopy(platform, userId, earlier, file.id)
  })
}

/** The copy is a version of its own unless it goes on as the one that it was. Its texts are still to come. */
function addCopy(
  platform: Platform,
  userId: string,
  version: VersionHead,
  fileId: string,
  same?: Pick<VersionHead, 'id' | 'version'>,
): string {
  const { bucket, path } = version
  return addVersion(platform, userId, {
    ...version,
    fileId,
    id: same?.id,
    version: same?.version ?? reserveVersion(platform, fileId),
    object: bucket && path ? { bucket, path } : undefined,
  })
}

/** Those of one person one after another. */
const inLine = createLanes()

/**
 * Copies the texts of a version, which may be long, into a file that nobody sees, with turns for everybody else. Then
 * `add` makes the version that gets them, all in one step; without one, nothing has happened and the answer is false.
 * Media of the space `from` come along.
 */
const copyVersion = (...copy: Parameters<typeof copyTexts>): Promise<boolean> =>
  inLine(copy[1], () => copyTexts(...copy))

async function copyTexts(
  platform: Platform,
  userId: string,
  version: VersionHead,
  to: SpaceAccess,
  add: () => string | undefined,
  from?: SpaceAccess,
): Promise<boolean> {
  const { database } = platform
  if (version.path) return database.transaction(add)() !== undefined

  const isThere = database.prepare('SELECT 1 FROM file_versions WHERE id = ?')
  const noteMedium = database.prepare('INSERT OR IGNORE INTO version_media VALUES (?, ?)')
  const placed = new Map<string, string>()
  const write = async (coming: string) => {
    const place = database.transaction((fileId: string) => {
      const known = placed.get(fileId)
      if (known) return known
      const file = from && findFile(platform, from.id, fileId)
      const medium = file && findHead(platform, file)
      if (!medium?.path) return undefined
      const id = placeMedium(platform, userId, file as FileRow, medium, to)
      placed.set(fileId, id)
      // From now on it counts.
      noteMedium.run(coming, id)
      return id
    })
    const content = readText(database, version.id, 'content')
    await writeText(database, coming, 'content', from ? rehomeMedia(content, from, to, place) : content)
    await writeText(database, coming, 'meta', readText(database, version.id, 'meta'))
  }
  try {
    return await writeAhead(platform, userId, to.id, write, (coming) => {
      if (!isThere.get(version.id)) throw new Refusal(404, say('file-deleted'))
      const media = database.prepare('SELECT media_id FROM version_media WHERE version_id = ?').pluck()
      for (const id of media.all(version.id) as string[]) noteMedium.run(coming, placed.get(id) ?? id)
      return add()
    })
  } catch (error) {
    throw isThere.get(version.id) ? error : new Refusal(404, say('file-deleted'))
  }
}

/** Letters. None that a program writes comes near. */
const LONGEST_REFERENCE = 10_000
/** As `JSON.stringify` writes them. Within texts quotes have a backslash before them. */
const REFERENCE = /("(?:c|fileC)loudRef":)(\{(?:[^{}"]|"(?:[^"\\]|\\.)*")*\})/g

interface MediaRef {
  readonly fileId?: unknown
  readonly spaceId?: unknown
}

/**
 * The members of the other space can't read the media where they lie. Each gets a place there too, without a second
 * copy of its bytes. References to other spaces stay as they are: a programme's text alone opens no door to them.
 */
function* rehomeMedia(
  content: Iterable<string>,
  from: SpaceAccess,
  to: SpaceAccess,
  place: (fileId: string) => string | undefined,
): Generator<string> {
  for (const part of keepReferencesWhole(content)) {
    let at = 0
    for (const { 0: whole, 1: name, 2: reference, index } of part.matchAll(REFERENCE)) {
      const read: MediaRef = JSON.parse(reference)
      const fileId =
        read.spaceId === from.id && typeof read.fileId === 'string' ? place(read.fileId) : undefined
      yield part.slice(at, index)
      yield fileId ? name + JSON.stringify({ ...read, fileId, spaceId: to.id }) : whole
      at = index + whole.length
    }
    yield part.slice(at)
  }
}

/** Parts a text anew, and never within a reference. */
function* keepReferencesWhole(pieces: Iterable<string>): Generator<string> {
  let rest = ''
  for (const piece of pieces) {
    rest += piece
    const end = rest.length - LONGEST_REFERENCE
    const last = rest.lastIndexOf('loudRef":{', end + '"fileC'.length)
    // This one may reach beyond the end.
    const cut = last > end - LONGEST_REFERENCE ? rest.lastIndexOf('"', last) : end
    if (cut <= 0) continue
    yield rest.slice(0, cut)
    rest = rest.slice(cut)
  }
  yield rest
}

function placeMedium(
  platform: Platform,
  userId: string,
  file: FileRow,
  version: VersionHead,
  to: SpaceAccess,
): string {
  const { bucket, path } = version
  const there = bucket && path && reuseMedium(platform, to.id, { bucket, path })
  if (there) return there
  requireRoom(platform, to, version.size)
  const { name, type } = file
  const copyId = createFile(platform, userId, { spaceId: to.id, name, type, isListed: false })
  addCopy(platform, userId, version, copyId)
  return copyId
}
