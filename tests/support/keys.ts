import type { Page } from 'playwright-core'

/** Keys that go to the main process first, each with the news by which it comes back to the editor. */
const ROUNDABOUT = {
  Escape: 'onEscape',
  'ControlOrMeta+o': 'onShortcutOpen',
  'ControlOrMeta+s': 'onShortcutSave',
  'ControlOrMeta+Shift+s': 'onShortcutSaveAs',
  'Control+Shift+Q': 'onShortcutSyncPanel',
  F6: 'onShortcutProjectCurrent',
  F7: 'onShortcutClearProjector',
} as const

const isRoundabout = (key: string): key is keyof typeof ROUNDABOUT => key in ROUNDABOUT

/** Presses keys in the editor, one after the other has done its work there. */
export async function pressKeys(editor: Page, ...keys: readonly string[]): Promise<void> {
  for (const key of keys) {
    if (!isRoundabout(key)) {
      await editor.keyboard.press(key)
      continue
    }
    // Who subscribes last hears of it last.
    const round = await editor.evaluateHandle((news) => {
      const end = new Promise<void>((resolve) => void church[news](resolve))
      return { end }
    }, ROUNDABOUT[key])
    await editor.keyboard.press(key)
    await round.evaluate(({ end }) => end)
    await round.dispose()
  }
}
