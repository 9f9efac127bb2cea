import type { Said } from '../say'

type DocumentImportStage = 'start' | 'ppt->pdf' | 'pdf-lib' | 'pdf->png' | 'collect' | 'done' | 'error'

export type PageRenderer = 'pdfium' | 'mutool' | 'poppler' | 'libreoffice' | 'cache'

/** One step of turning a slide deck or PDF file into page images. */
export interface DocumentImportProgress extends Said {
  /** the imported file; tells imports apart that run side by side */
  readonly filePath: string
  readonly stage: DocumentImportStage
  readonly percent?: number
  readonly pageIndex?: number
  readonly pageCount?: number
  readonly rendererUsed?: PageRenderer
  readonly timings?: ImportTimings
}

/** Durations in ms. */
export interface ImportTimings {
  readonly step1Ms?: number
  readonly step2Ms?: number
  readonly step3Ms?: number
  readonly totalMs?: number
}

export interface VideoImportProgress extends Said {
  readonly filePath: string
  readonly stage: 'start' | 'metadata' | 'thumbnail' | 'done' | 'error'
  readonly percent?: number
}

export type ImportProgress = DocumentImportProgress | VideoImportProgress

export interface ImportedVideo {
  readonly filePath: string
  /** empty when no thumbnail could be made */
  readonly thumbnailUrl: string
  /** seconds; 0 when unknown, like the size */
  readonly duration: number
  readonly width: number
  readonly height: number
  readonly codec?: string
  readonly frameRate?: number
  /** bits per second */
  readonly bitrate?: number
}

export interface ContentVideo {
  readonly id: string
  readonly name: string
  readonly path: string
  readonly category: 'user'
}

export interface ClipboardImage {
  readonly buffer: Uint8Array
  readonly fileName?: string
  readonly storageMode?: 'managed' | 'external'
}
