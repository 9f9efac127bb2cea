/*
 * Checks how the dialog for an output turns into a profile and back, and when the count of
 * Scripture screens appears. A new profile leaves out what wasn't chosen, while an edit writes the
 * teleprompter in full and leaves the styles alone.
 */
import { describe, expect, test } from 'vitest'
import { bible, notice, output, screens } from '../../program/samples.fixture'
import { STYLE_TEMPLATES } from '../../program/style-templates'
import { getFrameBadge } from './frame-badge'
import { canvasOf, createForm, formOf, newProfileOf, profileChangesOf } from './profile-form'

const separator = '─── 下一段 ───'

describe('a new output', () => {
  // The name begins with a full-width space, which `trim` removes like an ordinary one.
  test('has only what was asked for', () => {
    expect(newProfileOf(createForm('　主堂 '))).toEqual({
      name: '主堂',
      canvasWidth: 1920,
      canvasHeight: 1080,
    })
  })

  test('can start with a template and a teleprompter', () => {
    const form = { ...createForm('Stage'), styleTemplateId: 'bold', teleprompterEnabled: true }
    expect(newProfileOf(form)).toMatchObject({
      styleOverrides: STYLE_TEMPLATES.find(({ id }) => id === 'bold')!.style,
      teleprompterConfig: { enabled: true, previewLines: 2, previewOpacity: 50, separator },
    })
  })
})

// `enabled: false` has to be written out, or an edit could never switch a teleprompter off.
// `styleOverrides` must be missing from the changes.
test('an edit keeps the styles and always says whether the teleprompter is on', () => {
  const form = formOf(output('Stage', { styleOverrides: { text: { fontSize: 60 } } }))
  expect(profileChangesOf(form)).toEqual({
    name: 'Stage',
    canvasWidth: 1024,
    canvasHeight: 768,
    teleprompterConfig: { enabled: false, previewLines: 2, previewOpacity: 50, separator },
  })
})

// Both sides have to match: 1280 by 720 has the shape of preset 0 but not its size, and gives
// null.
test.each([
  [1920, 1080, 0],
  [2560, 1080, 3],
  [1280, 720, null],
])('%i by %i is preset %o', (width, height, presetIndex) => {
  expect(canvasOf(width, height).presetIndex).toBe(presetIndex)
})

// The index counts from zero and the badge from one, so index 1 of five screens reads '2/5'. The
// screens belong to one output, hence no count for the stage.
test.each([
  ['Scripture on several screens', bible('a', { hall: screens(5, 1) }), 'hall', '2/5'],
  ['Scripture on one screen', bible('a', { hall: screens(1) }), 'hall', undefined],
  ['another output', bible('a', { hall: screens(5) }), 'stage', undefined],
  ['another kind', notice('a'), 'hall', undefined],
])('the count of %s', (_name, slide, outputId, badge) => {
  expect(getFrameBadge({ program: [slide], currentIndex: 0 }, outputId)).toBe(badge)
})
