// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import type { CloudProgramPayload } from '../../../bridge/records'
import type { ProgramDocument, SermonSlide, VideoPlaybackState } from '../../../bridge/records/program'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { held, notice, openProgram, sermon, steer, video } from '../../program/samples.fixture'
import { performRedo, performUndo } from '../../program/undo'
import { closeEditor, press, show } from '../../ui/form.fixture'
import { beginSave, saveNextVersion } from '../cloud/save-to-cloud'
import { useSermonWindow } from '../sermons/sermon-window'
import { readWorkingCopy } from './unsaved-work'
import { useFileOperations } from './use-file-operations'

afterEach(closeEditor)

function Save() {
  const { handleSaveClick } = useFileOperations()
  return (
    <button type="button" onClick={handleSaveClick}>
      Save
    </button>
  )
}

const both = [notice('a'), notice('b')]
const isMissed = () => readWorkingCopy().isDirty
const ids = () => held().program.map(({ id }) => id)

test.each(['/a.qz', null])(
  'an undo that goes behind what the file has got leaves something to save (%s)',
  async (currentFilePath) => {
    let duringSave = () => {}
    const save = async () => {
      duringSave()
      return '/a.qz'
    }
    vi.stubGlobal('church', {
      ...{ saveProgram: save, saveProgramDirect: save },
      addRecentFile: async () => {},
      onEscape: () => {},
    })
    openProgram({ program: both, currentFilePath })
    await show(<Save />)
    held().removeSlide('b')
    duringSave = () => {
      performUndo()
      // Another programme may take the place before the save has ended.
      if (currentFilePath) expect(isMissed()).toBe(true)
    }
    await press('Save')
    expect([ids(), isMissed()]).toEqual([['a', 'b'], true])
    duringSave = () => {}
    await press('Save')
    held().renameSlide('a', 'Tea')
    expect(isMissed()).toBe(true)
    performUndo()
    expect(isMissed()).toBe(false)
  },
)

test('an undo behind a save that leaves the history alone, as the sermon window’s does, has something to save', () => {
  openProgram({ program: both, currentFilePath: '/a.qz' })
  held().removeSlide('b')
  held().markClean()
  performUndo()
  expect([ids(), isMissed()]).toEqual([['a', 'b'], true])
  performRedo()
  expect(isMissed()).toBe(false)
})

test('what a preacher writes while somebody chooses a name for the file is in it, too', async () => {
  const saved: unknown[] = []
  const save = async (programme: ProgramDocument) => {
    saved.push(programme.program[0].title)
    return '/a.qz'
  }
  vi.stubGlobal('church', {
    ...{ saveProgram: save, saveProgramDirect: save },
    addRecentFile: async () => {},
    onEscape: () => {},
  })
  const saveSermon = async () => held().renameSlide('s', `${held().program[0].title}!`)
  vi.stubGlobal('workingCopy', { saveSermon })
  openProgram({ program: [{ ...sermon('s', []), title: 'Light' }] })
  useSermonWindow.setState({ isOpen: true })
  await show(<Save />)
  await press('Save')
  expect(saved).toEqual(['Light!', 'Light!!'])
  useSermonWindow.setState({ isOpen: false })
})

test('an undo that goes behind the newest version of a cloud file leaves something to save', async () => {
  vi.stubGlobal('environment', { platformApiUrl: 'https://cloud.test' })
  vi.stubGlobal('authAPI', { getToken: async () => null })
  vi.stubGlobal('fetch', async () => Response.json({ version: 2, lineage: [] }))
  openProgram({ program: both })
  const file = { spaceId: 's', fileId: 'f', fileName: '主日.qz', version: 1, lock: null }
  useCloudFileStore.getState().setCurrentCloudFile(file)
  held().removeSlide('b')
  const wish = beginSave('update-current')
  const programme = held().getProgram()
  performUndo()
  expect(isMissed()).toBe(true)
  const payload = {} as CloudProgramPayload
  await saveNextVersion(file, { ...wish, token: 'abc', programme, payload, comment: '' })
  expect([ids(), isMissed()]).toEqual([['a', 'b'], true])
  held().removeSlide('b')
  expect(isMissed()).toBe(false)
  useCloudFileStore.getState().clearCurrentCloudFile()
})

test.each([false, true])(
  'a save that ends when another programme is open leaves that alone, and nothing to bring back but what stood in forms (%s)',
  async (hasLooseWords) => {
    const forgetSetAside = vi.fn(async () => {})
    openProgram({ program: both, currentFilePath: '/a.qz', isDirty: true })
    const copy = { ...readWorkingCopy(), hasLooseWords }
    vi.stubGlobal('workingCopy', { findSetAside: async () => copy, forgetSetAside })
    const saveProgramDirect = async () => {
      openProgram({ program: [notice('c')], isDirty: true })
      return '/a.qz'
    }
    vi.stubGlobal('church', { saveProgramDirect, addRecentFile: async () => {}, onEscape: () => {} })
    await show(<Save />)
    await press('Save')
    expect(held()).toMatchObject({ currentFilePath: null, isDirty: true })
    expect(forgetSetAside).toHaveBeenCalledTimes(hasLooseWords ? 0 : 1)
  },
)

const place: SermonSlide = { ...sermon('s', []), title: '信息', manuscript: '' }
const newSermon = (fields: Partial<SermonSlide>) => () =>
  held().addSlide({ ...place, id: undefined, title: '讲章', ...fields })
const play = (state: Partial<VideoPlaybackState>) => ({
  playbackState: { ...video('v').playbackState, ...state },
})
const clock = { id: 'w', type: 'clock', position: 'center', format: '24h', showSeconds: true } as const

test.each<[name: string, change: () => void, isMissed: boolean]>([
  ['a film turned down in its form', () => held().updateSlide('v', play({ volume: 0.3 })), true],
  ['a film turned down in the service', () => steer('v', { volume: 0.3 }), false],
  ['a film that has run', () => held().updateSlide('v', play({ currentTime: 9, duration: 60 })), false],
  ['a clock on an empty place', () => held().updateSlide('s', { widgets: [clock] }), true],
  ['a look at an empty place', () => held().updateSlide('s', { manuscript: '---\n---\n' }), false],
  [
    'a template chosen for an empty place',
    () => held().updateSlide('s', { ...sermon('s', [{}]), title: '信息', placeholder: true }),
    false,
  ],
  ['a window opened for a new sermon', newSermon({}), false],
  [
    'a template chosen for a new sermon',
    newSermon({ ...sermon('s', [{}]), title: '讲章', manuscript: '# 讲章正文', placeholder: true }),
    false,
  ],
  ['a new place for a sermon', newSermon({ placeholder: true }), true],
  ['a new sermon with a name', newSermon({ title: '王弟兄分享' }), true],
  ['a new sermon with a page', newSermon({ projectionSlides: sermon('s', [{}]).projectionSlides }), true],
])('%s in a saved programme is missed: %s', (_name, change, expected) => {
  openProgram({ program: [notice('a'), video('v'), place], currentFilePath: '/a.qz' })
  change()
  // What is undone again isn't missed, and hides nothing else.
  held().renameSlide('a', 'Tea')
  performUndo()
  expect(held().isDirty).toBe(true)
  expect(isMissed()).toBe(expected)
})

test('whoever turns a film down in the service has nothing more to save than before', () => {
  openProgram({ program: [notice('a'), video('v')], currentFilePath: '/a.qz' })
  held().renameSlide('a', 'Tea')
  steer('v', { volume: 0.3 })
  performUndo()
  expect(isMissed()).toBe(false)
})
