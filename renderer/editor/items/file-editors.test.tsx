// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DocumentImportProgress } from '../../../bridge/records/import'
import type { DocumentSlide, SlidePage, VideoSlide } from '../../../bridge/records/program'
import { hallAt } from '../../program/hall'
import { deck, held, openProgram, video } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { titleFromPath } from '../../system/file-name'
import { button, closeEditor, field, press, show, type } from '../../ui/form.fixture'
import { getDisplayedSlide } from '../preview/displayed'
import { PPTEditor } from './DocumentEditor'
import { describeTimings } from './DocumentImport'
import { layNewItemsAside } from './form-drafts'
import { VideoEditor } from './VideoEditor'

// The second row has its ending twice: the patterns end in $, so only the last one goes and
// 'notes.pdf' stays. The first row needs the backslash as a separator and an ending matched in any
// case.
test.each([
  ['C:\\Sunday\\Deck.PPTX', /\.(pptx?|odp)$/i, 'Deck'],
  ['/home/ann/notes.pdf.pdf', /\.pdf$/i, 'notes.pdf'],
])('%s gives its title', (path, ending, title) => {
  expect(titleFromPath(path, ending)).toBe(title)
})

test('durations are short and readable', () => {
  // Fractions are rounded, so 1234.6 becomes 1235.
  expect(describeTimings({ totalMs: 1234.6 })).toBe('T:1235ms')
  // A step that took 0 ms is still listed, while one without a figure, here the second, is left
  // out.
  expect(describeTimings({ step1Ms: 1, step3Ms: 0 })).toBe('S1:1ms；S3:0ms')
  expect(describeTimings(undefined)).toBe('')
})

const pages = deck('new', 3).pages
const inHand = () => document.body.textContent ?? ''
/**
 * Set by the importPPT stub when an import begins, so a test has to choose or drop a file before
 * it can settle the promise.
 */
let finishImport: { resolve(pages: readonly SlidePage[]): void; reject(error: Error): void }
/**
 * Set when the form subscribes to the progress, so it can be called only after `show`.
 */
let tellProgress: (progress: Partial<DocumentImportProgress>) => void
/**
 * The stubs read it when a file is picked, not when they are made, so a test may change it up to
 * that moment.
 */
let chosenFile: string

// The bridge is built anew for each test, so functions that one test puts into it don't reach the
// next.
beforeEach(() => {
  chosenFile = '/new/Deck.pptx'
  // Subscribing gives back a function for unsubscribing, even where no progress is ever told.
  const silent = () => () => {}
  vi.stubGlobal('church', {
    onEscape: () => {},
    getResourcePath: async () => '',
    getUserResourcePath: async () => '',
    checkLibreOffice: async () => true,
    warmupPPT: async () => {},
    selectPPTFile: async () => chosenFile,
    importPPT: () =>
      new Promise((resolve, reject) => {
        finishImport = { resolve, reject }
      }),
    onPptImportProgress: (listener: typeof tellProgress) => {
      // Wrapped in act, so that what the listener changes is rendered before the next expectation.
      tellProgress = (progress) => act(() => listener(progress))
      return () => {}
    },
    selectVideoFile: async () => chosenFile,
    importVideo: async () => ({ thumbnailUrl: 'thumb.png', duration: 9 }),
    onVideoImportProgress: silent,
  })
})
afterEach(closeEditor)

/**
 * Takes its item from the store, so `startEditing` in a test changes the form that is on show.
 * While no item is edited it gets null and is the form for a new deck.
 */
function Decks() {
  return (
    <PPTEditor editingSlide={useProgramStore((state) => state.getEditingSlide()) as DocumentSlide | null} />
  )
}

test('an import tells its own progress and becomes an item', async () => {
  openProgram({ program: [] })
  await show(<Decks />)
  await press('Select PPT File')
  // Progress is told for whatever file is being imported; the form has to pick out its own by the
  // path.
  tellProgress({ filePath: '/other.pptx', message: 'Somebody else' })
  tellProgress({ filePath: chosenFile, message: 'Page 1 of 3', percent: 33.4 })
  expect(inHand()).toContain('Page 1 of 3')
  expect(inHand()).toContain('Progress: 33%')
  expect(inHand()).not.toContain('Backend')

  // The async act lets what waits for the promise run and render, so that there are pages to leaf
  // through in the next step.
  await act(async () => finishImport.resolve(pages))
  await press('Next page')
  expect(held().creationDraft).toMatchObject({ title: 'Deck', filePath: chosenFile, currentPage: 1 })
  // A title of blanks counts as missing: the preview loses the draft until there is a real title
  // again.
  await type('Title', ' ')
  expect(held().creationDraft).toBeNull()
  await type('Title', 'Communion')
  await press('Add to Program')
  // Leafing to page 1 was only for the preview; the item enters the programme at page 0.
  expect(held().program).toMatchObject([{ type: 'ppt', title: 'Communion', pages, currentPage: 0 }])
  expect(field('Title')).toBeNull()
})

test('a deck is taken wherever it is let go on the panel, and no other file', async () => {
  const getPathOf = vi.fn(async () => '/mail/Hymns.odp')
  vi.stubGlobal('files', { getPathOf })
  const drop = (name: string) =>
    act(async () => {
      // Fired at the heading, the event has to bubble to reach a handler further out. The file
      // list is attached by hand to a plain event.
      const event = new Event('drop', { bubbles: true, cancelable: true })
      const dataTransfer = { types: ['Files'], files: [new File([], name)] }
      document.querySelector('h2')!.dispatchEvent(Object.assign(event, { dataTransfer }))
    })
  openProgram({ program: [] })
  await show(<Decks />)
  await drop('Notes.txt')
  expect(inHand()).toContain('Unsupported file type')
  // The name alone is enough to turn a file down, before its path is asked for.
  expect(getPathOf).not.toHaveBeenCalled()
  await drop('Hymns.odp')
  await act(async () => finishImport.resolve(pages))
  expect(held().creationDraft).toMatchObject({ title: 'Hymns', filePath: '/mail/Hymns.odp' })
})

test('a failed import says why and leaves the pages at hand', async () => {
  openProgram({ program: [{ ...deck('a', 2), filePath: '' }] })
  await show(<Decks />)
  await act(async () => held().startEditing('a'))
  await press('Select PPT File')
  // Rejecting stands for an import that breaks off; its message has to reach the operator, and the
  // two old pages must survive finishing the form.
  await act(async () => finishImport.reject(new Error('The file is damaged')))
  expect(inHand()).toContain('The file is damaged')
  await press('Done')
  expect(held().program[0]).toMatchObject({ title: 'Deck a', pages: deck('a', 2).pages })
})

test('pages that arrive after another item was opened don’t land in that one', async () => {
  openProgram({ program: [deck('a', 2)] })
  await show(<Decks />)
  // Begun while no item is edited, so these pages are meant for the form of a new deck and not for
  // 'a', which is opened before they arrive.
  await press('Select PPT File')
  await act(async () => held().startEditing('a'))
  await act(async () => finishImport.resolve(pages))
  expect(field('Title')?.value).toBe('Deck a')
  expect(held().creationDraft).toMatchObject({ title: 'Deck a' })
})

test('a replaced deck keeps the look it was given during the edit and forgets the old file’s copy', async () => {
  const cloudCopy = { bucket: 'b', checksum: 'c', ext: '.pptx' }
  openProgram({ program: [{ ...deck('a', 2), style: { text: { fontSize: 60 } }, fileCloudRef: cloudCopy }] })
  await show(<Decks />)
  await act(async () => held().startEditing('a'))
  expect(held().creationDraft?.style).toEqual({ text: { fontSize: 60 } })
  const style = { text: { fontSize: 90 } }
  // The look is changed in the draft itself and not in a field of the form, so finishing has to
  // take it from there: 90, not the stored 60.
  await act(async () => held().setCreationDraft({ ...held().creationDraft!, style }))
  await press('Select PPT File')
  await act(async () => finishImport.resolve(pages))
  const seen = new Set<string | undefined>()
  // Runs at each change of the store and notes which item is displayed. It starts only now, so
  // that the set holds just what happens while the form is finished.
  const stopWatching = useProgramStore.subscribe((state) => seen.add(getDisplayedSlide(state)?.id))
  await press('Done')
  stopWatching()
  expect(held().program[0]).toMatchObject({ filePath: chosenFile, style, pages })
  // In passing, another item would keep the screens from following the edit.
  expect([...seen]).toEqual(['a'])
  // The reference belongs to the file that was replaced; kept, it would pair the new path with the
  // old file's copy.
  expect(held().program[0]).not.toHaveProperty('fileCloudRef')
  expect(held().creationDraft).toBeNull()
})

test('people go on seeing their page of a deck when its form is finished, also with a newer version of it', async () => {
  // The pictures have other addresses than those of the new version, so a page can't be found
  // again by its address.
  const old = {
    ...deck('a', 3, 1),
    pages: deck('a', 3).pages.map((page) => ({ ...page, imageUrl: `old ${page.imageUrl}` })),
  }
  // One page was put before the others.
  const contents = ['welcome', 'tea', 'outing', 'welcome', 'new', 'tea', 'outing']
  // Answers by position and not by path: the first three digests are for the old pages, the other
  // four for the new ones. The old page 1 is 'tea', which is page 2 of the new version.
  const getDigests = async (paths: readonly string[]) => contents.slice(0, paths.length)
  vi.stubGlobal('files', { getDigests })
  openProgram({ program: [old] })
  // Projecting and the hall are set before the form opens, so that there is a page in front of
  // people to be kept.
  held().setWatchers({ isProjecting: true })
  held().setHall(hallAt(held()))
  await show(<Decks />)
  await act(async () => held().startEditing('a'))
  await press('Done')
  expect(held().program[0]).toMatchObject({ currentPage: 1 })

  await act(async () => held().startEditing('a'))
  await press('Select PPT File')
  await act(async () => finishImport.resolve(deck('new', 4).pages))
  await press('Done')
  expect(held().program[0]).toMatchObject({ pages: deck('new', 4).pages, currentPage: 2 })
})

test('without an office suite there is its link and another look', async () => {
  const openExternal = vi.fn()
  // Only the first check fails; each later one finds the suite, as after an installation.
  const checkLibreOffice = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true)
  Object.assign(church, { openExternal, checkLibreOffice })
  await show(<Decks />)
  expect(button('Select PPT File')).toBeUndefined()
  await press('Download LibreOffice')
  expect(openExternal).toHaveBeenCalledWith(expect.stringContaining('libreoffice.org'))
  await press('Recheck')
  expect(button('Select PPT File')).toBeDefined()
})

test('a film whose picture this computer can’t show says so', async () => {
  openProgram({ program: [video('a')] })
  await show(<VideoEditor editingSlide={video('a')} />)
  expect(inHand()).not.toContain("can't be shown")
  // Fired by hand at the element itself; like a real media error it doesn't bubble.
  await act(async () => document.querySelector('video')!.dispatchEvent(new Event('error')))
  expect(inHand()).toContain("This video's picture can't be shown")
})

test('another film keeps volume, speed and text of the first', async () => {
  const overlay = { enabled: true, content: 'Welcome', position: 'top' } as const
  const stored: VideoSlide = {
    ...video('a'),
    playbackState: { ...video('a').playbackState, volume: 0.4, playbackRate: 1.5, currentTime: 30 },
    overlay,
  }
  openProgram({ program: [stored] })
  // Two dots in the name: only '.mkv' is an ending, so the title becomes 'a.b'.
  chosenFile = '/films/a.b.mkv'
  await show(<VideoEditor editingSlide={stored} />)
  await press('Reselect')
  await press('Done')
  // The length comes from the import, and the position goes back from 30 to 0, since it belonged
  // to the other film.
  expect(held().program[0]).toMatchObject({
    title: 'a.b',
    filePath: chosenFile,
    duration: 9,
    playbackState: { volume: 0.4, playbackRate: 1.5, currentTime: 0, isPlaying: false },
    overlay,
  })
})

test('a film that was laid aside unfinished leaves the running order free when its form is seen again', async () => {
  openProgram({ program: [] })
  chosenFile = '/films/a.mkv'
  const tellLength = () =>
    act(async () => {
      const film = document.querySelector('video')!
      // `duration` can't be assigned on a media element, so an own property hides the getter. It
      // has to be there before the event, whose handler reads it.
      Object.defineProperty(film, 'duration', { value: 9.04 })
      film.dispatchEvent(new Event('loadedmetadata'))
    })
  await show(<VideoEditor editingSlide={null} />)
  await press('Select Video File')
  await tellLength()
  expect(held().creationDraft).toMatchObject({ duration: 9.04 })
  // Marks the draft as laid aside and empties the preview, but keeps the fields, so the form shown
  // next still has its film.
  await act(async () => layNewItemsAside())
  await closeEditor()

  await show(<VideoEditor editingSlide={null} />)
  // The film tells its length again merely because its form is seen. That must not bring the item
  // back to the preview; only typing does, as the title below shows.
  await tellLength()
  expect(held().creationDraft).toBeNull()
  await type('Video title', 'Baptism')
  expect(held().creationDraft).toMatchObject({ title: 'Baptism' })
})
