import { setTimeout as wait } from 'node:timers/promises'
import { app, BrowserWindow, globalShortcut } from '../shell'
import { getAccessToken, onAuthStateChange, restoreSession } from './cloud/auth'
import { giveLeftLockBack, giveLockBack } from './cloud/open-file-lock'
import { startPlatform, stopPlatform } from './cloud/platform'
import { closeAllDbs } from './db/gateway'
import { watchDisplays } from './displays'
import { finishWriting } from './files/replace-safely'
import { registerIpcHandlers } from './ipc/register'
import { startUploadQueue } from './ipc/uploads'
import { closeSongDbs, initSongSync, syncSongsAfterSignIn } from './library/song-sync'
import { disposeSongWorkers } from './library/song-workers'
import { initNetworkService, onNetworkStatusChange } from './network-status'
import { getQZFileFromArgs, isQZFile, openHandedOverFile } from './opened-files'
import { removeUnpackedCopies } from './programs/unpacked-copies'
import { prepareReader } from './reader/readers'
import { initResourceSync, stopResourceSync, syncAfterSignIn } from './resources/catalog-sync'
import { enforceCloudCacheLimit } from './resources/cloud-cache'
import { removeSparedPictures } from './resources/spared-pictures'
import { leaveUnsavedWork, setLeftWorkAside } from './unsaved/unsaved-work'
import { startUpdater } from './updater/updater'
import { getEditorWindow, pushToEditor } from './windows/current-editor'
import { createEditorWindow } from './windows/editor-window'
import { closeAllScreens, hasOpenScreens } from './windows/screens'

/** After the start, which has better things to do. */
const CACHE_TRIM_DELAY_MS = 30_000

/** A window that doesn't come keeps the program from nothing else. */
const LONGEST_OPENING_MS = 5000

/** Services that hang mustn't keep the program in memory, out of sight. */
const LONGEST_STOP_MS = 5000

/** What a page that has just loaded takes for its first picture. */
const DRAWING_MS = 400

let announcePicture = () => {}
/** Databases and the network wait for it: the operator looks at an empty screen until then. */
const firstPicture = new Promise<void>((resolve) => {
  announcePicture = resolve
})

/** On macOS the program outlives its windows, unless it was asked to end. */
let isQuitting = false

/** Whatever a page may ask for. It waits for no window, so that the browser finds it done when it is there. */
function prepare(): void {
  void setLeftWorkAside()
  startUploadQueue()
  registerIpcHandlers()
  onNetworkStatusChange((status) => pushToEditor('onNetworkStatusChanged', status))
  onAuthStateChange((state) => {
    pushToEditor('onAuthStateChanged', state)
    const { accessToken } = state
    if (!accessToken) return
    void firstPicture.then(() => {
      syncAfterSignIn(accessToken, tellOfCatalogue)
      syncSongsAfterSignIn()
    })
  })
  restoreSession().catch((error) => console.error('[auth] the sign-in could not be restored:', error))
  void giveLeftLockBack()
}

function openEditor(): void {
  watchDisplays()
  createEditorWindow()
  registerShortcuts()
  const editor = getEditorWindow()!
  if (app.isPackaged) startUpdater(editor)
  editor.once('ready-to-show', () => setTimeout(announcePicture, DRAWING_MS))
  void wait(LONGEST_OPENING_MS).then(announcePicture)
  void firstPicture.then(startSyncing)
}

function startSyncing(): void {
  prepareReader()
  initNetworkService()
  void initResourceSync(getAccessToken, tellOfCatalogue)
  initSongSync()
  setTimeout(enforceCloudCacheLimit, CACHE_TRIM_DELAY_MS).unref()
  removeSparedPictures().catch((error) =>
    console.warn('Pictures that nobody uses any more could not be removed:', error),
  )
  removeUnpackedCopies().catch((error) =>
    console.warn('Copies of programmes that nobody uses any more could not be removed:', error),
  )
}

const tellOfCatalogue = () => pushToEditor('onSyncCatalogUpdated')

/** The screens go first. A save that is still running isn't cut off, however slow the drive. */
async function stop(): Promise<void> {
  globalShortcut.unregisterAll()
  closeAllScreens()
  await Promise.all([leaveUnsavedWork(), giveLockBack()])
  await finishWriting()
  stopResourceSync()
  closeSongDbs()
  disposeSongWorkers()
  closeAllDbs()
  await Promise.race([stopPlatform(), wait(LONGEST_STOP_MS)])
}

/** They work while another program has the focus. */
function registerShortcuts(): void {
  globalShortcut.register('F6', () => pushToEditor('onShortcutProjectCurrent'))
  globalShortcut.register('F7', () => pushToEditor('onShortcutClearProjector'))
}

function openFileFromArgs(args: readonly string[], folder: string): boolean {
  const filePath = getQZFileFromArgs(args, folder)
  if (filePath) openHandedOverFile(filePath)
  return filePath !== null
}

// A fault in one corner mustn't take the picture off the wall in the middle of a service.
process.on('uncaughtException', (error) => console.error('Unhandled error:', error))
process.on('unhandledRejection', (reason) => console.error('Unhandled error:', reason))
// Whoever reads the log may leave first. Telling that in the log would fail again, without end.
for (const log of [process.stdout, process.stderr]) log.on('error', () => {})

app.on('open-file', (event, filePath) => {
  event.preventDefault()
  if (isQZFile(filePath)) openHandedOverFile(filePath)
})
app.on('second-instance', (_event, args, folder) => {
  const editor = getEditorWindow()
  if (!openFileFromArgs(args, folder) || !editor) return
  if (editor.isMinimized()) editor.restore()
  editor.focus()
})
app.on('window-all-closed', () => {
  globalShortcut.unregisterAll()
  if (isQuitting || process.platform !== 'darwin') app.quit()
})
// The editor hands over its last edit before it closes, and the program ends after that.
app.on('before-quit', () => {
  isQuitting = true
})
// The editor's work is in its recovery copy; a screen that stays dark is the worse end.
app.on('browser-failed', (event) => {
  if (hasOpenScreens()) event.preventDefault()
})
app.on('activate', () => {
  if (BrowserWindow.getAllWindows().length) return
  createEditorWindow()
  registerShortcuts()
})
app.on('will-quit', (event) => {
  event.preventDefault()
  void stop().finally(() => app.exit())
})

async function launch(): Promise<void> {
  // The instance that runs already has received our command line.
  if (!(await app.requestSingleInstanceLock())) return app.quit()
  openFileFromArgs(process.argv, process.cwd())
  const isReady = app.whenReady()
  await startPlatform(app.getPath('userData'))
  prepare()
  await isReady
  openEditor()
}

launch().catch((error: Error) => {
  console.error('Selvane cannot start:', error.message)
  app.exit(1)
})
