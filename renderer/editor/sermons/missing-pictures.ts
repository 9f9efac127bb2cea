import { DEFAULT_STYLE } from '../../../bridge/records/defaults'
import type { SermonProjectionSlide, SermonSlide } from '../../../bridge/records/program'

type Pages = readonly SermonProjectionSlide[]

/** Pictures that a sermon has brought and that aren't there: the wall would be empty, and nobody knew before Sunday. */
export function tellMissingPictures(pages: Pages, earlierPages: Pages = []): void {
  const known = new Set(earlierPages.map(({ imagePath }) => imagePath))
  const projectionSlides = pages.filter(({ imagePath }) => imagePath && !known.has(imagePath))
  if (projectionSlides.length === 0) return
  const sermon: SermonSlide = {
    type: 'sermon',
    id: '',
    title: '',
    manuscript: '',
    projectionSlides,
    currentProjectionIndex: 0,
  }
  workingCopy.tellMissingMedia({
    program: [sermon],
    defaultStyle: DEFAULT_STYLE,
    profiles: [],
    displayAssignments: {},
  })
}
