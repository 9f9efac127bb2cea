import { toFileUrl } from '../../../bridge/file-url'
import type { SermonProjectionSlide, SermonSlide } from '../../../bridge/records/program'
import { isAbsoluteFilePath } from '../../../bridge/resource-paths'
import { normaliseManuscript } from '../../manuscript/manuscript'
import { parseManuscript } from '../../manuscript/parse-manuscript'
import { resolveProjectionVerses } from '../../manuscript/verse-pages'
import { sermonAPI } from '../../system/sermon'

type Manuscript = Pick<
  SermonSlide,
  | 'title'
  | 'manuscript'
  | 'manuscriptMeta'
  | 'manuscriptFilePath'
  | 'projectionSlides'
  | 'currentProjectionIndex'
>

/** Asks for a Markdown file and makes it a sermon, whose title may be empty. null when nobody chose one. */
export async function openManuscript(): Promise<Manuscript | null> {
  const file = await sermonAPI.openMarkdown()
  if (!file) return null
  const manuscript = normaliseManuscript(file.content)
  const { meta, projectionSlides } = parseManuscript(manuscript)
  return {
    title: meta.title,
    manuscript,
    manuscriptMeta: meta,
    manuscriptFilePath: file.filePath,
    projectionSlides: await fillBareReferences(
      projectionSlides.map((page) => locatePicture(page, file.filePath)),
    ),
    currentProjectionIndex: 0,
  }
}

/** Where the preacher only named a passage the screens need its words; what he wrote out himself stays. */
async function fillBareReferences(pages: readonly SermonProjectionSlide[]) {
  const filled = pages.map((page) => (page.content ? [page] : resolveProjectionVerses([page])))
  return (await Promise.all(filled)).flat()
}

const WEB_ADDRESS = /^[a-z][a-z\d+.-]+:/i

/** A manuscript names its pictures as they lie beside it; the screens know nothing of that folder. */
function locatePicture(page: SermonProjectionSlide, manuscriptPath: string): SermonProjectionSlide {
  if (!page.imagePath || WEB_ADDRESS.test(page.imagePath)) return page
  const path = decodeAddress(page.imagePath)
  const folder = manuscriptPath.replace(/[^\\/]*$/, '')
  return { ...page, imagePath: toFileUrl(isAbsoluteFilePath(path) ? path : folder + path) }
}

/** Other editors write blanks and Chinese letters of a file name as "%20" and the like. */
function decodeAddress(address: string): string {
  try {
    return decodeURIComponent(address)
  } catch {
    return address
  }
}
