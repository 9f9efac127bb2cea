import type { RequestFailure } from '../platform/failures'
import type { Said } from '../say'
import type { ProgramDocument } from './program'
import type { ProgramMark } from './program-mark'

export interface OpenedProgram {
  readonly program: ProgramDocument
  readonly filePath: string
}

/** A programme that comes from outside the editor. */
export interface HandedOverProgram {
  readonly program: ProgramDocument
  /** null when it has no file on this computer, as one that a phone has sent */
  readonly filePath: string | null
  /** the name that its file had on the phone which has sent it */
  readonly sentAs?: string
  /** what of such a file couldn't be read, for whoever opens it */
  readonly damage?: readonly Said[]
}

export interface RecentFile {
  readonly filePath: string
  /** ms since 1970 */
  readonly openedAt: number
}

/** Whether the system opens programme files with this app. */
export interface FileAssociationStatus extends Said {
  readonly supported: boolean
  readonly associated: boolean
  readonly source: 'userChoice' | 'classRoot' | 'not-found' | 'error' | 'unsupported'
}

export interface FileAssociationFixResult extends Said {
  readonly success: boolean
  readonly associated: boolean
  /** the user has to choose in the system's settings */
  readonly requiresManualAction: boolean
  readonly openedSystemSettings: boolean
}

type FileProgressStage =
  'collecting' | 'packing' | 'writing' | 'reading' | 'extracting' | 'resolving' | 'done' | 'error'

/** One step of saving or opening a programme file. */
export interface FileProgress extends Said {
  readonly stage: FileProgressStage
  /** 0 to 100 */
  readonly percent: number
  readonly totalFiles?: number
  readonly processedFiles?: number
}

export interface PackageSaveOptions {
  /** also embed the source files of slide decks and PDFs */
  readonly includeOriginals?: boolean
  /** of the programme that is saved */
  readonly mark?: ProgramMark
  readonly cloudRefs?: CloudRefsOptions
}

/** Media go into the space and are referred to by content instead of being embedded. */
export interface CloudRefsOptions {
  readonly enabled: boolean
  readonly spaceId: string
  readonly authToken: string
  readonly platformUrl: string
}

/** A programme file written for the upload queue. */
export interface BufferedProgram {
  /** empty on failure */
  readonly tempPath: string
  readonly size: number
  /** bytes of media left out because they travel as cloud references */
  readonly strippedResourcesSize: number
  readonly error?: string
}

export interface PackageMeta {
  readonly version: string
  /** ISO 8601 */
  readonly createdAt: string
  readonly createdBy: string
  readonly platform: string
  /** Whoever goes on with the programme and saves again leaves the same one, whoever opens the file another. */
  readonly mark?: ProgramMark
  readonly includesOriginals: boolean
  readonly slideCount: number
  readonly totalAssets: number
  readonly cloudRefCount?: number
  readonly summary?: ProgramSummary
}

export interface ProgramSummary {
  readonly text: string
  readonly songTitles?: readonly string[]
  readonly scriptureRefs?: readonly string[]
  readonly sermonTopic?: string
}

/** A programme as a cloud space stores it. */
export interface CloudProgramPayload {
  readonly content: ProgramDocument
  readonly meta: PackageMeta
  readonly refs: readonly CloudProgramRef[]
  /** bytes of `content` as JSON */
  readonly size: number
  /** `size` plus the bytes of the media that lie in the space */
  readonly portableSize: number
  readonly cloudUploadFailures: number
}

/** One distinct file that a cloud programme uses. */
export interface CloudProgramRef {
  readonly checksum: string
  readonly ext: string
  readonly refType: 'background' | 'slide-page' | 'image-slide' | 'original'
  readonly refCount: number
  readonly size: number
  readonly filename: string
}

export type CloudProgramResult =
  | CloudProgramPayload
  /** `code` where the platform is the reason */
  | { readonly error: string; readonly code?: RequestFailure }

/** Where a cloud programme comes from that is to become a file with all its media inside. */
export type PortableSource =
  | { readonly url: string }
  | { readonly url?: undefined; readonly content: ProgramDocument; readonly meta?: PackageMeta | null }
