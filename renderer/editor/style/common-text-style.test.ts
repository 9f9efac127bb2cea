/*
 * Checks which text fields several items share, by passing lists of partial styles to
 * commonTextStyle.
 */
import { expect, test } from 'vitest'
import type { TextStyle } from '../../../bridge/records/style'
import { DEFAULT_TEXT_STYLE } from '../../program/style'
import { commonTextStyle } from './common-text-style'

const shadow = DEFAULT_TEXT_STYLE.textShadow

// The second shadow is a copy, so equality has to go by content. toEqual ignores keys set to
// undefined, so fields that nobody sets count as absent.
test.each<[string, (Partial<TextStyle> | undefined)[], Partial<TextStyle>]>([
  [
    'different sizes',
    [
      { fontSize: 48, color: '#fff' },
      { fontSize: 60, color: '#fff' },
    ],
    { color: '#fff' },
  ],
  ['equal shadows', [{ textShadow: shadow }, { textShadow: { ...shadow } }], { textShadow: shadow }],
  ['one without a style of its own', [{ fontSize: 48 }, undefined], {}],
  ['no styles at all', [undefined, undefined], {}],
])('items with %s', (_name, texts, expected) => {
  expect(commonTextStyle(texts)).toEqual(expected)
})
