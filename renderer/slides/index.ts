/** Draws the pages of a programme: the same for projectors, previews and phones. */
export { BackgroundOverlay, BackgroundPicture, GlassPanel } from './background'
export { fontFamilyList } from './font-family'
export { Markup } from './Markup'
export { type SermonPageData, SermonSlideRenderer } from './SermonSlideRenderer'
export { SlideContentRenderer } from './SlideContentRenderer'
export { getLayoutStyles } from './text-styles'
export { countUnseen, joinCountdowns } from './widgets/use-remaining-time'
export { WidgetOverlay } from './widgets/WidgetOverlay'
