// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test } from 'vitest'
import { closeEditor, show } from '../form.fixture'
import { PasteRules } from './PasteRules'

afterEach(closeEditor)

// Each Chinese line counts six characters, so the sermon has 42,000 and the refused library
// 420,000. The drawing is longer still, at 490,011, yet comes in because its text begins with "<".
test.each([
  ['a title', 'input', '光'.repeat(200), true],
  ['a book for a title', 'input', '光'.repeat(20_000), false],
  ['a sermon', 'textarea', '神就是光。\n'.repeat(7000), true],
  ['a library', 'textarea', '神就是光。\n'.repeat(70_000), false],
  ['a drawing', 'textarea', `<svg>${'<path/>'.repeat(70_000)}</svg>`, true],
])('%s pasted into an <%s>', async (_name, kind, text, comesIn) => {
  const Field = kind as 'input' | 'textarea'
  await show(
    <>
      <PasteRules refusal="Too long" />
      <Field />
    </>,
  )
  // A plain event with a clipboard attached is enough, since the rules read only its target and
  // its text.
  const event = Object.assign(new Event('paste', { bubbles: true, cancelable: true }), {
    clipboardData: { getData: () => text },
  })
  await act(async () => document.querySelector(kind)!.dispatchEvent(event))
  // The rule for line breaks prevents the event too when it rewrites a text, so the samples that
  // come in hold only plain line feeds.
  expect(event.defaultPrevented).toBe(!comesIn)
  expect(document.body.textContent?.includes('Too long')).toBe(!comesIn)
})
