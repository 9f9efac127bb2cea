/*
 * Gives the pages the lists of fonts and carries out imports, deletions, downloads and favourites.
 * The wrappers drop the page argument, so that the font code gets plain values.
 */
import type { fonts } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { deleteCustomFont, importCustomFont } from '../fonts/custom-fonts'
import {
  getCustomFontFaces,
  getCustomFonts,
  getGoogleFonts,
  getSystemFonts,
  selectFontFile,
  setFontFavorite,
} from '../fonts/font-service'
import { downloadGoogleFont } from '../fonts/web-fonts'
import { getEditorWindow } from '../windows/current-editor'

export const fontHandlers: Handlers<typeof fonts> = {
  getSystemFonts,
  getCustomFonts,
  getGoogleFonts,
  importCustomFont: (_page, filePath) => importCustomFont(filePath),
  deleteCustomFont: (_page, family) => deleteCustomFont(family),
  // The dialog gets the editor as its owner window; without an editor, null becomes undefined and
  // the dialog code is called all the same.
  selectFontFile: () => selectFontFile(getEditorWindow() ?? undefined),
  setFontFavorite: (_page, family, isFavorite) => setFontFavorite(family, isFavorite),
  downloadGoogleFont: (_page, family) => downloadGoogleFont(family),
  getCustomFontFaces,
}
