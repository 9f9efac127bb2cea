// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import type { ProgramDocument } from '../../../bridge/records'
import { held, notice, openProgram, song } from '../../program/samples.fixture'
import { closeEditor, press, show } from '../../ui/form.fixture'
import { changeDraft, endEdit, keepWrittenEdit, noteContent } from '../items/form-drafts'
import { goOnEditing, readWorkingCopy, restoreWorkingCopy } from './unsaved-work'
import { useFileOperations } from './use-file-operations'

afterEach(closeEditor)

function SaveAs() {
  const { handleSaveAsClick } = useFileOperations()
  return (
    <button type="button" onClick={handleSaveAsClick}>
      Save as
    </button>
  )
}

const file = '/church/copy.qz'

test.each<[name: string, saved: string | false, meanwhile: () => void, isMissed: boolean, isDirty: boolean]>([
  ['saved', file, () => {}, false, false],
  ['not saved, since the dialog was closed', false, () => {}, true, false],
  ['typed on during the save', file, () => type('half a line'), true, false],
  ['given up during the save', file, giveUp, false, true],
])('words of an open edit that are %s', async (_name, saved, meanwhile, isMissed, isDirty) => {
  const saveProgramAs = vi.fn(async (_programme: ProgramDocument) => {
    meanwhile()
    return saved
  })
  vi.stubGlobal('church', { saveProgramAs, addRecentFile: async () => {}, onEscape: () => {} })
  openProgram({ program: [notice('a')], editingSlideId: 'a', isDirty: false })
  type('half')
  await show(<SaveAs />)
  await press('Save as')
  expect(saveProgramAs.mock.lastCall?.[0].program).toMatchObject([{ content: 'half' }])
  expect(readWorkingCopy()).toMatchObject({ hasLooseWords: isMissed, isDirty })
})

test.each<[name: string, end: () => void, isDirty: boolean]>([
  ['is finished', finish, false],
  ['is given up', giveUp, true],
])(
  'a file has what it needs of an edit that %s after the save, or somebody is asked',
  async (_name, end, isDirty) => {
    vi.stubGlobal('church', {
      saveProgramAs: async () => file,
      addRecentFile: async () => {},
      onEscape: () => {},
    })
    openProgram({ program: [notice('a')], editingSlideId: 'a', isDirty: false })
    type('half')
    await show(<SaveAs />)
    await press('Save as')
    end()
    expect(readWorkingCopy()).toMatchObject({ hasLooseWords: false, isDirty })
  },
)

test('what a file has of an open edit stays there after a crash, too', async () => {
  const saveProgramAs = async () => file
  vi.stubGlobal('church', { saveProgramAs, addRecentFile: async () => {}, onEscape: () => {} })
  openProgram({ program: [notice('a')], editingSlideId: 'a', isDirty: false })
  type('half')
  await show(<SaveAs />)
  await press('Save as')
  const copy = { ...readWorkingCopy(), countdowns: [] }
  openProgram({ program: [notice('a')], isDirty: false })
  expect(readWorkingCopy().drafts).toEqual({})
  restoreWorkingCopy(copy)
  goOnEditing(copy)
  // Its form is there again.
  noteContent('a', { content: 'half' })
  expect(keepWrittenEdit().addTo(held().getProgram()).program).toMatchObject([{ content: 'half' }])
  giveUp()
  expect(readWorkingCopy().isDirty).toBe(true)
})

test('another song that is being put into an item begins at its first page in the file, too', async () => {
  const saveProgramAs = vi.fn(async (_programme: ProgramDocument) => file)
  vi.stubGlobal('church', { saveProgramAs, addRecentFile: async () => {}, onEscape: () => {} })
  openProgram({ program: [song('a', ['奇异恩典 何等甘甜', '我罪已得赦免'], 1)], editingSlideId: 'a' })
  const sections = ['耶和华是我的牧者', '我必不至缺乏']
  noteContent('a', { sections })
  changeDraft('a', () => ({ fields: { lyrics: sections.join('\n\n') } }))
  await show(<SaveAs />)
  await press('Save as')
  expect(saveProgramAs.mock.lastCall?.[0].program).toMatchObject([{ sections, currentSection: 0 }])
  expect(held().program).toMatchObject([{ currentSection: 1 }])
})

function type(content: string): void {
  noteContent('a', { content })
  changeDraft('a', () => ({ fields: { content } }))
}

function finish(): void {
  held().updateSlide('a', { content: 'half' })
  held().stopEditing()
  changeDraft('a', () => ({ fields: {} }))
  endEdit('a')
}

function giveUp(): void {
  held().cancelEditing()
  changeDraft('a', () => ({ fields: {} }))
  endEdit('a')
}
