import { toPlainWords } from '../../bridge/plain-words'
import type { SermonProjectionSlide } from '../../bridge/records/program'

type Pages = readonly SermonProjectionSlide[]

/** With these headings the sermon itself begins. Before them stands what its preacher thought about it. */
const SERMON_HEADINGS = ['讲章正文', '谈道大纲'].map(toPlainWords)

/** Where that heading has another name by now, the line above it still ends what begins with one of these. */
const PREPARATION_HEADINGS = ['讲章预备', '谈道预备'].map(toPlainWords)

const isHeadingOf =
  (names: readonly string[]) =>
  ({ projectionType, title = '' }: SermonProjectionSlide) =>
    projectionType === 'heading' && names.includes(toPlainWords(title.replace(/<[^>]*>/g, '')))

const isSermonHeading = isHeadingOf(SERMON_HEADINGS)

function findEnd(pages: Pages, firstLine: number): number {
  const end = pages.findIndex(isSermonHeading)
  return end < 0 && pages.slice(0, firstLine).some(isHeadingOf(PREPARATION_HEADINGS)) ? firstLine : end
}

const changePreparation = (
  pages: Pages,
  change: (page: SermonProjectionSlide) => SermonProjectionSlide,
  firstLine = 0,
): Pages => {
  const end = findEnd(pages, firstLine)
  return pages.map((page, index) => (index < end && isOfText(page) ? change(page) : page))
}

const isOfText = ({ projectionType }: SermonProjectionSlide) =>
  projectionType !== 'title' && projectionType !== 'custom'

/**
 * Pages as they are made: the congregation sees the preparation only when somebody shows it. `firstLine`: how many pages
 * stand above the first line that is drawn across the text.
 */
export const hidePreparation = (pages: Pages, firstLine?: number): Pages =>
  changePreparation(pages, (page) => ({ ...page, hidden: true }), firstLine)

/** What is on the wall already was shown by somebody, and stays there through every change of the text. */
export const keepShown = (pages: Pages): Pages =>
  changePreparation(pages, (page) => (page.hidden === undefined ? { ...page, hidden: false } : page))

/** New pages beside a preparation that is shown as a whole, as earlier sermons have it, are shown, too. */
export function followPreparation(newPages: Pages, earlierPages: Pages): Pages {
  const earlier = listPreparation(earlierPages).filter(isOfText)
  const isShown = earlier.length > 0 && earlier.every(({ hidden }) => !hidden)
  return isShown ? changePreparation(newPages, (page) => ({ ...page, hidden: false })) : newPages
}

/** The pages that were hidden as the preparation, or shown in spite of it. */
export const listPreparation = (pages: Pages): Pages => pages.slice(0, Math.max(findEnd(pages, 0), 0))
