/*
 * Checks two calculations on paddings: how a linked glass panel follows the text when the layout
 * changes, and which paddings a background's safe zone asks for. The first group runs withLayout
 * on the default style and compares the whole result, so an unexpected change elsewhere in the
 * style fails too. The second runs recommendedPadding on a canvas of 1920 by 1080.
 */
import { expect, test } from 'vitest'
import type { BackgroundResource, ResourceMetadata } from '../../../bridge/records/resources'
import type { BackgroundConfig, SlideStyle } from '../../../bridge/records/style'
import { DEFAULT_LAYOUT, DEFAULT_STYLE } from '../../program/style'
import { recommendedPadding, withLayout } from './padding'

const glass: BackgroundConfig = { type: 'color', color: '#000000', glass: true }

// The last column holds only the margins that must change. Left goes from its own 5 to 15, while
// right starts from the default margin.
test.each([
  ['moves with the text', glass, { paddingTop: 100 }, { glassMarginTop: 72 }],
  ['stops at the edge of the page', glass, { paddingTop: 0 }, { glassMarginTop: 0 }],
  [
    'moves at each side from where it stands',
    { ...glass, glassMarginLeft: 5 },
    { paddingLeft: 74, paddingRight: 60 },
    { glassMarginLeft: 15, glassMarginRight: 16 },
  ],
  ['stays when only the alignment changes', glass, { verticalAlign: 'top' as const }, {}],
  ['stays when it is not linked', { ...glass, glassMarginLinked: false }, { paddingTop: 100 }, {}],
  ['stays when it is off', { ...glass, glass: false }, { paddingTop: 100 }, {}],
])('a glass panel %s', (_name, background, changes, margins) => {
  expect(withLayout({ ...DEFAULT_STYLE, background }, changes)).toEqual({
    ...DEFAULT_STYLE,
    layout: { ...DEFAULT_LAYOUT, ...changes },
    background: { ...background, ...margins },
  })
})

test('a glass panel ends where the whole number puts it, whatever was passed while typing', () => {
  const start: SlideStyle = { ...DEFAULT_STYLE, background: glass }
  // Every step is measured from start. Measured from the step before, the panel would be held at 0
  // by the 1 and then carried on to 99 instead of 72.
  const typed = [1, 10, 100].reduce((style, paddingTop) => withLayout(style, { paddingTop }, start), start)
  expect(typed.background).toEqual({ ...glass, glassMarginTop: 72 })
})

const pictureOf = (width: number, height: number, top: string, left: string) =>
  ({
    width,
    height,
    metadata: { contentArea: { safeZone: { top, left, right: '0%', bottom: '0%' } } } as ResourceMetadata,
  }) satisfies Partial<BackgroundResource>

// The square picture is scaled by 1.92 to 1920 by 1920 and loses 420 at the top: 30% is 576, less
// 420 gives 156. With 10% it is 192 - 420, which is raised to 0.
test.each([
  ['a picture of the same shape', pictureOf(1920, 1080, '10%', '5%'), [108, 96]],
  ['a picture that loses its top and bottom', pictureOf(1000, 1000, '30%', '10%'), [156, 192]],
  ['an area that begins in what is lost', pictureOf(1000, 1000, '10%', '10%'), [0, 192]],
  ['a picture of unknown size', pictureOf(0, 0, '10%', '10%'), [undefined, undefined]],
])('the text keeps to the calm area of %s', (_name, resource, expected) => {
  const padding = recommendedPadding(resource, { width: 1920, height: 1080 })
  expect([padding?.paddingTop, padding?.paddingLeft]).toEqual(expected)
})
