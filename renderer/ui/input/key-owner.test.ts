// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { appendDigitToBuffer, clearGlobalNumberBuffer } from './digit-buffer'
import { startFocusRules } from './focus-rules'
import { isKeyTaken, pressFromScreen } from './key-owner'

afterEach(() => {
  document.body.innerHTML = ''
  // The buffer belongs to the module, and a digit left in it would change who gets Enter in the
  // next test.
  clearGlobalNumberBuffer()
})

const ALL = [' ', 'Enter', 'ArrowUp', 'ArrowRight', 'Home', '5', 'z']
const PRESSES = [' ', 'Enter']
const STEPS = ['ArrowUp', 'ArrowRight', 'Home']

/** Puts the focus on the element marked with `x`, and answers which keys it keeps from the window. */
function keptKeys(html: string, keys = ALL): string[] {
  // Only the first " x" is replaced, so no attribute before the mark may begin with that letter.
  // The tabindex lets list entries and plain blocks take the focus too.
  document.body.innerHTML = html.replace(' x', ' id="x" tabindex="0"')
  const focused = document.querySelector<HTMLElement>('#x') ?? document.body
  focused.focus()
  // With an empty list of keys this only builds the page and sets the focus, which some tests
  // below use.
  return keys.filter((key) => {
    let isTaken: boolean | undefined
    const listener = (event: KeyboardEvent) => {
      isTaken = isKeyTaken(event)
    }
    // Listens while the event bubbles, so whatever the page has done with the key is already known
    // here.
    window.addEventListener('keydown', listener, { once: true })
    focused.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    return isTaken
  })
}

// An empty text field gives up the arrows but keeps Home. An empty number keeps the arrows too,
// since they change its value.
test.each([
  ['nothing', '<main></main>', []],
  ['a row of the running order', '<li x>1</li>', []],
  ['a text field', '<input x value="a">', ALL],
  ['a text area', '<textarea x>a</textarea>', ALL],
  ['an empty text field', '<input x>', ALL.filter((key) => !key.startsWith('Arrow'))],
  ['an empty number', '<input role="spinbutton" x>', ALL],
  ['rich text', '<div contenteditable="true" x></div>', ALL],
  ['a button', '<button x>+</button>', PRESSES],
  ['a switch', '<button role="switch" x></button>', PRESSES],
  ['a slider', '<div role="slider" x></div>', [...PRESSES, ...STEPS]],
  ['a tab', '<div role="tablist"><button role="tab" x></button></div>', [...PRESSES, ...STEPS]],
  ['an entry of an open menu', '<ul role="menu"><li role="menuitem" x></li></ul>', ALL],
  ['a button in a dialog', '<div aria-modal="true"><button x></button></div>', ALL],
  ['nothing, behind an open dialog', '<div aria-modal="true"></div>', ALL],
  ['nothing, after a dialog', '<div style="display: none"><div aria-modal="true"></div></div>', []],
])('%s keeps its own keys and no others', (_focused, html, kept) => {
  // Brings the expected keys into the order of the full list, as the comparison minds the order.
  expect(keptKeys(html)).toEqual(ALL.filter((key) => kept.includes(key)))
})

test.each([
  '<input x>',
  '<textarea x>a</textarea>',
  '<input role="combobox" aria-expanded="true" x>',
  '<div aria-modal="true"><button x></button></div>',
])('a remote control reaches the window past %s', (html) => {
  // Page keys are decided before focus and dialogs are looked at; only a word still being composed
  // would keep them.
  expect(keptKeys(html, ['PageDown'])).toEqual([])
})

test('a key pressed at a screen is nobody’s here, whatever is open', () => {
  keptKeys('<div aria-modal="true"><input x value="a"></div>', [])
  const listener = vi.fn(isKeyTaken)
  window.addEventListener('keydown', listener, { once: true })
  // The event is remembered as one from a screen before it is sent, and that is checked ahead of
  // the open dialog and the field.
  pressFromScreen({ key: 'ArrowDown' })
  expect(listener).toHaveReturnedWith(false)
})

test('what has acted on a key keeps it', () => {
  // The body hears the key before the window does. The entry alone would not have kept this arrow.
  document.body.addEventListener('keydown', (event) => event.preventDefault(), { once: true })
  expect(keptKeys('<li x></li>', ['ArrowDown'])).toEqual(['ArrowDown'])
})

test('Enter after a typed number is a jump, also while a button has the focus', () => {
  // With "3" in the buffer, Enter no longer counts as a press of the button, while Space still
  // does.
  appendDigitToBuffer('3')
  expect(keptKeys('<button x></button>')).toEqual([' '])
})

test.each([
  ['a button', '<button x></button>', false],
  ['a tick', '<input type="checkbox" x>', false],
  ['a list that has closed again', '<input role="combobox" aria-expanded="false" x>', false],
  ['an open list', '<input role="combobox" aria-expanded="true" x>', true],
  ['a text field', '<input x>', true],
  ['a button in a dialog', '<div aria-modal="true"><button x></button></div>', true],
])('a click leaves the focus on %s: %#', (_name, html, stays) => {
  // The focus is given up in a timeout, so the clock must be a fake one before anything is
  // scheduled.
  vi.useFakeTimers()
  const stop = startFocusRules()
  window.dispatchEvent(new Event('pointerdown'))
  // The focus moves between pointer down and up, as with a real click. Nothing is released until
  // the pointer is up.
  keptKeys(html, [])
  window.dispatchEvent(new Event('pointerup'))
  vi.runAllTimers()
  expect(document.activeElement?.id === 'x').toBe(stays)

  // A key press ends the time of the mouse, so the same focus now counts as reached with the
  // keyboard and stays in every row.
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab' }))
  keptKeys(html, [])
  vi.runAllTimers()
  expect(document.activeElement?.id).toBe('x')
  stop()
  vi.useRealTimers()
})

test.each([
  ['a number beside the service', '<input role="spinbutton" x>', false],
  ['a number in a dialog', '<div aria-modal="true"><input role="spinbutton" x></div>', true],
  ['a text', '<input x>', true],
])('Enter ends the typing of %s: %#', (_name, html, stays) => {
  const stop = startFocusRules()
  // No pointer was used here, so only the rule for confirmed numbers can take the focus away. It
  // does so during the key event, and no timers have to run.
  keptKeys(html, ['Enter'])
  expect(document.activeElement?.id === 'x').toBe(stays)
  stop()
})
