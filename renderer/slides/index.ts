/** Draws the pages of a programme: the same for projectors, previews and phones. */
export { BackgroundOverlay, BackgroundPicture, GlassPanel } from './background'
export { fontFamilyList } from './font-family'
export { Lines } from './Lines'
export { useWindowSize } from './live/use-window-size'
export { Markup } from './Markup'
export { type SermonPageData, SermonSlideRenderer } from './SermonSlideRenderer'
export { SlideContentRenderer } from './SlideContentRenderer'
export { getLayoutStyles } from './text-styles'
export {
  countUnseen,
  joinCountdowns,
  readRemainingTime,
  useRemainingTime,
} from './widgets/use-remaining-time'
export { WidgetOverlay } from './widgets/WidgetOverlay'
