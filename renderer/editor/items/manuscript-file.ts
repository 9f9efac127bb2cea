import type { SermonProjectionSlide, SermonSlide } from '../../../bridge/records/program'
import { readManuscriptFile } from '../../manuscript/file'
import { carryOver } from '../../manuscript/merge-pages'
import { parseManuscript } from '../../manuscript/parse-manuscript'
import { bringPicture } from '../../manuscript/pictures'
import { resolveProjectionVerses } from '../../manuscript/verse-pages'
import { findFirstPage } from '../../program/sermon'
import { parseFrontMatter } from '../../program/sermon-text/manuscript'
import { isPrivate, withoutNotesEnd } from '../../program/sermon-text/preparation'
import { sermonAPI } from '../../system/sermon'

type Manuscript = Pick<
  SermonSlide,
  | 'title'
  | 'manuscript'
  | 'manuscriptMeta'
  | 'manuscriptFilePath'
  | 'notesAreNamed'
  | 'projectionSlides'
  | 'currentProjectionIndex'
>

interface OpenedManuscript {
  readonly sermon: Manuscript
  /** Pages of what stands above "讲章正文" were left out, and nothing but its place makes them notes. */
  readonly lacksOpening: boolean
}

/** Asks for a Markdown file and makes it a sermon, whose title may be empty. null when nobody chose one. */
export async function openManuscript(): Promise<OpenedManuscript | null> {
  const file = await sermonAPI.openMarkdown()
  if (!file) return null
  const { manuscript, lacksOpening } = readManuscriptFile(file.content)
  const { meta } = parseFrontMatter(manuscript)
  const pages = await makePages(manuscript, file.filePath)
  const sermon = {
    title: meta.title,
    manuscript,
    manuscriptMeta: meta,
    manuscriptFilePath: file.filePath,
    notesAreNamed: true,
    projectionSlides: pages,
    currentProjectionIndex: findFirstPage(pages),
  }
  return { sermon, lacksOpening }
}

async function makePages(manuscript: string, filePath: string) {
  const shown = parseManuscript(manuscript).projectionSlides.filter((page) => !isPrivate(page))
  return resolveProjectionVerses(await bringPictures(shown, filePath))
}

/** The sermon with all that stands above "讲章正文": somebody has said that it is no note. */
export async function withOpening({
  manuscript: marked,
  manuscriptFilePath = '',
  projectionSlides,
}: SermonSlide): Promise<Pick<Manuscript, 'manuscript' | 'projectionSlides'>> {
  const manuscript = withoutNotesEnd(marked)
  const pages = await makePages(manuscript, manuscriptFilePath)
  return { manuscript, projectionSlides: carryOver(pages, projectionSlides) }
}

/** Lets the pages name their pictures as the screens find them. */
export const bringPictures = (pages: readonly SermonProjectionSlide[], manuscriptPath: string) =>
  Promise.all(
    pages.map(async (page) =>
      page.imagePath ? { ...page, imagePath: await bringPicture(page.imagePath, manuscriptPath) } : page,
    ),
  )
