import { describe, expect, test } from 'vitest'
import type { ProjectionProfile, StyleOverrides } from '../../bridge/records/program'
import type { BackgroundConfig, PartialSlideStyle, SlideStyle } from '../../bridge/records/style'
import {
  applySectionStyle,
  computeEffectiveSlideStyle,
  computeStyleDelta,
  DEFAULT_STYLE,
  DEFAULT_TRANSITION,
  mergeStyleOverride,
  withBibleDefaultAlignment,
} from './style'

const picture: BackgroundConfig = { type: 'image', path: 'sky.jpg', glass: true, glassOpacity: 20 }
const film: BackgroundConfig = { type: 'video', path: 'sea.mp4' }
const panel: BackgroundConfig = { glass: true, glassOpacity: 40 }
const withBackground = (background: BackgroundConfig | null): SlideStyle => ({ ...DEFAULT_STYLE, background })
const stage = (styleOverrides: StyleOverrides): ProjectionProfile => ({
  id: 'stage',
  name: 'Stage',
  canvasWidth: 1920,
  canvasHeight: 1080,
  styleOverrides,
})

describe('the background of an item on an output', () => {
  test.each<[string, BackgroundConfig | null, PartialSlideStyle | undefined, StyleOverrides | null, unknown]>(
    [
      ['the item inherits with null', picture, { background: null }, null, picture],
      ['the item replaces it, panel and all', picture, { background: film }, null, film],
      ['the item adjusts the panel only', picture, { background: panel }, null, { ...picture, ...panel }],
      ['the output takes it away', picture, undefined, { background: null }, null],
      [
        'the output adjusts the panel only',
        picture,
        undefined,
        { background: panel },
        { ...picture, ...panel },
      ],
      ['a panel over nothing stands alone', null, undefined, { background: panel }, panel],
      [
        'the output brings one back for this item',
        picture,
        undefined,
        { background: null, slideOverrides: { a: { background: film }, b: {} } },
        film,
      ],
    ],
  )('%s', (_name, base, itemStyle, overrides, expected) => {
    const profile = overrides && stage(overrides)
    const style = computeEffectiveSlideStyle(withBackground(base), itemStyle, profile, 'a')
    expect(style.background).toEqual(expected)
  })

  test.each([
    ['null takes it away', { background: null }, null],
    ['a panel alone replaces it whole', { background: panel }, panel],
    ['a missing one inherits', { text: { fontSize: 9 } }, picture],
  ])('in a section %s', (_name, sectionStyle, expected) => {
    expect(applySectionStyle(withBackground(picture), sectionStyle).background).toEqual(expected)
  })
})

test('an undefined field inherits instead of erasing', () => {
  const style = mergeStyleOverride(DEFAULT_STYLE, { text: { fontSize: 60, color: undefined } })
  expect(style.text).toEqual({ ...DEFAULT_STYLE.text, fontSize: 60 })
})

test('a default style without a transition gets one as soon as a level has a style', () => {
  const { transition: _, ...old } = DEFAULT_STYLE
  expect(computeEffectiveSlideStyle(old, undefined, null, 'a').transition).toBeUndefined()
  expect(computeEffectiveSlideStyle(old, {}, null, 'a').transition).toEqual(DEFAULT_TRANSITION)
})

describe('the stored difference', () => {
  const base = withBibleDefaultAlignment(withBackground(picture))
  const textShadow = { ...DEFAULT_STYLE.text.textShadow, blur: 9 }
  test.each<[string, SlideStyle, PartialSlideStyle]>([
    ['of an unchanged style is empty', structuredClone(base), {}],
    ['says that the background went', { ...base, background: null }, { background: null }],
    ['holds a shadow whole', { ...base, text: { ...base.text, textShadow } }, { text: { textShadow } }],
    [
      'holds changed fields only',
      { ...base, layout: { ...base.layout, horizontalAlign: 'right' }, transition: undefined },
      { layout: { horizontalAlign: 'right' } },
    ],
  ])('%s', (_name, edited, expected) => {
    const delta = computeStyleDelta(edited, base)
    expect(delta).toStrictEqual(expected)
    expect(mergeStyleOverride(base, delta)).toMatchObject(JSON.parse(JSON.stringify(edited)))
  })
})
