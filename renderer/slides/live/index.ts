/** Shows the running service: on the screens in the room and on phones. */
export {
  clearDisplay,
  type Display,
  EMPTY_DISPLAY,
  showPayload,
  startDisplay,
  takeVideoState,
  takeWidgetState,
} from './display-state'
export { LastGoodDisplay } from './LastGoodDisplay'
export { LiveCanvas } from './LiveCanvas'
export { type ChangeDisplay, useDisplay } from './use-display'
export { useFilmPlayer } from './use-film-player'
