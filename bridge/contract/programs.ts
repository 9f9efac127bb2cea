/*
 * Carries programmes and media between pages and the disk, a cloud space or an import. Saving and
 * loading signal a missing result differently, with false and with null, so a caller must check
 * for the right one before using the answer. Importing a document or a video takes two steps: one
 * request lets the user select a file and answers its path or null, and a second takes that path.
 * Progress comes beside the answer, through pushes that a page should subscribe to before it
 * begins.
 */
import type {
  BufferedProgram,
  ClipboardImage,
  CloudProgramResult,
  ContentVideo,
  DocumentImportProgress,
  FileProgress,
  ImportedBackground,
  ImportedVideo,
  OpenedProgram,
  PackageSaveOptions,
  PortableSource,
  ProgramDocument,
  SlidePage,
  VideoImportProgress,
} from '../records'
import { push, request } from './rows'

/** Saving answers the path written, or false. */
export const programFiles = {
  saveProgram:
    request<(program: ProgramDocument, options?: PackageSaveOptions) => string | false>('SAVE_PROGRAM'),
  saveProgramDirect:
    request<(program: ProgramDocument, filePath: string, options?: PackageSaveOptions) => string | false>(
      'SAVE_PROGRAM_DIRECT',
    ),
  saveProgramAs:
    request<
      (
        program: ProgramDocument,
        suggestedPath?: string | null,
        options?: PackageSaveOptions,
      ) => string | false
    >('SAVE_PROGRAM_AS'),
  loadProgram: request<() => OpenedProgram | null>('LOAD_PROGRAM'),
  loadProgramByPath: request<(filePath: string) => OpenedProgram | null>('LOAD_PROGRAM_BY_PATH'),
  onSaveProgress: push<[progress: FileProgress]>('SAVE_PROGRESS'),
  onLoadProgress: push<[progress: FileProgress]>('LOAD_PROGRESS'),
}

/** A programme on its way to and from a cloud space. */
export const cloudPrograms = {
  saveToBuffer:
    request<(program: ProgramDocument, options?: PackageSaveOptions) => BufferedProgram>('SAVE_TO_BUFFER'),
  prepareCloudProgram:
    request<(program: ProgramDocument, options?: PackageSaveOptions) => CloudProgramResult>(
      'PREPARE_CLOUD_PROGRAM',
    ),
  loadProgramFromUrl: request<(address: string) => ProgramDocument | null>('LOAD_PROGRAM_FROM_URL'),
  loadProgramFromBuffer:
    request<(bytes: Uint8Array, fileName: string) => ProgramDocument | null>('LOAD_PROGRAM_FROM_BUFFER'),
  exportCleanManifestDebug: request<(program: ProgramDocument, suggestedName: string) => string | false>(
    'EXPORT_CLEAN_MANIFEST_DEBUG',
  ),
  /** writes a cloud programme to disk with every medium inside */
  downloadPortableQZ:
    request<
      (
        source: PortableSource,
        accessToken: string,
        platformUrl: string,
        spaceId: string,
        suggestedName: string,
      ) => string | false
    >('DOWNLOAD_PORTABLE_QZ'),
}

/**
 * Both formats end in the same list of pages, so what follows an import needn't tell them apart.
 * The clearing requests take the id of an import, not the path that was selected; both are
 * strings, so the compiler won't notice a mix-up.
 */
export const documentImport = {
  checkLibreOffice: request<() => boolean>('CHECK_LIBRE_OFFICE'),
  warmupPPT: request<() => void>('WARMUP_PPT'),
  selectPPTFile: request<() => string | null>('SELECT_PPT_FILE'),
  importPPT: request<(filePath: string) => readonly SlidePage[]>('IMPORT_PPT'),
  clearPPTCache: request<(pptId: string) => void>('CLEAR_PPT_CACHE'),
  onPptImportProgress: push<[progress: DocumentImportProgress]>('PPT_IMPORT_PROGRESS'),
  selectPDFFile: request<() => string | null>('SELECT_PDF_FILE'),
  importPDF: request<(filePath: string) => readonly SlidePage[]>('IMPORT_PDF'),
  clearPDFCache: request<(pdfId: string) => void>('CLEAR_PDF_CACHE'),
  onPdfImportProgress: push<[progress: DocumentImportProgress]>('PDF_IMPORT_PROGRESS'),
}

/**
 * `importVideo` accepts no null, so the answer of `selectVideoFile` has to be checked in between.
 */
export const videoImport = {
  selectVideoFile: request<() => string | null>('SELECT_VIDEO_FILE'),
  importVideo: request<(filePath: string) => ImportedVideo>('IMPORT_VIDEO'),
  getContentVideos: request<() => readonly ContentVideo[]>('GET_CONTENT_VIDEOS'),
  onVideoImportProgress: push<[progress: VideoImportProgress]>('VIDEO_IMPORT_PROGRESS'),
}

/**
 * Several files may be selected at once, and the type has no null: test the length of the list
 * instead. An image from the clipboard travels as the argument itself, without a selecting step
 * before it.
 */
export const imageImport = {
  selectImageFiles: request<() => readonly string[]>('SELECT_IMAGE_FILES'),
  importClipboardImage: request<(image: ClipboardImage) => ImportedBackground>('IMPORT_CLIPBOARD_IMAGE'),
}
