import type { Node } from '@tiptap/pm/model'
import type { SermonMeta, SermonProjectionSlide } from '../../bridge/records/program'
import { generateSlidesFromDoc } from '../manuscript/document-pages'
import { carryOver, mergeSlideUserState } from '../manuscript/merge-pages'
import { fillKnownVerses, type KnownPassages, resolveProjectionVerses } from '../manuscript/verse-pages'
import { escapeHtml } from '../program/scripture-html'

export type Pages = readonly SermonProjectionSlide[]

export const isPinned = ({ projectionType }: SermonProjectionSlide) => projectionType === 'custom'

/** The pages of the document as it is now, with what was set on the previous ones. */
export function renewPages(previous: Pages, doc: Node, meta: SermonMeta, known: KnownPassages): Pages {
  const made = fillKnownVerses(generateSlidesFromDoc(doc, meta), known)
  return carryOver(made, followPinned(previous, doc))
}

/** Pages pinned by hand go where their text is now, and end with it. */
function followPinned(pages: Pages, doc: Node): Pages {
  if (!pages.some(isPinned)) return pages
  const places = new Map<string | undefined, number>()
  doc.forEach((block, position) => {
    const text = block.textContent.trim()
    if (text) places.set(escapeHtml(text), position)
  })
  return pages.flatMap((page) => {
    if (!isPinned(page)) return [page]
    const pmPos = places.get(page.content)
    return pmPos === undefined ? [] : [{ ...page, pmPos }]
  })
}

/** Looks up the Scripture that isn't known yet. What was set on the pages meanwhile, `getLatest` tells. */
export async function completePages(
  pages: Pages,
  known: KnownPassages,
  getLatest: () => Pages = () => pages,
): Promise<Pages> {
  const resolved = await resolveProjectionVerses(
    pages.filter((page) => !isPinned(page)),
    known,
  )
  return mergeSlideUserState(resolved, getLatest())
}
