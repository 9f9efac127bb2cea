import type { documentImport, videoImport } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { messageOf } from '../../bridge/message-of'
import { push } from '../../bridge/push'
import type { DocumentImportProgress, SlidePage } from '../../bridge/records'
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
  importVideo: async ({ sender }, filePath) => {
    try {
      return await importVideo(filePath, (progress) => push(sender, 'onVideoImportProgress', progress))
    } catch (error) {
      const message = messageOf(error, '视频导入失败')
      push(sender, 'onVideoImportProgress', { filePath, stage: 'error', message })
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
  let latest: Pick<DocumentImportProgress, 'rendererUsed' | 'timings'> = {}
  const report: ProgressListener = (progress) => {
    const { rendererUsed = latest.rendererUsed, timings = latest.timings } = progress
    latest = { ...(rendererUsed && { rendererUsed }), ...(timings && { timings }) }
    send({ filePath, ...progress })
  }
  try {
    report({ stage: 'start', message: `开始导入 ${kind}...` })
    const pages = await importFile(filePath, report)
    report({ stage: 'done', message: `导入完成：${pages.length} 页`, pageCount: pages.length, ...latest })
    return pages
  } catch (error) {
    const isToolFailure = error instanceof ToolFailure
    // A command line and what the tool has said last help nobody in the middle of a service.
    if (isToolFailure) console.error(`[import] ${filePath}:`, error)
    const message = isToolFailure ? error.reason : messageOf(explainFileError(error), `${kind} 导入失败`)
    send({ filePath, stage: 'error', message })
    throw new Error(message, { cause: error })
  }
}
