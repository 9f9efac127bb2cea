/*
 * Gives the renderer short names for the sermon members of the `church` bridge: the key is what
 * callers use, the string the bridge member it reaches.
 */
import { bridgeMembers } from './members'

export const sermonAPI = bridgeMembers({
  saveMarkdown: 'saveSermonMarkdown',
  openMarkdown: 'openSermonMarkdown',
  openWindow: 'openSermonWindow',
  onWindowLoadData: 'onSermonWindowLoadData',
  saveToProgram: 'saveSermonToProgram',
  onWindowSave: 'onSermonWindowSave',
  onWindowClosed: 'onSermonWindowClosed',
  onWindowBeforeClose: 'onSermonWindowBeforeClose',
  windowCloseReady: 'sermonWindowCloseReady',
  notifySlideId: 'notifySermonSlideId',
  onSlideIdUpdate: 'onSermonSlideIdUpdate',
})
