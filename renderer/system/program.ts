/*
 * Gathers the bridge's operations for program files: saving, loading, recent files, and files
 * opened from outside with their association. Each call looks the bridge up anew, so importing
 * this needs none.
 */
import { bridgeMembers } from './members'

export const programAPI = bridgeMembers({
  save: 'saveProgram',
  saveDirect: 'saveProgramDirect',
  saveAs: 'saveProgramAs',
  load: 'loadProgram',
  loadByPath: 'loadProgramByPath',
  onSaveProgress: 'onSaveProgress',
  onLoadProgress: 'onLoadProgress',
  getRecentFiles: 'getRecentFiles',
  addRecentFile: 'addRecentFile',
  removeRecentFile: 'removeRecentFile',
  clearRecentFiles: 'clearRecentFiles',
  getPendingFile: 'getPendingFile',
  onFileOpened: 'onFileOpened',
  checkQzFileAssociation: 'checkQzFileAssociation',
  fixQzFileAssociation: 'fixQzFileAssociation',
  openQzAssociationSettings: 'openQzAssociationSettings',
})
