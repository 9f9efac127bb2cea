import { optional, picklist, pipe, regex, string, transform } from 'valibot'
import type { CloudResourceType, ResourceMetadata } from '../records'
import { told } from '../say'
import { bytes, listOf, maybeText, record, text } from './fields'
import type { UploadPermission } from './files'
import { del, get, patch, post } from './route'

/** MD5 of the content, as programmes name their media. */
const checksum = pipe(
  string(),
  regex(/^[0-9a-f]{32}$/i, told('checksum-wrong')),
  transform((sum) => sum.toLowerCase()),
)
const ending = optional(pipe(string(), regex(/^(\.[a-z0-9]{1,10})?$/i, told('ending-wrong'))), '')

export const MOST_CHECKSUMS = 5000

/** Media that programmes and backgrounds bring into a space, by their content. */
export const sharedFiles = {
  /** Which of these contents the person's spaces have already, and which of these files are gone. */
  resolve: post('/api/resources/resolve', {
    checksums: listOf(checksum, MOST_CHECKSUMS),
    fileIds: optional(listOf(text, MOST_CHECKSUMS), []),
  }).answers<{
    readonly resolved: Readonly<Record<string, { readonly bucket: string; readonly path: string }>>
    readonly missing: readonly string[]
    /** Earlier platforms don't say. */
    readonly gone?: readonly string[]
  }>(),
  /** Asks where to send a file, unless the space has its content already. */
  announce: post('/api/resources/upload-shared', {
    checksum,
    ext: ending,
    size: bytes,
    mimeType: maybeText,
    spaceId: text,
  }).answers<({ readonly action: 'upload' } & UploadPermission) | { readonly action: 'exists' }>(),
  /** Gives the space the file that has arrived. */
  place: post('/api/resources/confirm-upload', { checksum, spaceId: text, resourceName: text }).answers<{
    readonly fileId: string
  }>(),
}

const BACKGROUNDS = '/api/spaces/:spaceId/backgrounds'
const BACKGROUND = `${BACKGROUNDS}/:backgroundId` as const

type SpaceBackgroundType = Extract<CloudResourceType, `user-background-${string}`>

export interface SpaceBackground {
  readonly id: string
  readonly resourceType: SpaceBackgroundType
  readonly filename: string
  readonly downloadUrl: string
  readonly checksum: string
  readonly size: number
  readonly metadata: ResourceMetadata | null
}

/** Backgrounds that a team or a person has put into their space. */
export const spaceBackgrounds = {
  /** What has changed since the cursor of the last answer. */
  list: get(BACKGROUNDS, { cursor: optional(string()) }).answers<{
    readonly catalog: readonly SpaceBackground[]
    readonly cursor: string
  }>(),
  add: post(BACKGROUNDS, {
    checksum,
    filename: text,
    resourceType: picklist(
      ['user-background-image', 'user-background-video'],
      told('background-type-unsupported'),
    ),
  }).answers<Pick<SpaceBackground, 'id' | 'downloadUrl' | 'resourceType'>>(),
  describe: patch(BACKGROUND, { metadata: record }),
  delete: del(BACKGROUND),
}
