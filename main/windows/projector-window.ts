import type { ProjectionData, ProjectorOptions } from '../../bridge/records'
import { type BrowserWindow, type Display, screen } from '../../shell'
import { pushToEditor } from './current-editor'
import { LastPage } from './last-page'
import { getOperatorDisplayId } from './operator-display'
import { handOnKeys, onePress, operatorKeys } from './operator-keys'
import { placeProjector } from './placement'
import { safeSendToWindow } from './safe-send'
import { fillDisplay, openScreen, ScreenWindow } from './screen-window'

let projector: ScreenWindow | null = null

/** The display that the window fills; undefined for a window in a frame. */
let home: number | undefined
/** That display has been unplugged. */
let isHomeless = false
/** The display that the window was opened on, while that is unplugged: another may stand in for it. */
let lostHome: number | undefined
/** It covers the operator's own display for want of another. */
let isMakeshift = false

/** Kept when the window closes, so that the next one starts with the picture and not with black. */
export const projectorPage = new LastPage()

/** The single projector window; null while there is none. */
export function getProjectorWindow(): BrowserWindow | null {
  return projector?.window ?? null
}

/**
 * Also true in the moment between a crash and the window's return: the editor goes on projecting, and the new window
 * starts with the latest page.
 */
export function isProjectorOpen(): boolean {
  return projector !== null
}

/** The display that it fills, or waits for. */
export const getProjectorPlace = () => home

/** Tells an editor page that has just started. */
export function reportProjector(): void {
  pushToEditor('onProjectorStatus', isProjectorOpen(), isHomeless, projector ? home : undefined)
}

/** Opens the single projector window in place of an open one. */
export function createProjectorWindow(options: ProjectorOptions = {}): void {
  closeProjectorWindow()
  projector = new ScreenWindow({
    open: ({ takesFocus }) => openWindow(options, takesFocus),
    closed: closeProjectorWindow,
  })
  reportProjector()
}

export function closeProjectorWindow(): void {
  const closing = projector
  if (!closing) return
  projector = null
  reportProjector()
  closing.close()
}

export function showOnProjector(data: ProjectionData): void {
  projectorPage.show(data)
  safeSendToWindow(getProjectorWindow(), 'onShowSlide', data)
}

export function clearOnProjector(): void {
  projectorPage.clear()
  safeSendToWindow(getProjectorWindow(), 'onClearSlide')
}

/** The system would put the page on the operator's own display, in front of everything they need now. */
export function leaveDisplay(displayId: number): void {
  if (displayId !== home) return
  isHomeless = true
  lostHome ??= displayId
  getProjectorWindow()?.minimize()
  reportProjector()
}

/**
 * The page is back as soon as a cable is in again, whichever display that leads to but the operator's own; and on the one
 * it was opened on when that returns after another. Whoever switches the hall's projector on last needs their own display
 * back, too.
 */
export function takeDisplay({ id, bounds }: Display): void {
  if ((!isHomeless && !isMakeshift && id !== lostHome) || id === getOperatorDisplayId()) return
  home = id
  isMakeshift = false
  if (id === lostHome) lostHome = undefined
  isHomeless = false
  const window = getProjectorWindow()
  fillDisplay(window, bounds)
  window?.showInactive()
  reportProjector()
}

export function followDisplay({ id, bounds }: Display): void {
  if (id === home && !isHomeless) fillDisplay(getProjectorWindow(), bounds)
}

function openWindow(options: ProjectorOptions, takesFocus: boolean): BrowserWindow {
  const displays = screen.getAllDisplays()
  const placement = placeProjector(displays, getOperatorDisplayId(), options)
  home = displays.find((display) => display.bounds === placement.bounds)?.id
  isHomeless = false
  lostHome = undefined
  isMakeshift = !placement.windowed && displays.length === 1
  const window = openScreen({
    placement,
    title: '投影显示',
    takesFocus,
    readPage: () => projectorPage.read(),
  })
  // It has the keyboard once it is open: the key that has opened it closes it again, and all others go on working.
  window.webContents.setKeyTable([
    onePress('F5', closeProjectorWindow),
    ...operatorKeys,
    ...handOnKeys(window, () => null, closeProjectorWindow),
  ])
  return window
}
