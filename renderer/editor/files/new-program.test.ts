// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import type { WorkingCopy } from '../../../bridge/records'
import { getPlace } from '../../program/cursors'
import { deck, held, notice, openProgram, song } from '../../program/samples.fixture'
import { performUndo } from '../../program/undo'
import { changeDraft } from '../items/form-drafts'
import { isUnasked } from '../outputs/on-air'
import { useFileState } from './file-state'
import { loadTemplate, startFromTemplate, startNewProgram } from './new-program'
import { noteStored } from './saved-content'
import { takeOver } from './take-over'

/**
 * What was put aside, in order, each with whether it is offered back.
 */
let aside: [copy: WorkingCopy, isOffered: boolean][]

beforeEach(() => {
  aside = []
  vi.stubGlobal('workingCopy', { setAside: (...program: (typeof aside)[number]) => aside.push(program) })
  // The store outlives a test, and a notice from the one before would be taken for a new one.
  useFileState.setState({ setAside: null })
})

test('a running order laid out for a newcomer is not saved over the file that was open', () => {
  openProgram({ program: [song('a', ['1'])], currentFilePath: '/church/easter.qz' })
  startFromTemplate([{ type: 'lyrics', title: '诗歌' }])
  // With the old path still there, the next save would write the template into that file.
  expect(held()).toMatchObject({ program: [{ title: '诗歌' }], currentFilePath: null, isDirty: false })
})

// Undefined means that nothing is put aside, false that it is put aside without an offer, true
// that it is offered too. An empty programme is worth keeping when it has a file, since emptying
// that was a change; without a file there is nothing to bring back. In the last row 'a' is the id
// of the item itself, so the words belong to an edit of it.
test.each([
  ['nothing', {}, undefined],
  ['a saved programme', { program: [notice('a')] }, false],
  ['one with changes', { program: [notice('a')], isDirty: true }, true],
  ['one that was emptied', { program: [], currentFilePath: '/a.qz', isDirty: true }, true],
  ['one whose only item was deleted again', { program: [], isDirty: true }, undefined],
  ['words in a form', { program: [notice('a')] }, true, 'new lyrics'],
  ['words that were left in an edit', { program: [notice('a')] }, true, 'a'],
])('of %s that has to make room', (_name, state, isOffered, form?: string) => {
  const { mark } = openProgram(state)
  // Words in a form don't touch the programme, so these rows must be offered without `isDirty`
  // being set.
  if (form) changeDraft(form, () => ({ fields: { title: 'Lamp' } }))
  startNewProgram()
  expect(aside.map(([copy, offered]) => [copy.mark, offered])).toEqual(
    isOffered === undefined ? [] : [[mark, isOffered]],
  )
  // The notice is there only for an offer: false and undefined look alike here, and the check of
  // `aside` tells them apart.
  expect(useFileState.getState().setAside?.mark).toBe(isOffered ? mark : undefined)
  expect(held().mark).not.toBe(mark)
})

const template = [
  { type: 'lyrics', title: '诗歌' },
  { type: 'sermon', title: '信息' },
] as const
/**
 * A function, because the template is loaded later and its items have no ids before that.
 */
const firstId = () => held().program[0].id

function undoRenaming(): void {
  held().renameSlide(firstId(), '颂赞')
  performUndo()
}

// A template is only offered back once somebody has put work into it. The manuscript in the third
// row holds no words, so it doesn't count, and neither does a change that was undone. In the last
// row nobody touches the template, but the file that was emptied makes the difference.
test.each([
  ['nothing was changed', {}, () => {}, false],
  ['a change was undone', {}, undoRenaming, false],
  [
    'only the window for its sermon was opened',
    {},
    () => held().updateSlide(held().program[1].id, { manuscript: '---\n---\n\n', placeholder: undefined }),
    false,
  ],
  ['a place was renamed', {}, () => held().renameSlide(firstId(), '颂赞'), true],
  ['a look was chosen', {}, () => held().updateSlideStyle(firstId(), { text: { fontSize: 90 } }), true],
  ['a file was emptied for it', { currentFilePath: '/a.qz' }, () => {}, true],
])('of a template in which %s', (_name, state, change, isOffered) => {
  openProgram({ program: [], ...state })
  loadTemplate(template, true)
  change()
  startNewProgram()
  expect(aside.map(([, offered]) => offered)).toEqual([isOffered])
})

// Only the first row is free of an offer. Each of the others breaks one condition: the content
// differs from what was stored, the programme has a file of its own that lacks the changes, or the
// mark is another one.
test.each([
  ['in a space alone', null, {}, false],
  ['in a space, and changed since', null, { program: [notice('b')] }, true],
  ['in a space, but not in its own file', '/a.qz', {}, true],
  ['in a space, where a colleague has changed it before it was opened anew', null, { mark: 'anew' }, true],
])('of a programme that is saved %s', (_name, currentFilePath, since, isOffered) => {
  const { mark, getProgram } = openProgram({ program: [notice('a')], isDirty: true, currentFilePath })
  noteStored(mark, getProgram())
  // Opens it again under the stored mark, unless `since` brings its own.
  openProgram({ program: [notice('a')], isDirty: true, currentFilePath, mark, ...since })
  startNewProgram()
  expect(aside.map(([, offered]) => offered)).toEqual([isOffered])
})

test('a programme that a phone sends in the middle of the service leaves a way back', async () => {
  const { mark } = openProgram({ program: [notice('ours')], currentFilePath: '/church/sunday.qz' })
  const send = (id: string) => takeOver({ program: { ...held(), program: [notice(id)] }, filePath: null })
  await send('theirs')
  // Even a saved programme leaves a notice here, as nobody at this computer asked for the change.
  expect(useFileState.getState().setAside).toMatchObject({ mark, isSaved: true })
  expect(isUnasked()).toBe(true)
  // Nobody wants the stranger's own one back.
  await send('theirs again')
  // The second programme replaces the first stranger's one, yet the notice still names the
  // operator's, and nothing more was put aside.
  expect(useFileState.getState().setAside).toMatchObject({ mark })
  expect(aside.map(([copy]) => copy.mark)).toEqual([mark])
})

// Both items stand on their last page, 1 of two and 2 of three counted from 0. Without an index
// both begin at 0. With index 1 the deck is where the service goes on and keeps its 2, while the
// song was over and goes back to 0.
test.each([
  ['begins with the first page of each item', undefined, [0, 0]],
  ['goes on where it was left, and begins anew what was over', 1, [0, 2]],
])('a programme that was looked through before it was saved %s', async (_name, resumeIndex, places) => {
  const program = [
    { ...song('a', ['1', '2']), currentSection: 1 },
    { ...deck('b', 3), currentPage: 2 },
  ]
  openProgram({ program: [] })
  await takeOver({ program: { ...held(), program }, filePath: '/church/sunday.qz' }, resumeIndex)
  expect(held().program.map((slide) => getPlace(slide))).toEqual(places)
})
