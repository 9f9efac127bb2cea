/*
 * Shows dialogs on Linux by running zenity, with kdialog as a second choice for files. A request
 * becomes command line arguments, `run` waits for the program to end, and its exit code and output
 * become the answer: the paths or a button's index at 0, a cancellation at 1. Without an X11 or
 * Wayland display, or when the program fails, the answer is undefined.
 */
import { join } from 'node:path'
import type { FileFilter } from '../types'
import type { FileRequest, MessageRequest, SystemDialogs } from './requests'
import { lines, run } from './run'

/** Neither program looks past the case of an extension. */
const patterns = ({ extensions }: FileFilter) =>
  extensions.flatMap((extension) =>
    extension === '*' ? ['*'] : [`*.${extension.toLowerCase()}`, `*.${extension.toUpperCase()}`],
  )

/**
 * Our windows live on X11, also on a Wayland desktop. There a dialog of the other kind can't belong to one of them, and
 * gets lost behind it.
 */
const besideOurWindows = () => (process.env.DISPLAY ? { GDK_BACKEND: 'x11', QT_QPA_PLATFORM: 'xcb' } : {})

export const linuxDialogs: SystemDialogs = {
  async chooseFiles(request, started) {
    if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return undefined
    // kdialog gets its turn only when `run` gives undefined, as it does for a zenity that isn't
    // installed. A zenity that ran and was cancelled has a code, so the user isn't asked a second
    // time.
    const ended =
      (await run('zenity', zenityFileArgs(request), besideOurWindows(), started)) ??
      (await run('kdialog', kdialogFileArgs(request), besideOurWindows(), started))
    // 1 is "cancelled"; anything else means that the program itself failed.
    if (!ended || ended.code > 1) return undefined
    return ended.code === 0 ? lines(ended.output) : []
  },

  async showMessage(request, started) {
    if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return undefined
    // A zenity question has an accepting and a cancelling button, and its exit code can tell just
    // these two apart.
    if (request.buttons.length > 2) return undefined
    const ended = await run('zenity', zenityMessageArgs(request), besideOurWindows(), started)
    if (!ended || ended.code > 1) return undefined
    return ended.code === 0 ? acceptingButton(request) : request.cancelId
  },
}

function zenityFileArgs(request: FileRequest): string[] {
  // With a newline as separator several paths come out one to a line, which is how `lines` takes
  // them apart.
  const args = ['--file-selection', `--title=${request.title}`, '--separator=\n']
  // Joining with a slash leaves one at the end, `/home/me/`, so that zenity opens the folder
  // instead of selecting it in its parent.
  args.push(`--filename=${join(request.folder, request.kind === 'save' ? request.name : '/')}`)
  if (request.kind === 'save') args.push('--save', '--confirm-overwrite')
  if (request.wantsFolder) args.push('--directory')
  if (request.allowsSeveral) args.push('--multiple')
  for (const filter of request.filters)
    args.push(`--file-filter=${filter.name} | ${patterns(filter).join(' ')}`)
  return args
}

function kdialogFileArgs(request: FileRequest): string[] {
  const filters = request.filters.map((filter) => `${filter.name} (${patterns(filter).join(' ')})`).join('|')
  const title = ['--title', request.title]
  if (request.wantsFolder) return [...title, '--getexistingdirectory', request.folder]
  if (request.kind === 'save')
    return [...title, '--getsavefilename', join(request.folder, request.name), filters]
  const several = request.allowsSeveral ? ['--multiple', '--separate-output'] : []
  return [...title, ...several, '--getopenfilename', request.folder, filters]
}

function zenityMessageArgs(request: MessageRequest): string[] {
  const { type, title, message, detail, buttons, cancelId, defaultId } = request
  const text = [`--title=${title}`, '--no-markup', `--text=${[message, detail].filter(Boolean).join('\n\n')}`]
  if (buttons.length < 2) {
    const kind = type === 'error' || type === 'warning' ? `--${type}` : '--info'
    return [kind, ...text, `--ok-label=${buttons[0]}`]
  }
  const args = ['--question', ...text, `--ok-label=${buttons[acceptingButton(request)]}`]
  args.push(`--cancel-label=${buttons[cancelId]}`)
  if (defaultId === cancelId) args.push('--default-cancel')
  return args
}

/** Of one or two buttons, the one that doesn't cancel. */
function acceptingButton({ buttons, cancelId }: MessageRequest): number {
  // Needs a `cancelId` of 0 or 1 when there are two buttons: 1 - 1 gives 0, and 1 - 0 gives 1.
  return buttons.length < 2 ? 0 : 1 - cancelId
}
