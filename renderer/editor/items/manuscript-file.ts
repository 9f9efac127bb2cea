import type { SermonProjectionSlide, SermonSlide } from '../../../bridge/records/program'
import { normaliseManuscript } from '../../manuscript/manuscript'
import { parseManuscript } from '../../manuscript/parse-manuscript'
import { bringPicture } from '../../manuscript/pictures'
import { isPrivate } from '../../manuscript/preparation'
import { resolveProjectionVerses } from '../../manuscript/verse-pages'
import { findFirstPage } from '../../program/sermon'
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

/** Asks for a Markdown file and makes it a sermon, whose title may be empty. null when nobody chose one. */
export async function openManuscript(): Promise<Manuscript | null> {
  const file = await sermonAPI.openMarkdown()
  if (!file) return null
  const manuscript = normaliseManuscript(file.content)
  const { meta, projectionSlides } = parseManuscript(manuscript)
  const shown = projectionSlides.filter((page) => !isPrivate(page))
  const pages = await resolveProjectionVerses(await bringPictures(shown, file.filePath))
  return {
    title: meta.title,
    manuscript,
    manuscriptMeta: meta,
    manuscriptFilePath: file.filePath,
    notesAreNamed: true,
    projectionSlides: pages,
    currentProjectionIndex: findFirstPage(pages),
  }
}

/** Lets the pages name their pictures as the screens find them. */
export const bringPictures = (pages: readonly SermonProjectionSlide[], manuscriptPath: string) =>
  Promise.all(
    pages.map(async (page) =>
      page.imagePath ? { ...page, imagePath: await bringPicture(page.imagePath, manuscriptPath) } : page,
    ),
  )
