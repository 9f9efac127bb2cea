/*
 * Checks which preset is chosen for a canvas and what laying one over a style changes. The presets
 * come from one small factory, so the cases differ just in size, default mark and layout.
 */
import { expect, test } from 'vitest'
import type { StylePreset } from '../../../bridge/records'
import { DEFAULT_STYLE, DEFAULT_TEXT_STYLE, DEFAULT_TRANSITION } from '../../program/style'
import { applyPreset, findBestPreset } from './presets'

/**
 * The type and path in the background are planted: applyPreset must not let them through. The cast
 * is there to get them into the config.
 */
const preset = (id: string, canvasWidth: number, canvasHeight: number, isDefault = false): StylePreset => ({
  id,
  name: id,
  canvasWidth,
  canvasHeight,
  isDefault,
  styleConfig: {
    background: { overlay: 30, type: 'color', path: 'x' } as StylePreset['styleConfig']['background'],
    text: { fontSize: 64 },
  },
})

// For the nearest shape, 1920/1080 is about 1.78: 1024/768 is 0.44 away and 1920/1200 only 0.18,
// so b wins. The two equals are both at distance 0, and the stable sort keeps their order.
test.each([
  [
    'a default of the same shape before an exact other',
    [preset('a', 1920, 1080), preset('b', 1280, 720, true)],
    'b',
  ],
  ['the exact default', [preset('a', 1280, 720, true), preset('b', 1920, 1080, true)], 'b'],
  ['the nearest shape when none is default', [preset('a', 1024, 768), preset('b', 1920, 1200)], 'b'],
  ['the earlier of equals', [preset('a', 1280, 720), preset('b', 640, 360)], 'a'],
  ['none of none', [], undefined],
])('the best preset for a canvas of 1920 by 1080: %s', (_name, presets, id) => {
  expect(findBestPreset(presets, { width: 1920, height: 1080 })?.id).toBe(id)
})

const CANVAS = { width: 1920, height: 1080 }

test('a preset changes how a background looks, never which one it is', () => {
  const background = { type: 'image', path: 'image/lake.jpg', resourceId: 'lake' } as const
  const style = applyPreset(
    { ...DEFAULT_STYLE, transition: undefined },
    preset('a', 1, 1),
    CANVAS,
    background,
  )
  expect(style).toMatchObject({ background: { ...background, overlay: 30 }, transition: DEFAULT_TRANSITION })
  expect(style.text).toEqual({ ...DEFAULT_TEXT_STYLE, fontSize: 64 })
  // Without a background there is nothing to tone, so null stays null.
  expect(applyPreset(DEFAULT_STYLE, preset('a', 1, 1), CANVAS).background).toBeNull()
})

// The paddings 187 and 762 leave only 75 of 1024 for text. With 411 there are 426 left.
test.each([
  ['a larger canvas leaves room for text', 1920, 1080, 411],
  ['that very size counts as it is', 1024, 768, 762],
])('on a small output a preset for %s', (_name, width, height, expected) => {
  const beside = preset('a', width, height)
  const layout = { paddingLeft: 187, paddingRight: 762 }
  const style = applyPreset(
    DEFAULT_STYLE,
    { ...beside, styleConfig: { ...beside.styleConfig, layout } },
    { width: 1024, height: 768 },
  )
  expect(style.layout.paddingRight).toBe(expected)
})
