/*
 * Checks the way from stored metadata to the dialog's form and back, and what a preset or an
 * analysis changes in a form. Every case starts from `loadForm`, so its defaults show wherever the
 * input is silent. Most comparisons name just the fields at stake; the analysis case compares the
 * whole form.
 */
import { expect, test } from 'vitest'
import type { BackgroundResource, ResourceMetadata, StylePreset } from '../../bridge/records'
import { loadForm, takeAnalysis, takePreset, toMetadata } from './metadata-form'

/**
 * The two dots in the name show that only the last ending is cut off.
 */
const resource = (metadata?: Partial<ResourceMetadata>) =>
  ({ filename: 'cross_1a2b.final.jpg', season: 'lent', metadata }) as BackgroundResource

test('a background that nothing is known of begins with its file name and the usual values', () => {
  expect(loadForm(resource())).toMatchObject({
    nameZh: 'cross_1a2b.final',
    season: 'lent',
    overallScore: 5,
    overlay: { recommended: true, opacity: 30, brightness: 0 },
    safeZone: { top: 15, right: 10, bottom: 15, left: 10 },
    textColors: [{ hex: '#FFFFFF' }, { hex: '#F0F0F0' }, { hex: '#FFD700' }, { hex: '#CCCCCC' }],
  })
})

test('what is loaded is saved in the same measures', () => {
  const stored = {
    keywordsEn: ['calm'],
    overlayConfig: { recommended: false, color: '#112233', opacity: 0.45, brightnessAdjust: -5 },
    contentArea: {
      safeZone: { top: '12.7%', right: 'wide', bottom: '0%', left: '9%' },
      recommendedPlacement: 'x',
    },
    recommendedGlass: { recommended: true, marginTop: 24 },
  } as unknown as ResourceMetadata
  // Opacity goes 0.45 to 45 and back. '12.7%' loses its fraction, 'wide' has no number and becomes
  // the usual 10%, and '0%' survives as a real value. The missing glass blur is filled with 10.
  expect(toMetadata(loadForm(resource(stored)))).toMatchObject({
    keywordsEn: ['calm'],
    season: 'lent',
    overlayConfig: { ...stored.overlayConfig, blurRecommend: 0 },
    contentArea: { safeZone: { top: '12%', right: '10%', bottom: '0%', left: '9%' } },
    recommendedGlass: { recommended: true, marginTop: 24, blur: 10 },
    metadataSource: 'manual',
  })
})

test.each([
  [
    { background: { brightness: 130, overlay: 95, blur: 3.6 } },
    { overlay: { brightness: 30, opacity: 80, blur: 4, color: '#000000' } },
  ],
  [{ background: { brightness: 20 } }, { overlay: { brightness: -50, opacity: 30 } }],
  [
    { text: { color: '#abcdef', textShadow: { enabled: true } }, layout: { verticalAlign: 'top' } },
    {
      textColors: [{ hex: '#abcdef' }, { hex: '#abcdef' }, { hex: '#FFD700' }, { hex: '#CCCCCC' }],
      textStyle: { verticalAlign: 'top', horizontalAlign: 'center', shadow: { enabled: true, blur: 4 } },
    },
  ],
])('the preset %o is shown within the ranges of the dialog', (styleConfig, expected) => {
  // Brightness 130 becomes 30, while 20 would be -80 and stops at -50; overlay 95 stops at 80, and
  // blur 3.6 rounds to 4.
  expect(takePreset(loadForm(resource()), { styleConfig } as StylePreset)).toMatchObject(expected)
})

test('an analysis leaves season, glass and letters alone', () => {
  const before = loadForm(resource())
  const after = takeAnalysis(before, {
    ...toMetadata(before),
    nameZh: '十字架',
    contentArea: { safeZone: { top: '5%', right: '', bottom: '30%', left: '8%' }, recommendedPlacement: '' },
  })
  // The empty right side falls back to 10. `toEqual` also catches a field changed by mistake.
  expect(after).toEqual({
    ...before,
    nameZh: '十字架',
    safeZone: { top: 5, right: 10, bottom: 30, left: 8 },
  })
})
