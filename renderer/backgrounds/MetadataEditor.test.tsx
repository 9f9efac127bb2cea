// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BackgroundResource, StylePreset } from '../../bridge/records'
import { notice, openProgram } from '../program/samples.fixture'
import { closeEditor, field, press, show, type } from '../ui/form.fixture'
import { MetadataEditor } from './MetadataEditor'

/**
 * At run time just the fields given here exist; the cast hides that the others, such as metadata,
 * are undefined.
 */
const background = (id: string) =>
  ({ id, type: 'image', filename: `${id}.jpg`, localPath: '', source: 'user' }) as BackgroundResource
const [lake, hill] = [background('lake'), background('hill')]

beforeEach(() => {
  // Whatever property is read from church is an async function that gives an empty list, so
  // components can call its methods without a stub for each.
  vi.stubGlobal('church', new Proxy({}, { get: () => async () => [] }))
})
afterEach(closeEditor)

test('a save that takes its time closes only the background that it was for', async () => {
  // Holds the resolver of the latest save. It is replaced when onSave is called and does nothing
  // before that.
  let answer = (_isStored: boolean) => {}
  const onClose = vi.fn()
  const callbacks = {
    onClose,
    onSave: () =>
      new Promise<boolean>((resolve) => {
        answer = resolve
      }),
  }
  await show(<MetadataEditor open resource={lake} {...callbacks} />)
  await press('Save')
  await show(<MetadataEditor open={false} resource={null} {...callbacks} />)
  await show(<MetadataEditor open resource={hill} {...callbacks} />)
  await type('English Name', 'Hill')
  // Hill has not been saved yet, so this still answers the save of lake while hill is open.
  // Closing the dialog now would lose the typed name.
  await act(async () => answer(true))
  expect(onClose).not.toHaveBeenCalled()
  expect(field('English Name')?.value).toBe('Hill')

  // This save belongs to hill, so its answer does close the dialog.
  await press('Save')
  await act(async () => answer(true))
  expect(onClose).toHaveBeenCalledOnce()
})

test('the preset that is selected stays so while others come and go', async () => {
  const preset = (id: string, isDefault = false) =>
    ({ id, name: id, isDefault, styleConfig: {} }) as StylePreset
  const selectedOf = async (...stylePresets: StylePreset[]) => {
    const callbacks = { onClose: () => {}, onSave: async () => true }
    await show(<MetadataEditor open resource={lake} stylePresets={stylePresets} {...callbacks} />)
    return document.querySelector('fieldset [aria-pressed="true"]')?.textContent
  }
  // The steps build on each other. At first the default, two, is taken. Then new is the default,
  // yet two stays selected and merely loses its star. Once two is gone, the default takes over.
  // Without presets no fieldset is drawn, hence undefined.
  expect(await selectedOf(preset('one'), preset('two', true))).toBe('two ★')
  expect(await selectedOf(preset('one'), preset('two'), preset('new', true))).toBe('two')
  expect(await selectedOf(preset('one'), preset('new', true))).toBe('new ★')
  expect(await selectedOf()).toBeUndefined()
})

test('before a picture goes, one hears of the items that show it, also from their own copy of it', async () => {
  const copy = { type: 'image', path: '/unpacked/lake.jpg', resourceId: 'lake' } as const
  // Item a shows a file at a path of its own and is found through its resourceId, which gives the
  // count of 1 below.
  openProgram({ program: [{ ...notice('a'), style: { background: copy } }, notice('b')] })
  await show(<MetadataEditor open resource={lake} onClose={() => {}} onSave={async () => true} />)
  await press('Delete')
  expect(document.querySelector('[role="tooltip"]')?.textContent).toContain('use it: 1.')
})
