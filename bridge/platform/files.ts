import { nullish, optional, picklist, pipe, regex, string, transform, union, unknown, uuid } from 'valibot'
import type { CloudFileLock, SpaceInfo } from '../records'
import { type Refused, told } from '../say'
import { atMost, bytes, listOf, maybeLongText, maybeText, programme, text, versionNumber } from './fields'
import { del, get, patch, post } from './route'
import type { PlatformProfile } from './teams'

export type FileType = 'qz' | 'image' | 'video' | 'other'

export interface PlatformSpace extends Omit<SpaceInfo, 'teamId' | 'teamName'> {
  readonly teamId?: string
  readonly teamName?: string
}

export const spaces = {
  list: get('/api/spaces').answers<{
    readonly personal: readonly PlatformSpace[]
    readonly team: readonly PlatformSpace[]
  }>(),
}

/** One file of a space as the platform lists it. */
export interface CloudFile {
  readonly id: string
  readonly name: string
  readonly type: FileType
  readonly current_version: number
  /** absent from an older platform */
  readonly current_version_id?: string
  readonly size_bytes: number
  /** with all media, of a programme */
  readonly portable_size_bytes?: number
  readonly created_by: string
  /** ISO 8601 */
  readonly updated_at: string
  readonly profiles: PlatformProfile
  readonly lock: CloudFileLock | null
  readonly latestComment?: string
  readonly latestSummaryText?: string
}

export interface FileVersion {
  /** never comes again, as numbers do once the platform was restored from a backup */
  readonly id: string
  readonly version: number
  /** ISO 8601 */
  readonly created_at: string
  readonly created_by: string
  readonly profiles: PlatformProfile
  readonly size_bytes: number
  readonly comment?: string
}

/** Lets whoever has it send one file. */
export interface UploadPermission {
  /** takes the whole file with one PUT */
  readonly signedUrl: string
  /** the permission itself, for the resumable way */
  readonly token: string
  readonly resumableEndpoint: string
}

interface UploadPlace extends UploadPermission {
  readonly fileId: string
  readonly version: number
  readonly storagePath: string
}

export interface TransferResult extends Partial<Refused> {
  readonly fileId: string
  readonly success: boolean
}

const FILES = '/api/spaces/:spaceId/files'
const FILE = `${FILES}/:fileId` as const

/** More versions than any restore takes back. */
export const LONGEST_LINEAGE = 1000

/**
 * What words have grown from, as their program knows it: the ids of versions, the newest first. Whoever has no id gives
 * the number at least.
 */
const ground = {
  lineage: optional(listOf(atMost(100), 10_000)),
  baseVersion: optional(versionNumber),
}

const transfer = { fileIds: listOf(atMost(100), 10_000), targetSpaceId: text }

/** A programme is sent as one JSON text with everything that was typed into it. */
export const LARGEST_PROGRAMME = 256 * 1024 ** 2

/** The files of the spaces with their history. */
export const files = {
  /** newest change first */
  list: get(FILES).answers<{ readonly files: readonly CloudFile[] }>(),
  /** Reserves the next version of a file, which is new unless `fileId` names it. */
  reserve: post(`${FILES}/upload-url`, {
    name: text,
    type: picklist(['qz', 'image', 'video', 'other'], told('file-type-unsupported')),
    size: bytes,
    portableSize: nullish(bytes),
    fileId: maybeText,
  }).answers<UploadPlace>(),

  /** newest first */
  versions: get(`${FILE}/versions`).answers<{ readonly versions: readonly FileVersion[] }>(),
  /**
   * Makes something a version of the file: bytes that have arrived under `storagePath`, or a programme's `content`.
   * Without `version` it becomes the next one, unless the newest one isn't among those that it has grown from. With an
   * `id` of its own it arrives once, however often it is sent, and the answer tells its lineage.
   */
  addVersion: post(
    `${FILE}/versions`,
    {
      version: optional(versionNumber),
      id: optional(pipe(atMost(100), uuid())),
      ...ground,
      storagePath: maybeText,
      content: nullish(programme),
      meta: optional(unknown()),
      refs: optional(unknown()),
      size: bytes,
      portableSize: nullish(bytes),
      comment: maybeLongText,
    },
    LARGEST_PROGRAMME,
  ).answers<SavedVersion>(),
  /** The newest version unless one is named. A programme comes as it was saved, anything else as an address. */
  download: get(`${FILE}/download`, {
    version: optional(union([versionNumber, pipe(string(), regex(/^[1-9]\d{0,14}$/), transform(Number))])),
  }).answers<DownloadReply>(),
  rollback: post(`${FILE}/rollback`, { version: versionNumber }),

  rename: patch(FILE, { name: text }).answers<{
    readonly file: { readonly id: string; readonly name: string }
  }>(),
  delete: del(FILE),
  copy: post(`${FILES}/copy`, transfer).answers<{ readonly results: readonly TransferResult[] }>(),
  /** Takes the newest version along, and needs the right to delete the file where it was. */
  move: post(`${FILES}/move`, transfer).answers<{ readonly results: readonly TransferResult[] }>(),

  /** Words that somebody else has outrun don't get it: they could only keep others from the file. */
  lock: post(`${FILE}/lock`, { deviceName: maybeText, ...ground }).answers<
    NamedFile & { readonly lock: CloudFileLock }
  >(),
  keepLock: post(`${FILE}/lock/heartbeat`).answers<NamedFile & { readonly expiresAt: string }>(),
  releaseLock: del(`${FILE}/lock`),
}

/** Whoever has a file open learns so what a colleague has called it meanwhile. An older platform doesn't tell. */
export interface NamedFile {
  readonly fileName?: string
}

export interface SavedVersion {
  readonly version: number
  /** The ids of this version and of all before it, the newest first. An older platform doesn't tell them. */
  readonly lineage?: readonly string[]
}

export interface DownloadReply extends SavedVersion {
  /** to be fetched without a token */
  readonly url?: string
  readonly content?: Readonly<Record<string, unknown>>
  readonly meta?: unknown
}
