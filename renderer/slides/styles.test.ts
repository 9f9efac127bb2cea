/*
 * Checks the pure functions that turn stored style records into CSS properties, without drawing
 * anything. Text and layout are mostly tested through `getPageStyles`, which joins the two and
 * derives the title from them. Font lists are matched by pattern, and transitions are asked for
 * one layer state at a time. Defaults are spread into the test data, so each case names just what
 * it changes.
 */
import { expect, test } from 'vitest'
import { DEFAULT_LAYOUT, DEFAULT_TEXT_STYLE, DEFAULT_TRANSITION } from '../program/style'
import { fontFamilyList } from './font-family'
import { getPageStyles, getTextStyles } from './text-styles'
import { getTransitionStyles } from './transition'

test('a page without a style is white on the default places', () => {
  const { layout, title, content } = getPageStyles(undefined, undefined, 1920)
  expect(layout).toEqual({
    paddingTop: 48,
    paddingRight: 64,
    paddingBottom: 48,
    paddingLeft: 64,
    textAlign: 'center',
    justifyContent: 'center',
  })
  expect(content).toMatchObject({ color: '#ffffff', fontSize: 48, lineHeight: 1.6, letterSpacing: 2 })
  expect(content.textShadow).toBe('2px 2px 4px rgba(0, 0, 0, 0.8)')
  // The title is 1.2 times the base size, rounded: 1.2 × 48 = 57.6 becomes 58.
  expect(title).toMatchObject({ fontSize: 58, textAlign: 'center' })
  expect(title).not.toHaveProperty('lineHeight')
})

test('text goes where its layout says', () => {
  const layout = { ...DEFAULT_LAYOUT, horizontalAlign: 'left', verticalAlign: 'bottom' } as const
  // A size of 0 counts as none: the base size falls back to 48, so the title is 58 here too.
  const styles = getPageStyles({ ...DEFAULT_TEXT_STYLE, fontSize: 0 }, layout, 1920)
  expect(styles.layout).toMatchObject({ textAlign: 'left', justifyContent: 'flex-end' })
  expect(styles.title).toMatchObject({ textAlign: 'left', fontSize: 58 })
})

test('a stroke lies under the fill, and a shadow that is off is off', () => {
  const styles = getTextStyles({
    ...DEFAULT_TEXT_STYLE,
    textShadow: { ...DEFAULT_TEXT_STYLE.textShadow, enabled: false },
    textStroke: { enabled: true, color: '#000000', width: 2 },
  })
  expect(styles).toMatchObject({
    textShadow: 'none',
    WebkitTextStroke: '2px #000000',
    paintOrder: 'stroke fill',
  })
})

// The whole name comes first in quotes, since a comma may belong to it; then its parts follow one
// by one, with a generic family such as serif left unquoted. Quotes inside a name are escaped.
test.each([
  ['Microsoft YaHei', /^"Microsoft YaHei", .*"Noto Sans SC Variable".*, sans-serif$/],
  ['KaiTi', /^"KaiTi", "Kaiti SC", /],
  [`O'Hara "x`, /^"O'Hara \\"x", /],
  ['Lato, serif', /^"Lato, serif", "Lato", serif, "Noto/],
  ['Li, 2nd "Xu"', /^"Li, 2nd \\"Xu\\"", "Li", "2nd \\"Xu\\"", "Noto/],
  [undefined, /^"Noto Sans SC Variable"/],
])('the family %s has others behind it', (family, list) => {
  expect(fontFamilyList(family)).toMatch(list)
})

// Slides enter from one side and leave by the other, while zooms use the same scale both ways. A
// type without an entry, like the last one, still fades but has no transform.
test.each([
  ['fade', undefined, undefined],
  ['slide-left', 'translateX(100%)', 'translateX(-100%)'],
  ['slide-right', 'translateX(-100%)', 'translateX(100%)'],
  ['slide-up', 'translateY(100%)', 'translateY(-100%)'],
  ['slide-down', 'translateY(-100%)', 'translateY(100%)'],
  ['zoom-in', 'scale(0.5)', 'scale(0.5)'],
  ['zoom-out', 'scale(1.5)', 'scale(1.5)'],
  ['of another version', undefined, undefined],
])('the transition %s', (type, entering, exiting) => {
  const transition = { ...DEFAULT_TRANSITION, type: type as 'fade' }
  const states = (['entering', 'entered', 'exiting'] as const).map((state) =>
    getTransitionStyles(transition, state),
  )
  expect(states.map((styles) => styles.opacity)).toEqual([0, 1, 0])
  expect([states[0].transform, states[2].transform]).toEqual([entering, exiting])
  // The transform is timed only where there is one; 250ms and ease-out come from the default
  // transition.
  expect(states[1].transition).toBe(
    entering ? 'opacity 250ms ease-out, transform 250ms ease-out' : 'opacity 250ms ease-out',
  )
})

// Switched off and "none" are treated alike: no timing is given, so the result must hold opacity
// and nothing else.
test.each([
  { ...DEFAULT_TRANSITION, enabled: false },
  { ...DEFAULT_TRANSITION, type: 'none' as const },
])('without a transition only the opacity changes', (transition) => {
  expect(getTransitionStyles(transition, 'exiting')).toEqual({ opacity: 0 })
})
