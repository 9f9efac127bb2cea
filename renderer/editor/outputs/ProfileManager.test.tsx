// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { nameDisplay } from '../../../bridge/records'
import { held, openProgram, output } from '../../program/samples.fixture'
import { button, closeEditor, field, press, show, type } from '../../ui/form.fixture'
import { readLaterParts } from '../startup/Later'
import { ProfileManager } from './ProfileManager'

/**
 * The logical size is worked out from the real one: 1920×1080 at a scale of 1.5 gives 1280×720,
 * the numbers the first test looks for in the row. Only id 1 is both the primary display and the
 * one the operator uses.
 */
const display = (id: number, width: number, height: number, scaleFactor: number) => ({
  id,
  label: id === 1 ? 'Display 1' : nameDisplay(false, id),
  bounds: { x: 0, y: 0, width, height },
  logicalWidth: width / scaleFactor,
  logicalHeight: height / scaleFactor,
  scaleFactor,
  isPrimary: id === 1,
  isOperators: id === 1,
})
const getDisplays = vi.fn(async () => [display(1, 1280, 800, 1), display(2, 1920, 1080, 1.5)])
/**
 * Holds the listener that was registered last, so that a test can call it in place of the key.
 * Until something registers, calling it does nothing.
 */
let pressEscape = () => {}
vi.stubGlobal('church', {
  getDisplays,
  onEscape: (listener: () => void) => {
    pressEscape = listener
  },
})

beforeAll(readLaterParts)
beforeEach(async () => {
  // Stage starts with an override of its own, so that the reset test has something to take away.
  openProgram({ profiles: [output('Hall'), output('Stage', { styleOverrides: { text: { fontSize: 60 } } })] })
  await show(<ProfileManager />)
})
afterEach(closeEditor)

const names = () => held().profiles.map(({ name }) => name)
/**
 * Takes the first match in document order. The exclamation mark only quiets the type checker: if
 * no element has the text, the click in choose throws and the test fails there.
 */
const find = (selector: string, text: string) =>
  [...document.querySelectorAll<HTMLElement>(selector)].find((found) => found.textContent?.includes(text))!
const choose = (selector: string, text: string) => act(async () => find(selector, text).click())
const dialogButton = (text: string) => choose('.ant-modal-footer button', text)
/**
 * A closed modal may stay in the document with display: none on its wrapper, so finding the
 * wrapper is not enough.
 */
const isDialogOpen = () => document.querySelector('.ant-modal-wrap:not([style*="display: none"])') !== null

async function openMenu(entry: string) {
  await press('Action')
  await choose('[role="menuitem"]', entry)
}

test('a new output takes its size from a display, and needs a name', async () => {
  await press('Add screen profile')
  expect(field('Profile Name')?.value).toBe('Screen 3')
  await choose('[aria-label="Connected Displays"] button', 'Display 1')
  expect([field('Width')?.value, field('Height')?.value]).toEqual(['1280', '800'])
  // The size fits, but there it would cover the editor.
  const offered = [...document.querySelectorAll('[aria-label="Connected Displays"] button[aria-pressed]')]
  // The pattern takes the leading digit and, if there is a closing bracket, everything up to the
  // last one. Display 2 has no bracket, hence undefined. The order counts too: display 2 is
  // offered before the one in use.
  expect(offered.map((row) => /^(\d)(.*\))?/.exec(row.textContent)?.slice(1))).toEqual([
    ['2', undefined],
    ['1', 'Display 1 (the one you are using)'],
  ])
  // Display 1 has the size just taken over, yet its row must not be called a match, because the
  // operator is working on it.
  expect(offered[1].textContent).not.toContain('Match')
  const scaled = find('[aria-label="Connected Displays"] button', 'Display 2')
  expect(scaled.textContent).toContain('1920 × 1080 Scale 150%, logical 1280×720')

  // An ordinary and a full-width space: a name of blanks counts as no name, so nothing is added
  // and the dialog stays open.
  await type('Profile Name', ' 　')
  await dialogButton('Add')
  expect([names(), isDialogOpen()]).toEqual([['Hall', 'Stage'], true])
  await type('Profile Name', 'Lobby')
  await dialogButton('Add')
  expect(held().profiles[2]).toMatchObject({ name: 'Lobby', canvasWidth: 1280, canvasHeight: 800 })
  expect(held().activeProfileId).toBeNull()
  // It also opens there.
  expect(held().displayAssignments).toEqual({ [held().profiles[2].id]: 1 })
})

test('an emptied size keeps the one before', async () => {
  await press('Add screen profile')
  await choose('[aria-label="Connected Displays"] button', 'Display 1')
  // Both an empty field and a zero fall back to the 1280×800 taken from the display.
  await type('Width', '')
  await type('Height', '0')
  await dialogButton('Add')
  expect(held().profiles[2]).toMatchObject({ canvasWidth: 1280, canvasHeight: 800 })
})

test('styles are reset at once, also when the dialog is left with Escape', async () => {
  await choose('[role="tab"]', 'Stage')
  await openMenu('Edit')
  await press('Clear All Styles')
  await choose('.ant-popconfirm-buttons button', 'Clear All')
  expect(held().profiles[1].styleOverrides).toBeUndefined()
  await type('Profile Name', 'Other')
  // The overrides are gone by now, but the name typed after that is dropped with the dialog.
  await act(async () => pressEscape())
  expect(names()).toEqual(['Hall', 'Stage'])
})

test('the chosen output is copied, and deleted after a question', async () => {
  await choose('[role="tab"]', 'Hall')
  await openMenu('Copy')
  // The copy stands right after its source, not at the end, and Hall stays the chosen one: the
  // deletion below hits Hall and not its copy.
  expect(names()).toEqual(['Hall', 'Hall (副本)', 'Stage'])
  await openMenu('Delete')
  expect(names()).toHaveLength(3)
  await dialogButton('Delete')
  expect([names(), held().activeProfileId]).toEqual([['Hall (副本)', 'Stage'], null])
  // The menu button belongs to the chosen tab. With null chosen there is no such tab, and so no
  // button.
  expect(button('Action')).toBeUndefined()
})
