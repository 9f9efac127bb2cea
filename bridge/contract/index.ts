import { auth, chat, uploads } from './cloud'
import { arrangement, scripture, songs } from './library'
import { localNetwork, phoneControl } from './local-network'
import { openOutputs } from './open-outputs'
import { cloudPrograms, documentImport, imageImport, programFiles, videoImport } from './programs'
import { displays, projection, shortcuts } from './projection'
import {
  backgroundAnalysis,
  backgrounds,
  catalogue,
  fonts,
  resourceFolders,
  spaceResources,
} from './resources'
import { secrets } from './secrets'
import { sermonDesk } from './sermon-desk'
import { environment, givenFiles, network, openedFiles, sermon, system } from './system'
import { updater } from './updater'
import { workingCopy } from './working-copy'

/** Everything that pages and main process say to each other, by subject. Each subject is served as a whole. */
export const domains = {
  projection,
  displays,
  shortcuts,
  system,
  network,
  openedFiles,
  sermon,
  programFiles,
  cloudPrograms,
  documentImport,
  videoImport,
  imageImport,
  localNetwork,
  phoneControl,
  scripture,
  songs,
  arrangement,
  resourceFolders,
  backgrounds,
  backgroundAnalysis,
  catalogue,
  spaceResources,
  fonts,
  auth,
  uploads,
  chat,
  updater,
  secrets,
  givenFiles,
  workingCopy,
  sermonDesk,
  openOutputs,
}

/** The members of the page-global `church`: a fixed set, new operations go on objects of their own. */
export const church = {
  ...projection,
  ...displays,
  ...shortcuts,
  ...system,
  ...network,
  ...openedFiles,
  ...sermon,
  ...programFiles,
  ...cloudPrograms,
  ...documentImport,
  ...videoImport,
  ...imageImport,
  ...phoneControl,
  ...scripture,
  ...songs,
  ...arrangement,
  ...resourceFolders,
  ...backgrounds,
  ...backgroundAnalysis,
  ...catalogue,
  ...spaceResources,
  ...fonts,
  ...auth,
  ...uploads,
  ...chat,
}

/** The page-global `authAPI`: the sign-in of `church` under short names. */
export const signIn = {
  login: auth.authLogin,
  poll: auth.authPoll,
  getState: auth.authGetState,
  logout: auth.authLogout,
  unbindDevice: auth.authUnbindDevice,
  verify: auth.authVerify,
  getToken: auth.authGetToken,
  onStateChanged: auth.onAuthStateChanged,
}

/** The page-global objects and what they are made of. */
export const pageGlobals = {
  church,
  sync: localNetwork,
  authAPI: signIn,
  updater,
  secrets,
  files: givenFiles,
  workingCopy,
  sermonDesk,
  openOutputs,
  environment,
}

export {
  arrangement,
  auth,
  backgroundAnalysis,
  backgrounds,
  catalogue,
  chat,
  cloudPrograms,
  displays,
  documentImport,
  environment,
  fonts,
  givenFiles,
  imageImport,
  localNetwork,
  network,
  openedFiles,
  openOutputs,
  phoneControl,
  programFiles,
  projection,
  resourceFolders,
  scripture,
  secrets,
  sermon,
  sermonDesk,
  shortcuts,
  songs,
  spaceResources,
  system,
  updater,
  uploads,
  videoImport,
  workingCopy,
}
