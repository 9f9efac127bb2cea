// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import type { WorkingCopy } from '../../../bridge/records'
import { held, notice, openProgram, song } from '../../program/samples'
import { changeDraft } from '../items/form-drafts'
import { useFileState } from './file-state'
import { startFromTemplate, startNewProgram } from './new-program'

let aside: [copy: WorkingCopy, isOffered: boolean][]

beforeEach(() => {
  aside = []
  vi.stubGlobal('workingCopy', { setAside: (...program: (typeof aside)[number]) => aside.push(program) })
  useFileState.setState({ setAside: null })
})

test('a running order laid out for a newcomer is not saved over the file that was open', () => {
  openProgram({ program: [song('a', ['1'])], currentFilePath: '/church/easter.qz' })
  startFromTemplate([{ type: 'lyrics', title: '诗歌' }])
  expect(held()).toMatchObject({ program: [{ title: '诗歌' }], currentFilePath: null, isDirty: true })
})

const places = [{ ...notice('a'), placeholder: true }]

test.each([
  ['nothing', {}, undefined],
  ['a saved programme', { program: [notice('a')] }, false],
  ['one with changes', { program: [notice('a')], isDirty: true }, true],
  ['one that was emptied', { program: [], currentFilePath: '/a.qz', isDirty: true }, true],
  ['the places of a template', { program: places, isDirty: true }, false],
  ['the places of a template in a file', { program: places, currentFilePath: '/a.qz', isDirty: true }, true],
  ['words in a form', { program: [notice('a')] }, true, 'new lyrics'],
  ['words that were left in an edit', { program: [notice('a')] }, false, 'a'],
])('of %s that has to make room', (_name, state, isOffered, form?: string) => {
  const { mark } = openProgram(state)
  if (form) changeDraft(form, () => ({ fields: { title: 'Lamp' } }))
  startNewProgram()
  expect(aside.map(([copy, offered]) => [copy.mark, offered])).toEqual(
    isOffered === undefined ? [] : [[mark, isOffered]],
  )
  expect(useFileState.getState().setAside?.mark).toBe(isOffered ? mark : undefined)
  expect(held().mark).not.toBe(mark)
})
