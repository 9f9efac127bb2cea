import { createLane } from '../../bridge/lanes'
import type {
  SermonFile,
  SermonItemNews,
  SermonSaveOutcome,
  SermonSavePayload,
  SermonWindowData,
  TitleBarOverlay,
} from '../../bridge/records'
import { app, type BrowserWindow, type ShellEvent, type WebContents } from '../../shell'
import { collectLastEdit, expectEdits } from '../unsaved/last-edit'
import {
  beginSermon,
  dropDrafts,
  keepDrafts,
  lastSaveOfWritten,
  noteItemOf,
  rescueDrafts,
  writtenSermon,
} from '../unsaved/sermon-drafts'
import { pushToEditor } from './current-editor'
import { openPageWindow, REPLAY_DELAY_MS, TITLE_BAR_HEIGHT } from './page-window'
import { safeSendToWindow } from './safe-send'

/** How long the page may take to save before its window closes all the same. */
const SAVE_TIMEOUT_MS = 5000
/** A window that may go has gone by then. */
const CLOSING_MS = 1000

const colors: TitleBarOverlay = { color: '#1a1a2e', symbolColor: '#cccccc' }

let sermonWindow: BrowserWindow | null = null
let sermonData: SermonWindowData
/** As the editor has told it last: a page that comes later has to know, too. */
let programmeFile: SermonFile | undefined

/** Whether the page was sent its sermon, heard or not. */
let wasFilled = false

/** Set once the window may go: the next close request passes without asking the page. */
let sermonWindowClosing = false

/** Grows with every sermon opened. A close request counts only while nothing has been opened since. */
let sermonCloseGen = 0

/** The generations in which the page was asked to save, oldest first; it answers in the same order. */
let unansweredCloseGens: number[] = []

/** Who waits for the window to be gone. */
let afterClosing: (() => void) | null = null

/** Whoever wants the newest words waits for those before: the page's answer doesn't say whom it is for. */
const inLine = createLane(1)

/** Opens a sermon; an open window takes it over, even when it was about to close. */
export function createSermonWindow(slideData: SermonWindowData): void {
  sermonData = slideData
  beginSermon()
  sermonWindowClosing = false
  sermonCloseGen += 1
  afterClosing = null
  reportSermonWindow()
  if (sermonWindow && !sermonWindow.isDestroyed()) {
    fillPage(sermonWindow)
    sermonWindow.focus()
    return
  }

  const window = openPageWindow('sermon', {
    width: 1400,
    height: 900,
    minWidth: 1000,
    minHeight: 600,
    title: '讲章写作',
    backgroundColor: colors.color,
    titleBarOverlay: { ...colors, height: TITLE_BAR_HEIGHT },
  })
  sermonWindow = window
  if (!app.isPackaged) {
    window.webContents.setKeyTable([
      { key: 'F12', mod: 'any', shift: 'any', alt: 'any', press: () => window.webContents.toggleDevTools() },
    ])
  }
  window.once('ready-to-show', () => window.show())
  const fillOnceLoaded = () => {
    wasFilled = false
    window.webContents.once('did-finish-load', () => {
      // Another sermon may have been opened while the page was loading.
      setTimeout(() => {
        wasFilled = true
        fillPage(window)
      }, REPLAY_DELAY_MS)
    })
  }
  fillOnceLoaded()
  window.on('reopening', () => {
    goOnAsWritten()
    fillOnceLoaded()
  })
  window.webContents.on('render-process-gone', (_event, { reason }) => {
    console.warn(`The sermon window’s page has ended, reason=${reason}`)
    // Opening the item again goes on from there.
    rescueDrafts()
    window.destroy()
  })
  window.on('close', askPageToSave)
  window.on('closed', () => {
    if (sermonWindow !== window) return
    sermonWindow = null
    sermonWindowClosing = false
    unansweredCloseGens = []
    dropDrafts()
    pushToEditor('onSermonWindowClosed')
    afterClosing?.()
    afterClosing = null
  })
}

/** A page that waited for its Traditional characters may have missed its sermon. */
export function fillLateSermonPage(sender: WebContents): void {
  if (!wasFilled || sermonWindow?.webContents.id !== sender.id) return
  fillPage(sermonWindow)
}

function fillPage(window: BrowserWindow): void {
  safeSendToWindow(window, 'onSermonWindowLoadData', sermonData)
  if (programmeFile) safeSendToWindow(window, 'onFileChanged', programmeFile)
}

/** The sermon page has saved. An answer to a request from before another sermon was opened closes nothing. */
export function confirmSermonClose(sender: WebContents): void {
  if (!sermonWindow || sermonWindow.isDestroyed() || sermonWindow.webContents.id !== sender.id) return
  if (unansweredCloseGens.shift() === sermonCloseGen) closeNow()
}

export function keepSermonDrafts(
  sender: WebContents,
  draft: SermonSavePayload | null,
  left: readonly SermonSavePayload[],
): void {
  if (sermonWindow?.webContents.id === sender.id) keepDrafts(draft, left)
}

/** For a page that is lost with the whole browser. The editor's page is lost, too, and may not hold the last save. */
function goOnAsWritten(): void {
  const written = writtenSermon()
  if (!written) return
  const { mark, slideId, draftId, manuscript, manuscriptFilePath } = written
  const meta = written.manuscriptMeta
  // Before its first save it has the pages that it came with.
  const lastSave = lastSaveOfWritten()
  const { projectionSlides } = lastSave ?? sermonData
  const decidedFor = lastSave?.manuscript ?? sermonData.decidedFor ?? sermonData.manuscript
  sermonData = { mark, slideId, draftId, manuscript, manuscriptFilePath, meta, projectionSlides, decidedFor }
}

/** Tells the editor what is written here, also its page that comes after a crash. */
export function reportSermonWindow(): void {
  if (!sermonWindow || sermonWindow.isDestroyed()) return
  pushToEditor('onSermonOpened', writtenSermon()?.slideId ?? sermonData.slideId)
}

/** Lets the page save and closes its window, for another programme. One that hangs holds nobody up for long. */
export async function finishSermonWindow(): Promise<void> {
  const window = sermonWindow
  if (!window || window.isDestroyed()) return
  await new Promise<void>((resolve) => {
    const timer = setTimeout(resolve, SAVE_TIMEOUT_MS + CLOSING_MS)
    window.once('closed', () => {
      clearTimeout(timer)
      resolve()
    })
    window.close()
  })
}

/** Lets the page save, and leaves its window open. For one that hangs, what it told last is saved here. */
export function saveSermonWindow(): Promise<void> {
  const save = (resolve: () => void) => {
    // Before it has its sermon, nobody has typed anything there.
    const page = wasFilled ? sermonWindow?.webContents : undefined
    if (page) expectEdits(page)
    const goOn = (isHandedOver: boolean) => {
      if (!isHandedOver) rescueDrafts()
      resolve()
    }
    if (!page || !collectLastEdit(page, goOn)) resolve()
  }
  return inLine(() => new Promise(save))
}

/** Lets the page save before `next` happens. False when there is no sermon open, and nothing to wait for. */
export function closeSermonFirst(next: () => void): boolean {
  if (!sermonWindow || sermonWindow.isDestroyed()) return false
  afterClosing = next
  sermonWindow.close()
  return true
}

export function notifySermonSlideId(slideId: string, draftId: string): void {
  noteItemOf(draftId, slideId)
  reportSermonWindow()
  safeSendToWindow(sermonWindow, 'onSermonSlideIdUpdate', slideId, draftId)
}

export function tellSermonFile(file: SermonFile, outcome?: SermonSaveOutcome): void {
  programmeFile = file
  safeSendToWindow(sermonWindow, 'onFileChanged', file, outcome)
}

export const tellSermonItem = (news: SermonItemNews) => safeSendToWindow(sermonWindow, 'onItemChanged', news)

/** The sermon window while somebody works in it. */
export const findWritingWindow = (): BrowserWindow | null => (sermonWindow?.isFocused() ? sermonWindow : null)

/** Closes without asking the page. */
export function destroySermonWindow(): void {
  sermonWindow?.destroy()
}

function askPageToSave(event: ShellEvent): void {
  if (sermonWindowClosing) return
  event.preventDefault()
  const askedGen = sermonCloseGen
  unansweredCloseGens.push(askedGen)
  safeSendToWindow(sermonWindow, 'onSermonWindowBeforeClose')
  setTimeout(() => {
    if (askedGen !== sermonCloseGen) return
    rescueDrafts()
    closeNow()
  }, SAVE_TIMEOUT_MS)
}

function closeNow(): void {
  if (!sermonWindow || sermonWindow.isDestroyed() || sermonWindowClosing) return
  sermonWindowClosing = true
  sermonWindow.close()
}
