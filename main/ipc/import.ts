/*
 * Runs the imports of slide decks, PDF files and videos, and reports their progress to the page
 * that asked. Both kinds of document go through importDocument, which adds the first and last
 * record and turns failures into words for the page. Videos have a shorter path of their own, with
 * an error record but no start or end record added here. On failure the page hears twice: through
 * the last record and through the rejected request.
 */
import type { documentImport, videoImport } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { push } from '../../bridge/push'
import type { DocumentImportProgress, SlidePage } from '../../bridge/records'
import { describe, KnownFailure, say } from '../../bridge/say'
import type { WebContents } from '../../shell'
import { explainFileError } from '../files/file-errors'
import { ToolFailure } from '../programs/import/tool-failure'
import { checkLibreOffice } from '../programs/office-runner'
import { warmupPPTConversion } from '../programs/office-warmup'
import { clearCache as clearPDFCache, importPDF, selectPDFFile } from '../programs/pdf-import'
import type { ProgressListener } from '../programs/pdf-raster'
import { clearCache as clearPPTCache, importPPT, selectPPTFile } from '../programs/slide-deck-import'
import { getContentVideos, importVideo, selectVideoFile } from '../programs/video-import'
import { getEditorWindow } from '../windows/current-editor'

export const documentImportHandlers: Handlers<typeof documentImport, WebContents> = {
  checkLibreOffice,
  warmupPPT: warmupPPTConversion,
  // The file dialog needs the editor as its owner. Without that window the answer is null and no
  // dialog opens.
  selectPPTFile: async () => {
    const editor = getEditorWindow()
    return editor ? selectPPTFile(editor) : null
  },
  importPPT: ({ sender }, filePath) =>
    importDocument('PPT', importPPT, filePath, (progress) => push(sender, 'onPptImportProgress', progress)),
  clearPPTCache: (_page, pptId) => clearPPTCache(pptId),
  selectPDFFile: async () => {
    const editor = getEditorWindow()
    return editor ? selectPDFFile(editor) : null
  },
  importPDF: ({ sender }, filePath) =>
    importDocument('PDF', importPDF, filePath, (progress) => push(sender, 'onPdfImportProgress', progress)),
  clearPDFCache: (_page, pdfId) => clearPDFCache(pdfId),
}

export const videoImportHandlers: Handlers<typeof videoImport, WebContents> = {
  selectVideoFile,
  // The record and the rejection both come from one error. Unlike importDocument, this rethrows
  // the error itself and not a KnownFailure made from its description.
  importVideo: async ({ sender }, filePath) => {
    try {
      return await importVideo(filePath, (progress) => push(sender, 'onVideoImportProgress', progress))
    } catch (error) {
      const notice = describe(error, 'video-import-failed')
      push(sender, 'onVideoImportProgress', { filePath, stage: 'error', ...notice })
      throw error
    }
  },
  getContentVideos,
}

/** Frames the records of an import with a first and a last one, so that the page always learns how it ended. */
async function importDocument(
  kind: 'PPT' | 'PDF',
  importFile: (filePath: string, onProgress: ProgressListener) => Promise<readonly SlidePage[]>,
  filePath: string,
  send: (progress: DocumentImportProgress) => void,
): Promise<readonly SlidePage[]> {
  // Holds the renderer and timings last reported, since the importer returns only pages and the
  // final record has to name both.
  let latest: Pick<DocumentImportProgress, 'rendererUsed' | 'timings'> = {}
  const report: ProgressListener = (progress) => {
    // A record that lacks one of the two keeps the earlier value. If one record brings the
    // renderer 'pdfium' and a later one only timings, latest ends up with both. New timings
    // replace the old ones whole.
    const { rendererUsed = latest.rendererUsed, timings = latest.timings } = progress
    // A value not yet known is left out altogether, so the final record has no key that holds
    // undefined.
    latest = { ...(rendererUsed && { rendererUsed }), ...(timings && { timings }) }
    send({ filePath, ...progress })
  }
  try {
    // This stands inside the try, so a failure from here on, even in sending a record, ends in the
    // error record below.
    report({ stage: 'start', ...say('import-begins', { kind }) })
    const pages = await importFile(filePath, report)
    // Sent only after the importer has returned its pages, as the count comes from them. An empty
    // list would give a count of 0 and still end as done.
    report({
      stage: 'done',
      ...say('import-done', { count: pages.length }),
      pageCount: pages.length,
      ...latest,
    })
    return pages
  } catch (error) {
    const isToolFailure = error instanceof ToolFailure
    // A command line and what the tool has said last help nobody in the middle of a service.
    if (isToolFailure) console.error(`[import] ${filePath}:`, error)
    const silent = kind === 'PPT' ? 'deck-import-failed' : 'pdf-import-failed'
    // A ToolFailure brings a reason fit to show. Other errors are first put through
    // explainFileError, and describe gets a code that fits the kind of document.
    const reason = isToolFailure ? error.reason : describe(explainFileError(error), silent)
    send({ filePath, stage: 'error', ...reason })
    // The rejection carries the same reason as the record just sent, so the page can't be told two
    // different things. The first error stays attached as the cause.
    throw new KnownFailure(reason, { cause: error })
  }
}
