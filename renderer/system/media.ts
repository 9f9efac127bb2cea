/*
 * Gathers the bridge's operations for slide decks, PDFs and videos, from choosing a file to
 * following its import. Progress listeners are wrapped on the way, so what they hear is in the
 * page's language.
 */
import { bridgeMembers } from './members'

/** Offered where the office suite that slide decks need is missing. */
export const LIBRE_OFFICE_URL = 'https://www.libreoffice.org/download/download/'

export const mediaAPI = bridgeMembers({
  checkLibreOffice: 'checkLibreOffice',
  warmupPPT: 'warmupPPT',
  selectPPTFile: 'selectPPTFile',
  importPPT: 'importPPT',
  clearPPTCache: 'clearPPTCache',
  onPptImportProgress: 'onPptImportProgress',
  selectPDFFile: 'selectPDFFile',
  importPDF: 'importPDF',
  clearPDFCache: 'clearPDFCache',
  onPdfImportProgress: 'onPdfImportProgress',
  selectVideoFile: 'selectVideoFile',
  importVideo: 'importVideo',
  getContentVideos: 'getContentVideos',
  onVideoImportProgress: 'onVideoImportProgress',
})
