import { readManuscript } from '../files/read-manuscript'
import { cutForeignLinks } from '../programs/deck-links'
import { hasPassword } from '../programs/deck-password'
import { countPdfPages, splitPdf } from '../programs/import/pdf-threads'
import { checkProgram, openPackage } from '../programs/open-package'
import { prepareRendering, renderPdfToPngFast } from '../programs/pdf-raster'
import type { SmallPictureQuery } from '../resources/draw-small-picture'
import { measurePicture } from '../resources/measure-picture'

/** What a reader can be asked. Nothing here may need the windows, or remember what counts. */
export const tasks = {
  openPackage,
  checkProgram,
  readManuscript,
  measurePicture,
  // The canvas takes a moment to load, and most files come without.
  drawSmallPicture: async (query: SmallPictureQuery) =>
    (await import('../resources/draw-small-picture')).drawSmallPicture(query),
  hasPassword,
  cutForeignLinks,
  prepareRendering,
  countPdfPages,
  renderPdfToPngFast,
  splitPdf,
}

export type Tasks = typeof tasks
