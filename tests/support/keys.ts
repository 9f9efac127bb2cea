import { setTimeout as wait } from 'node:timers/promises'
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

/** Of a double press of these the second half closes no screen: somebody who means to makes a pause. */
export const pauseBetweenPresses = () => wait(550)
const pauses = new Map<string, Promise<void> | undefined>([
  ['F5', undefined],
  ['Escape', undefined],
])

/** Presses keys in the editor, one after the other has done its work there. */
export async function pressKeys(editor: Page, ...keys: readonly string[]): Promise<void> {
  for (const key of keys) {
    await pauses.get(key)
    if (isRoundabout(key)) await pressRoundabout(editor, key)
    else await editor.keyboard.press(key)
    if (pauses.has(key)) pauses.set(key, pauseBetweenPresses())
  }
}

async function pressRoundabout(editor: Page, key: keyof typeof ROUNDABOUT): Promise<void> {
  // Who subscribes last hears of it last.
  const round = await editor.evaluateHandle((news) => {
    const end = new Promise<void>((resolve) => void church[news](resolve))
    return { end }
  }, ROUNDABOUT[key])
  await editor.keyboard.press(key)
  await round.evaluate(({ end }) => end)
  await round.dispose()
}
