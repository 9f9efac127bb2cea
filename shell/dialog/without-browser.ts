import { appName, settings } from '../settings'
import { macDialogs } from './macos'
import { run } from './run'
import { dialogTexts } from './texts'

/** Whatever a Linux desktop may have for it. The last ones are plainer, or gone before they are read. */
function linuxPrograms(text: string, ok: string): [program: string, ...args: string[]][] {
  const plain = ['-center', '-xrm', '*international: true', '-buttons', `${ok}:0`, '-default', ok]
  return [
    ['zenity', '--error', `--title=${appName}`, '--no-markup', '--width=480', `--text=${text}`],
    ['kdialog', '--title', appName, '--error', text],
    ['xmessage', '-title', appName, ...plain, text],
    ['notify-send', '--urgency=critical', appName, text],
  ]
}

/**
 * Tells whoever has clicked the icon that there is no browser for our windows, and so no dialog of our own. Settles when
 * it has been read. `reason` is for those who are called for help.
 */
export async function tellWithoutBrowser(reason: string): Promise<void> {
  if (settings.isHeadless) return
  const { noBrowser, ok } = dialogTexts()
  const text = `${noBrowser}\n\n${reason}`
  if (process.platform === 'darwin') {
    const request = { type: 'error', title: appName, message: noBrowser, detail: reason } as const
    await macDialogs.showMessage({ ...request, buttons: [ok], defaultId: 0, cancelId: 0 }, () => {})
  } else if (process.platform === 'linux') {
    for (const [program, ...args] of linuxPrograms(text, ok)) {
      const ended = await run(program, args)
      // 1 is a dialog that was closed at its frame.
      if (ended && ended.code <= 1) return
    }
  }
}
