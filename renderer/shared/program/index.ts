/** The rules of the programme. The store is apart (`./store`): only the editor window fills one. */
export * from './bible-frames'
export * from './navigation'
export { getSlideStyle } from './payload'
export { resetOverrideByPanel, splitBackgroundGlass } from './profiles'
export * from './records'
export * from './scripture-html'
export {
  EVERYONE,
  getSectionContent,
  getSectionLabel,
  getSectionStyle,
  parseLyricsToSections,
} from './sections'
export {
  getLinkedSermonVerseSplitIndexes,
  getSermonRevealCount,
  getSermonRevealCountClamped,
} from './sermon'
export * from './style'
export * from './style-templates'
export * from './widgets'
