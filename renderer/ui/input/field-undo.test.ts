// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test } from 'vitest'
import { startFieldUndo } from './field-undo'

let name: HTMLInputElement
let notes: HTMLTextAreaElement
let stop: () => void

beforeEach(() => {
  // New elements for each test, so no history of an earlier one can belong to them.
  document.body.innerHTML = '<input value="湖"><textarea></textarea>'
  name = document.querySelector('input')!
  notes = document.querySelector('textarea')!
  stop = startFieldUndo()
})
afterEach(() => stop())

function type(field: HTMLInputElement | HTMLTextAreaElement, text: string, inputType = 'insertText') {
  const event = (name: string) =>
    field.dispatchEvent(new InputEvent(name, { bubbles: true, inputType, data: text }))
  // Has to come before the text changes: it opens the history with the old text. Without it the
  // input event would find no history and note nothing.
  event('beforeinput')
  field.value += text
  event('input')
}

const press = (field: Element, key: string, shiftKey = false) =>
  field.dispatchEvent(
    new KeyboardEvent('keydown', { key, shiftKey, ctrlKey: true, bubbles: true, cancelable: true }),
  )
const texts = () => [name.value, notes.value]

// The space ends a step and "l" begins one that "it" joins, so the notes hold four moments: "",
// "lamp", "lamp " and "lamp lit".
test('the key undoes the field with the cursor, and ends there', () => {
  type(notes, 'lamp')
  type(name, '边')
  type(notes, ' ')
  type(notes, 'l')
  type(notes, 'it')
  for (const expected of [
    ['湖边', 'lamp '],
    ['湖边', 'lamp'],
    ['湖边', ''],
    ['湖边', ''],
  ]) {
    // False means that the key was taken from the browser, also on the fourth press, when nothing
    // is left to undo.
    expect(press(notes, 'z')).toBe(false)
    expect(texts()).toEqual(expected)
  }
  press(notes, 'Z', true)
  press(name, 'z')
  expect(texts()).toEqual(['湖', 'lamp'])
  // A change after an undo cuts off what could be redone, so the redo key finds nothing after
  // "lamp!".
  type(notes, '!', 'insertFromPaste')
  press(notes, 'y')
  expect(texts()).toEqual(['湖', 'lamp!'])
})

test('another item’s words don’t come back', () => {
  type(name, '边')
  // Set without any event, so the text no longer matches the current moment, and the history
  // begins anew from here.
  name.value = '山'
  press(name, 'z')
  expect(name.value).toBe('山')
  type(name, '上')
  press(name, 'z')
  expect(name.value).toBe('山')
})
