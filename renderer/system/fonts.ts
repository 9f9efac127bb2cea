/*
 * Gives pages the bridge's font operations, for system, custom and Google fonts alike, as one
 * frozen object.
 */
import { bridgeMembers } from './members'

export const fontsAPI = bridgeMembers({
  getSystemFonts: 'getSystemFonts',
  getCustomFonts: 'getCustomFonts',
  getGoogleFonts: 'getGoogleFonts',
  importCustomFont: 'importCustomFont',
  deleteCustomFont: 'deleteCustomFont',
  selectFontFile: 'selectFontFile',
  setFavorite: 'setFontFavorite',
  downloadGoogleFont: 'downloadGoogleFont',
  getCustomFontFaces: 'getCustomFontFaces',
})
