import { escapeText, layout } from '../page'
import type { DevicePageTexts } from './device-page-texts'

export interface FormState {
  readonly code: string
  /** Shows that the program has sent the person here. */
  readonly key: string
  readonly email: string
  readonly name: string
  readonly errors: { readonly code?: string; readonly email?: string; readonly name?: string }
}

export function approvalForm(texts: DevicePageTexts, { code, key, email, name, errors }: FormState): string {
  // The first thing that still needs the person gets the cursor.
  const focus =
    errors.code || !code ? 'code' : errors.email || !email ? 'email' : errors.name || !name ? 'name' : ''

  const field = (id: 'code' | 'email' | 'name', value: string, attributes: string) => {
    const error = errors[id]
    return `
      <label for="${id}">${escapeText(texts[id])}</label>
      <input id="${id}" name="${id}" value="${escapeText(value)}" required ${attributes}
        ${focus === id ? 'autofocus' : ''} ${error ? `aria-invalid="true" aria-describedby="${id}-error"` : ''}>
      ${error ? `<p class="error" id="${id}-error" role="alert">${escapeText(error)}</p>` : ''}`
  }

  return layout(
    texts,
    `<p class="dim">${escapeText(texts.intro)}</p>
    <form method="post" action="/device">
      <input type="hidden" name="key" value="${escapeText(key)}">
      ${field('code', code, 'class="code" autocomplete="off" autocapitalize="characters" spellcheck="false" maxlength="20"')}
      ${field('email', email, 'type="email" autocomplete="email" maxlength="254"')}
      ${field('name', name, 'autocomplete="name" maxlength="60"')}
      <button ${focus ? '' : 'autofocus'}>${escapeText(texts.approve)}</button>
    </form>
    <p class="dim note">${escapeText(texts.note)}</p>`,
  )
}

/** For an address that doesn't come from the program. */
export const strangerMessage = (texts: DevicePageTexts) =>
  layout(texts, `<p role="alert">${escapeText(texts.openFromProgram)}</p>`)

export function approvedMessage(texts: DevicePageTexts): string {
  return layout(
    texts,
    `<div class="approved" role="status">
      <svg viewBox="0 0 24 24" width="40" height="40" aria-hidden="true"><path d="M4 12.5 9.5 18 20 6.5"/></svg>
      <h2>${escapeText(texts.approvedTitle)}</h2>
      <p class="dim">${escapeText(texts.approvedText)}</p>
    </div>`,
  )
}
