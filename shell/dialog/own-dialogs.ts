/*
 * Shows message and file dialogs in small browser windows that load a built-in page.
 * `openDialogWindow` makes the window and waits for the page, then `ask` calls one of the page's
 * functions with the state as JSON and waits for an action. A message takes one question. Choosing
 * files goes round in a loop, with the folder read anew each time, until the user cancels or a
 * choice stands.
 */
import { existsSync, readdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, extname, join, resolve } from 'node:path'
import type { FileFilter, Rectangle } from '../types'
import { BrowserWindow } from '../window'
import page from './dialog-page.html?raw'
import { isFolder } from './is-folder'
import { replaceQuestion } from './replace-question'
import type { FileRequest, MessageRequest } from './requests'
import { dialogTexts } from './texts'

// For systems without a program that shows dialogs: small windows of our own.

type Action =
  | { do: 'cancel' | 'up' | 'home' }
  | { do: 'enter'; name: string }
  | { do: 'filter'; index: number }
  | { do: 'choose'; names: string[] }
  | { do: 'press'; index: number }

interface Entry {
  readonly name: string
  readonly isFolder: boolean
}

/** The index of the pressed button. */
export async function showMessageInWindow(
  owner: BrowserWindow | null | undefined,
  request: MessageRequest,
): Promise<number> {
  const window = await openDialogWindow(owner, request.title || request.message, { width: 480, height: 240 })
  const action = await ask(window, 'askMessage', request)
  window.destroy()
  // Keys belong to the question's window again. Not every desktop sees to that.
  if (owner && !owner.isDestroyed()) owner.focus()
  // A closed window or a failed script arrives here as `cancel`, and so counts as the cancelling
  // button.
  return action.do === 'press' ? action.index : request.cancelId
}

/** The chosen paths; none when cancelled. */
export async function chooseFilesInWindow(
  owner: BrowserWindow | null | undefined,
  request: FileRequest,
): Promise<string[]> {
  const texts = dialogTexts()
  const window = await openDialogWindow(owner, request.title, { width: 760, height: 520 })
  // `replaceQuestion` is a function, which JSON can't carry, so the page gets the plain strings
  // only.
  const { replaceQuestion: _question, ...plainTexts } = texts
  let { folder } = request
  let filter = 0
  try {
    for (;;) {
      // `folder` has to come after the spread request, or the page would go on showing the folder
      // it started in. Without filters `request.filters[filter]` is undefined, and no file is left
      // out for its extension.
      const action = await ask(window, 'askFiles', {
        ...request,
        ...readFolder(folder, request.wantsFolder, request.filters[filter]),
        folder,
        filter,
        filterNames: request.filters.map(({ name }) => name),
        buttonLabel: request.buttonLabel ?? (request.kind === 'save' ? texts.save : texts.open),
        texts: plainTexts,
      })
      if (action.do === 'cancel') return []
      // At the root `dirname` gives the root again, so going up from there changes nothing.
      if (action.do === 'up') folder = dirname(folder)
      else if (action.do === 'home') folder = homedir()
      else if (action.do === 'enter') folder = join(folder, action.name)
      else if (action.do === 'filter') filter = action.index
      else if (action.do === 'choose') {
        // With no names chosen the folder on show is itself the answer: in `/home/me` that is
        // `['/home/me']`.
        if (request.kind === 'open')
          return action.names.length ? action.names.map((name) => join(folder, name)) : [folder]
        // Unlike `join`, `resolve` lets a typed absolute path win: `a.txt` in `/home/me` becomes
        // `/home/me/a.txt`, but `/tmp/a.txt` stays as it is.
        const path = resolve(folder, action.names[0])
        // The name of a folder leads into it. An existing file needs button 0 of the question; any
        // other answer, or closing the question, goes round the loop again in the same folder.
        if (isFolder(path)) folder = path
        else if (!existsSync(path) || (await showMessageInWindow(window, replaceQuestion(path))) === 0)
          return [path]
      }
    }
  } finally {
    window.destroy()
  }
}

async function openDialogWindow(
  owner: BrowserWindow | null | undefined,
  title: string,
  size: { width: number; height: number },
): Promise<BrowserWindow> {
  const place = owner && !owner.isDestroyed() ? centreOn(owner.getBounds(), size) : size
  const window = new BrowserWindow({ ...place, title, alwaysOnTop: true, skipTaskbar: true })
  const closeWithOwner = () => window.destroy()
  owner?.once('closed', closeWithOwner)
  // An owner may outlive many dialogs, and without this each of them would leave a listener
  // behind.
  window.once('closed', () => owner?.removeListener('closed', closeWithOwner))
  // A dialog closed before it was there is a cancelled one, as `ask` finds out.
  await window.loadURL(`data:text/html;charset=utf-8,${encodeURIComponent(page)}`).catch(() => {})
  window.focus()
  return window
}

function centreOn(bounds: Rectangle, { width, height }: { width: number; height: number }): Rectangle {
  return {
    x: Math.max(0, bounds.x + Math.floor((bounds.width - width) / 2)),
    y: Math.max(0, bounds.y + Math.floor((bounds.height - height) / 2)),
    width,
    height,
  }
}

/** Closing the window cancels. */
async function ask(
  window: BrowserWindow,
  question: 'askMessage' | 'askFiles',
  state: object,
): Promise<Action> {
  // Whichever comes first settles the question, the page's answer or the closing of the window.
  // Without `closed` the caller could wait for an answer that no longer comes.
  const closed = new Promise<Action>((resolve) => window.once('closed', () => resolve({ do: 'cancel' })))
  const answered = window.webContents.executeJavaScript(`${question}(${JSON.stringify(state)})`)
  return Promise.race([closed, answered.catch(() => ({ do: 'cancel' })) as Promise<Action>])
}

function readFolder(
  folder: string,
  wantsFolder: boolean,
  filter?: FileFilter,
): { entries: Entry[]; problem?: string } {
  try {
    // Folders stay in the list whatever the filter says, so that the user can walk through them.
    // Files drop out when a folder is wanted.
    const entries = readdirSync(folder)
      .filter((name) => !name.startsWith('.'))
      .map((name) => ({ name, isFolder: isFolder(join(folder, name)) }))
      .filter(({ name, isFolder }) => isFolder || (!wantsFolder && isWanted(name, filter)))
    // Numeric order puts `img2` before `img10`. Folders come first, and names decide only within
    // the two groups.
    const order = new Intl.Collator(undefined, { numeric: true })
    entries.sort(
      (one, other) => Number(other.isFolder) - Number(one.isFolder) || order.compare(one.name, other.name),
    )
    return { entries }
  } catch {
    return { entries: [], problem: dialogTexts().hiddenFolder }
  }
}

function isWanted(name: string, filter?: FileFilter): boolean {
  // `photo.JPG` gives `jpg`, and of `a.tar.gz` only `gz` is left to compare.
  const extension = extname(name).slice(1).toLowerCase()
  return !filter || filter.extensions.some((wanted) => wanted === '*' || wanted.toLowerCase() === extension)
}
