/*
 * Opens the editor window and ties the rest of the program's windows to its life. Its key table
 * acts before the page sees a key, and what the page must know is pushed to it. A crashed page is
 * reloaded, while a close is held back until the sermon and the last edit are settled; once the
 * window is gone, screens and sermon window follow.
 */
import { app, type BrowserWindow, type KeyRow } from '../../shell'
import { collectLastEdit } from '../unsaved/last-edit'
import { CrashPause } from './crash-pause'
import { pushToEditor, setEditorWindow } from './current-editor'
import { isSecondHalf, operatorKeys } from './operator-keys'
import { openPageWindow, REPLAY_DELAY_MS, TITLE_BAR_HEIGHT } from './page-window'
import { closeAllScreens, projectorKey } from './screens'
import { closeSermonFirst, destroySermonWindow } from './sermon-window'

const ZOOM_MIN = -3
const ZOOM_MAX = 5

/** Kept when the editor closes or its page starts anew. */
let zoomLevel = 0

export function createEditorWindow(): void {
  const window = openPageWindow('editor', {
    width: 1400,
    height: 900,
    minWidth: 1200,
    minHeight: 700,
    title: 'Selvane',
    backgroundColor: '#1e1e1e',
    titleBarOverlay: { color: '#1e1e1e', symbolColor: '#cccccc', height: TITLE_BAR_HEIGHT },
  })
  setEditorWindow(window)
  window.webContents.setKeyTable(editorKeys(window))
  window.once('ready-to-show', () => window.show())
  // Also runs after a reload, when the new page knows nothing of the level chosen before.
  window.webContents.on('did-finish-load', () => {
    if (zoomLevel !== 0) setTimeout(() => pushToEditor('onZoomChanged', zoomLevel), REPLAY_DELAY_MS)
  })

  // One for the window's whole life: made anew at each crash, it would never count past the first.
  const crashPause = new CrashPause()
  window.webContents.on('render-process-gone', (_event, { reason, exitCode }) => {
    console.error(`The editor’s page has ended, reason=${reason}, exitCode=${exitCode}`)
    setTimeout(() => {
      // The browser may have come back with all its pages in the meantime.
      if (window.webContents.isCrashed()) window.webContents.reload()
    }, crashPause.next())
  })
  // Closing again runs this handler from the top. The last edit is asked for only when the sermon
  // no longer holds the close back, and the window goes once neither does.
  window.on('close', (event) => {
    const closeAgain = () => window.close()
    // What the preacher has typed last belongs into this window's programme.
    if (closeSermonFirst(closeAgain) || collectLastEdit(window.webContents, closeAgain))
      event.preventDefault()
  })
  window.on('closed', () => {
    // Cleared first, so that nothing pushed while the others close is meant for this window.
    setEditorWindow(null)
    closeAllScreens()
    destroySermonWindow()
  })
}

/** The keys that work wherever the focus is in the editor, so its page never gets them. */
function editorKeys(window: BrowserWindow): KeyRow[] {
  const developerTools: KeyRow[] = [
    { key: 'F12', mod: 'any', shift: 'any', alt: 'any', press: () => window.webContents.toggleDevTools() },
  ]
  // The zoom rows read the level at each press, so a key held down goes on step by step.
  return [
    ...(app.isPackaged ? [] : developerTools),
    ...operatorKeys,
    { key: 'Escape', press: (input) => pushToEditor('onEscape', isSecondHalf(input)) },
    projectorKey,
    { key: '=', mod: true, repeat: true, press: () => changeZoom(zoomLevel + 1) },
    { key: '+', mod: true, repeat: true, press: () => changeZoom(zoomLevel + 1) },
    { key: '-', mod: true, repeat: true, press: () => changeZoom(zoomLevel - 1) },
    {
      key: '0',
      mod: true,
      press: () => {
        // Clears the browser's own zoom as well, which the other zoom keys never touch.
        window.webContents.setZoomLevel(0)
        zoomLevel = 0
        pushToEditor('onZoomChanged', zoomLevel)
      },
    },
  ]
}

function changeZoom(level: number): void {
  // A step too far is dropped, not clamped: at 5 another plus changes nothing and the page hears
  // nothing.
  if (level < ZOOM_MIN || level > ZOOM_MAX) return
  zoomLevel = level
  pushToEditor('onZoomChanged', zoomLevel)
}
