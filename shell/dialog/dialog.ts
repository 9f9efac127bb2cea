/*
 * Asks for files, for a place to save or for a decision, and returns what was chosen. A request
 * goes to the prepared answers first, then to the dialogs of the system, and to a dialog in the
 * window itself when the system gives no result. Both file dialogs pass through `chooseFiles`,
 * which allows an owner one at a time and remembers the folder for the next.
 */
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, extname, isAbsolute, join } from 'node:path'
import { browser } from '../browser/browser'
import type { FileFilter, MessageBoxOptions, OpenDialogOptions, SaveDialogOptions } from '../types'
import type { BrowserWindow } from '../window'
import { takeGivenAnswer } from './answers'
import { isFolder } from './is-folder'
import { linuxDialogs } from './linux'
import { macDialogs } from './macos'
import { chooseFilesInWindow, showMessageInWindow } from './own-dialogs'
import { replaceQuestion } from './replace-question'
import type { FileRequest, MessageRequest, SystemDialogs } from './requests'
import { dialogTexts } from './texts'
import { windowsDialogs } from './windows'

type Owner = BrowserWindow | null | undefined

const systemDialogs: Partial<Record<NodeJS.Platform, SystemDialogs>> = {
  linux: linuxDialogs,
  darwin: macDialogs,
  win32: windowsDialogs,
}

/** Without a display nobody would see the system's dialogs. */
const ownSystem = () => (browser.isHeadless ? undefined : systemDialogs[process.platform])

/** Where the last dialog ended, for those that name no folder. */
let lastFolder: string | undefined

export const dialog = {
  async showOpenDialog(
    owner: Owner,
    options: OpenDialogOptions,
  ): Promise<{ canceled: boolean; filePaths: string[] }> {
    const properties = options.properties ?? ['openFile']
    const request: FileRequest = {
      kind: 'open',
      title: options.title ?? dialogTexts().open,
      buttonLabel: options.buttonLabel,
      ...splitPath(options.defaultPath),
      filters: options.filters ?? [],
      wantsFolder: properties.includes('openDirectory'),
      allowsSeveral: properties.includes('multiSelections'),
    }
    const filePaths = await chooseFiles(owner, request)
    return { canceled: filePaths.length === 0, filePaths }
  },

  /** Asks before a file is replaced. */
  async showSaveDialog(
    owner: Owner,
    options: SaveDialogOptions,
  ): Promise<{ canceled: boolean; filePath: string }> {
    const request: FileRequest = {
      kind: 'save',
      title: options.title ?? dialogTexts().save,
      buttonLabel: options.buttonLabel,
      ...splitPath(options.defaultPath),
      filters: options.filters ?? [],
      wantsFolder: false,
      allowsSeveral: false,
    }
    const [chosen] = await chooseFiles(owner, request)
    // An empty list means cancelled, so `chosen` is undefined then.
    if (!chosen) return { canceled: true, filePath: '' }
    const filePath = addExtension(chosen, request.filters)
    // The dialog asked about the name as it was typed, not about this one.
    if (filePath !== chosen && existsSync(filePath) && !(await mayReplace(owner, filePath))) {
      // After a "no" the dialog opens again with the completed name as its proposal, so the user
      // can change it there.
      return dialog.showSaveDialog(owner, { ...options, defaultPath: filePath })
    }
    return { canceled: false, filePath }
  },

  /** `response` is the index of the pressed button. */
  async showMessageBox(owner: Owner, options: MessageBoxOptions): Promise<{ response: number }> {
    // An empty list of buttons counts as none, since a message needs at least one to be closed.
    const buttons = options.buttons?.length ? options.buttons : [dialogTexts().ok]
    // The order matters: the options replace the defaults above them, and `buttons` comes last so
    // that an empty list in the options can't return. With three buttons and no `cancelId`,
    // cancelling gives 2, the last one.
    const request: MessageRequest = {
      type: 'none',
      title: '',
      detail: '',
      defaultId: 0,
      cancelId: buttons.length - 1,
      ...options,
      buttons,
    }
    const { title, message, detail } = request
    const given = await takeGivenAnswer({ kind: 'message', title, message, detail, buttons })
    // A prepared answer such as {"canceled":true} has no `response` and counts as the cancel
    // button.
    if (given) return { response: given.response ?? request.cancelId }
    const answer = await ownSystem()?.showMessage(request, keepInFront(owner))
    // Button 0 is a valid answer, so only null or undefined leads to the dialog in the window.
    return { response: answer ?? (await showMessageInWindow(owner, request)) }
  },
}

/** The windows that have a file dialog open, or nothing for one that belongs to no window. */
const busyOwners = new Set<Owner>()

async function chooseFiles(owner: Owner, request: FileRequest): Promise<string[]> {
  const { kind, title, name, folder, filters } = request
  // Asked before the owner is marked as busy: prepared answers neither block a window nor change
  // `lastFolder`.
  const given = await takeGivenAnswer({ kind, title, defaultPath: join(folder, name), name, filters })
  if (given)
    return given.canceled
      ? []
      : [...(given.filePaths ?? [given.filePath].filter((path) => path !== undefined))]
  // The window behind a dialog still takes keys, and a quick hand presses them twice.
  if (busyOwners.has(owner)) return []
  // Until the dialog ends, a second request of this owner gets an empty list, just as if it had
  // been cancelled. `finally` frees the owner after a failure too; otherwise it could open no
  // further file dialog.
  busyOwners.add(owner)
  const chosen = await askForFiles(owner, request).finally(() => busyOwners.delete(owner))
  // A chosen folder is remembered itself, a file by the folder it lies in. Cancelling keeps the
  // earlier one.
  if (chosen[0]) lastFolder = request.wantsFolder ? chosen[0] : dirname(chosen[0])
  return chosen
}

/**
 * An empty list from the system is a real answer, a cancelled dialog, and doesn't open a second
 * one in the window.
 */
const askForFiles = async (owner: Owner, request: FileRequest) =>
  (await ownSystem()?.chooseFiles(request, keepInFront(owner))) ?? (await chooseFilesInWindow(owner, request))

/**
 * Gives the system's dialog a function to report its process id with, which the owner then adopts.
 * Without an owner the call does nothing.
 */
const keepInFront = (owner: Owner) => (processId: number) => owner?.adoptDialog(processId)

async function mayReplace(owner: Owner, filePath: string): Promise<boolean> {
  const { response } = await dialog.showMessageBox(owner, replaceQuestion(filePath))
  // Relies on `replaceQuestion` putting the button that agrees first.
  return response === 0
}

/** A proposal can be a folder, a whole path or just a name. */
function splitPath(proposal = ''): { folder: string; name: string } {
  // Checked each time, because the remembered folder may have been deleted or its disk removed
  // since.
  const usual = lastFolder && isFolder(lastFolder) ? lastFolder : findDocuments()
  // Only the last part of a relative proposal is used: "old/sunday.qz" proposes "sunday.qz" in the
  // usual folder.
  if (!isAbsolute(proposal)) return { folder: usual, name: basename(proposal) }
  if (isFolder(proposal)) return { folder: proposal, name: '' }
  const folder = dirname(proposal)
  return { folder: isFolder(folder) ? folder : usual, name: basename(proposal) }
}

function findDocuments(): string {
  const documents = join(homedir(), 'Documents')
  return isFolder(documents) ? documents : homedir()
}

/** "sunday" becomes "sunday.qz" when that is what the dialog offered. */
export function addExtension(path: string, filters: readonly FileFilter[]): string {
  const offered = filters.flatMap(({ extensions }) => extensions)
  // Only what follows the last dot counts as typed. With "qz" offered, "Sunday 3.5" has the
  // extension "5" and becomes "Sunday 3.5.qz", while "a.QZ" stays as it is.
  const typed = extname(path).slice(1).toLowerCase()
  if (
    offered.length === 0 ||
    offered.includes('*') ||
    offered.some((extension) => extension.toLowerCase() === typed)
  ) {
    return path
  }
  // The first extension of the first filter that has one is the default, so the order of the
  // filters matters.
  return `${path}.${offered[0]}`
}
