import { App } from 'antd'
import { act, type ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { vi } from 'vitest'
import i18n from '../texts'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

let root: Root | undefined

/** Puts an editor on screen in English, or shows the one there with other properties. */
export async function show(editor: ReactNode) {
  if (!root) {
    await i18n.changeLanguage('en')
    document.body.innerHTML = '<div id="editor"></div>'
    root = createRoot(document.getElementById('editor')!)
  }
  const shown = root
  await act(async () => shown.render(<App>{editor}</App>))
  // What the editor asks for at first is answered by now.
  await act(async () => {})
}

export async function closeEditor() {
  await act(async () => root?.unmount())
  root = undefined
}

/** The text field with that label. */
export function field(label: string) {
  const found = [...document.querySelectorAll('label')].find(({ textContent }) => textContent === label)
  return document.getElementById(found?.htmlFor ?? '') as HTMLInputElement | HTMLTextAreaElement | null
}

export function button(text: string) {
  return [...document.querySelectorAll('button')].find(
    (found) => found.textContent === text || found.getAttribute('aria-label') === text,
  )
}

export const press = (text: string) => act(async () => button(text)!.click())

export async function type(label: string, text: string) {
  const element = field(label)!
  const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(element), 'value')!
  await act(async () => {
    set!.call(element, text)
    element.dispatchEvent(new Event('input', { bubbles: true }))
  })
}
