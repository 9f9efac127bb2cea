/*
 * Builds the HTML of the approval page: the form, the message after success and the message of a
 * refusal. The functions keep no state and decide nothing about the sign-in; the routes pass in
 * the texts, values and errors. Each one escapes what it is given and wraps the result with
 * layout.
 */
import { escapeText, layout } from '../page'
import type { DevicePageTexts } from './device-page-texts'

export interface FormState {
  readonly code: string
  /** Shows that the program has sent the person here. */
  readonly key: string
  readonly email: string
  readonly name: string
  /**
   * Only shapes the form and grants nothing: when the form is posted, the route checks code and
   * key again.
   */
  readonly needsPassword: boolean
  /** of somebody new; absent where everybody may have an account */
  readonly invitation?: string
  /**
   * The order of the keys matters, since the first one gets the cursor.
   */
  readonly errors: Readonly<Partial<Record<FieldName, string>>>
}

type FieldName = 'code' | 'email' | 'name' | 'password' | 'invitation'

export function approvalForm(texts: DevicePageTexts, form: FormState): string {
  const { code, key, email, name, needsPassword, invitation, errors } = form
  // In the order in which empty fields are offered the cursor. 'none' is never shown; it only
  // makes the password count as filled when it isn't asked for. With code, email and name filled
  // and a password needed, the cursor lands in the password field. The invitation gets it only
  // through an error.
  const values = { code, email, name, password: needsPassword ? '' : 'none' }
  // The first thing that still needs the person gets the cursor.
  const focus =
    (Object.keys(errors) as FieldName[])[0] ??
    (Object.keys(values) as (keyof typeof values)[]).find((id) => !values[id])

  // The id also serves as the input's name, so it is the key under which the route reads the
  // posted value. The attributes go in unescaped and must never contain a person's input.
  const field = (id: FieldName, value: string, attributes: string) => {
    const error = errors[id]
    return `
      <label for="${id}">${escapeText(texts[id])}</label>
      <input id="${id}" name="${id}" value="${escapeText(value)}" ${attributes}
        ${focus === id ? 'autofocus' : ''} ${error ? `aria-invalid="true" aria-describedby="${id}-error"` : ''}>
      ${error ? `<p class="error" id="${id}-error" role="alert">${escapeText(error)}</p>` : ''}`
  }

  return layout(
    texts,
    `<p class="dim">${escapeText(texts.intro)}</p>
    <form method="post" action="/device">
      <input type="hidden" name="key" value="${escapeText(key)}">
      ${field('code', code, 'required class="code" autocomplete="off" autocapitalize="characters" spellcheck="false" maxlength="20"')}
      ${field('email', email, 'required type="email" autocomplete="email" maxlength="254"')}
      ${field('name', name, `${needsPassword ? '' : 'required'} autocomplete="name" maxlength="60"`)}
      ${needsPassword ? field('password', '', 'required type="password" autocomplete="current-password" maxlength="200"') : ''}
      ${invitation === undefined ? '' : field('invitation', invitation, 'autocomplete="off" autocapitalize="characters" spellcheck="false" maxlength="20"')}
      <button ${focus ? '' : 'autofocus'}>${escapeText(texts.approve)}</button>
    </form>
    <p class="dim note">${escapeText(needsPassword ? texts.passwordNote : texts.note)}</p>`,
  )
}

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

export const refusalMessage = (texts: DevicePageTexts, reason: string): string =>
  layout(texts, `<p class="error" role="alert">${escapeText(reason)}</p>`)
