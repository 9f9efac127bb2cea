/** Draws the pages of a programme: the same for projectors, previews and phones. */
export {
  BackgroundOverlay,
  BackgroundPicture,
  backgroundFilter,
  GlassPanel,
  isSameBackground,
  pictureKey,
} from './background'
export { fontFamilyList } from './font-family'
export { isSermonRevealOnlyUpdate } from './reveal'
export { type SermonPageData, SermonSlideRenderer } from './SermonSlideRenderer'
export { SlideContentRenderer } from './SlideContentRenderer'
export { SingerLabel, SlideHeader } from './SlideHeader'
export { TeleprompterStrip } from './TeleprompterStrip'
export { getLayoutStyles } from './text-styles'
export { exitDuration, getTransitionStyles, type LayerState } from './transition'
export { VideoOverlayText } from './VideoOverlayText'
export { keepKnownStates } from './widgets/known-states'
export { countUnseen, joinCountdowns } from './widgets/use-remaining-time'
export { WidgetOverlay } from './widgets/WidgetOverlay'
