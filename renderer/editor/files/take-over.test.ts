// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { getPlace } from '../../program/cursors'
import { held, notice, openProgram, song } from '../../program/samples.fixture'
import { hasLyricsProgress } from './resume'
import { takeOver } from './take-over'

/**
 * Hoisted because the mocks below read it, and they are lifted above the imports. It starts with
 * the window open, so the first change has a sermon to wait for.
 */
const sermon = vi.hoisted(() => ({ isOpen: true, close: () => {} }))
vi.mock('../sermons/sermon-window', () => ({ useSermonWindow: { getState: () => sermon } }))
// The window counts as closed at once, but the promise stays pending until a test calls
// `sermon.close()`. That gap is the sermon that takes long to end.
vi.mock('../sermons/sermon-saves', () => ({
  finishSermons: () => {
    sermon.isOpen = false
    return new Promise<void>((resolve) => {
      sermon.close = resolve
    })
  },
}))
vi.stubGlobal('workingCopy', { setAside: () => {} })

test('of two files opened in a hurry the later one stays, however long a sermon takes to end', async () => {
  openProgram({ program: [notice('ours')] })
  const { program: _, ...others } = held()
  const open = (id: string) =>
    takeOver({ program: { ...others, program: [notice(id)] }, filePath: `/church/${id}.qz` })
  const both = [open('first'), open('second')]
  // The first change has run as far as `finishSermons` by now, so this lets it go on. The second
  // is queued behind it and then finds the window closed, so it needs no `close` of its own.
  sermon.close()
  await Promise.all(both)
  expect(held()).toMatchObject({ program: [{ id: 'second' }], currentFilePath: '/church/second.qz' })
})

test('a file that is opened anew while its sermon is being written has the last words of that', async () => {
  const filePath = '/church/sunday.qz'
  openProgram({ program: [notice('ours')], currentFilePath: filePath })
  const read = (id: string) => ({ program: { ...held(), program: [notice(id)] }, filePath })
  const newest = read('newest')
  vi.stubGlobal('church', { loadProgramByPath: async () => newest })
  // The test before has left it closed. Only an open window together with the same path makes
  // `takeOver` read the file again; otherwise 'read before' would go in.
  sermon.isOpen = true
  const opening = takeOver(read('read before'))
  sermon.close()
  await opening
  expect(held().program).toMatchObject([{ id: 'newest' }])
})

// Pages count from 0: at page 1 of three there is still one to sing, at page 2 there is none, so
// nothing is asked.
test.each([
  [1, true],
  [2, false],
])('a file that was saved with a song at page %i of 0 to 2 asks where to go on: %s', (place, isAsked) => {
  const program = [song('a', ['1', '2', '3'], place)]
  expect(hasLyricsProgress({ ...held().getProgram(), program })).toBe(isAsked)
})

// The service resumes at item 2. 'over' stood on its last page and goes back to 0, 'half-way'
// keeps page 1, and 'now' keeps its last page because it is the item resumed at.
test('a service that goes on stands where it was; songs that were over begin anew', async () => {
  const program = [
    song('over', ['1', '2'], 1),
    song('half-way', ['1', '2', '3'], 1),
    song('now', ['1', '2'], 1),
  ]
  await takeOver({ program: { ...held(), program }, filePath: null }, 2)
  expect([held().currentIndex, held().program.map((slide) => getPlace(slide))]).toEqual([2, [0, 1, 1]])
})
