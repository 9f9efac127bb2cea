/*
 * Lists the displays for the page and shows badges on them, both by passing the request straight
 * on.
 */
import type { displays } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { getDisplayInfoList } from '../displays'
import { showDisplayBadges } from '../windows/display-badges'

export const displayHandlers: Handlers<typeof displays> = {
  getDisplays: getDisplayInfoList,
  identifyDisplays: showDisplayBadges,
}
