import { app } from '../shell'
import { startPlatform } from './cloud/platform'
import { findDataFolderFault, takeFilesBack, tellDataFolderFault } from './data-folder'

const fault = findDataFolderFault()
if (fault) {
  await tellDataFolderFault(fault)
} else {
  // The browser takes longest to start, and the platform half as long: both begin while the program still loads.
  const isOnlyInstance = app.requestSingleInstanceLock()
  void app.prepare()
  if (await isOnlyInstance) {
    takeFilesBack()
    void startPlatform(app.getPath('userData'))
  }
  await import('./app')
}
