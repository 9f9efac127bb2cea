import type { SermonProjectionSlide } from '../../../bridge/records/program'
import type { PartialSlideStyle, SlideStyle } from '../../../bridge/records/style'
import { getSermonPageContent } from '../../program/sermon'
import { applySectionStyle, withQuotedVerseAlignment } from '../../program/style'
import type { SermonPageData } from '../../slides'
import { isHeavyMarkup } from '../../slides/markup-weight'

interface SermonPage {
  readonly page: SermonProjectionSlide
  readonly sermonTitle: string
  /** the page's own layer, the output's included */
  readonly pageStyle: PartialSlideStyle | undefined
  readonly baseStyle: SlideStyle
  /** how many points are on show; all when absent */
  readonly revealedCount?: number
}

/** What the projector would be sent for a page of a sermon. */
export function buildSermonThumbData({
  page,
  sermonTitle,
  pageStyle,
  baseStyle,
  revealedCount,
}: SermonPage): SermonPageData {
  const { projectionType, title, items = [], verseRef, imagePath, imageCaption } = page
  const ownBase = projectionType === 'verse' ? withQuotedVerseAlignment(baseStyle) : baseStyle
  return {
    type: 'sermon',
    title: projectionType === 'heading' && title ? title : sermonTitle,
    content: getSermonPageContent(page),
    style: applySectionStyle(ownBase, pageStyle),
    sermonProjectionType: projectionType,
    sermonVerseRef: verseRef,
    sermonImagePath: imagePath,
    sermonImageCaption: imageCaption,
    sermonReveal:
      items.length > 0 ? { enabled: true, items, revealedCount: revealedCount ?? items.length } : undefined,
  }
}

/** The words of a formatted text, for places that show plain text. */
export function toPlainText(html = ''): string {
  if (isHeavyMarkup(html)) return html
  const template = document.createElement('template')
  template.innerHTML = html
  return template.content.textContent ?? ''
}
