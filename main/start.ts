import { app } from '../shell'
import { findDataFolderFault, tellDataFolderFault } from './data-folder'

const fault = findDataFolderFault()
if (fault) {
  await tellDataFolderFault(fault)
} else {
  // The browser takes longest to start. It is asked for first, and the program loads meanwhile.
  void app.requestSingleInstanceLock()
  void app.prepare()
  await import('./app')
}
