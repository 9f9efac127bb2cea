import { toPlainWords } from '../../bridge/plain-words'
import type { SermonProjectionSlide } from '../../bridge/records/program'

type Pages = readonly SermonProjectionSlide[]

/** With these headings the sermon itself begins. Before them stands what its preacher thought about it. */
const SERMON_HEADINGS = ['讲章正文', '谈道大纲'].map(toPlainWords)

const isSermonHeading = ({ projectionType, title = '' }: SermonProjectionSlide) =>
  projectionType === 'heading' && SERMON_HEADINGS.includes(toPlainWords(title.replace(/<[^>]*>/g, '')))

const changePreparation = (
  pages: Pages,
  change: (page: SermonProjectionSlide) => SermonProjectionSlide,
): Pages => {
  const end = pages.findIndex(isSermonHeading)
  return pages.map((page, index) => (index < end && isOfText(page) ? change(page) : page))
}

const isOfText = ({ projectionType }: SermonProjectionSlide) =>
  projectionType !== 'title' && projectionType !== 'custom'

/** Pages as they are made: the congregation sees the preparation only when somebody shows it. */
export const hidePreparation = (pages: Pages): Pages =>
  changePreparation(pages, (page) => ({ ...page, hidden: true }))

/** What is on the wall already was shown by somebody, and stays there through every change of the text. */
export const keepShown = (pages: Pages): Pages =>
  changePreparation(pages, (page) => (page.hidden === undefined ? { ...page, hidden: false } : page))

/** New pages beside a preparation that is shown as a whole, as earlier sermons have it, are shown, too. */
export function followPreparation(newPages: Pages, earlierPages: Pages): Pages {
  const earlier = earlierPages.slice(0, Math.max(earlierPages.findIndex(isSermonHeading), 0)).filter(isOfText)
  const isShown = earlier.length > 0 && earlier.every(({ hidden }) => !hidden)
  return isShown ? changePreparation(newPages, (page) => ({ ...page, hidden: false })) : newPages
}
