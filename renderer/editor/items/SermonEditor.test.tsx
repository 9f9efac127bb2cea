// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SermonWindowData } from '../../../bridge/records'
import type { SermonSlide } from '../../../bridge/records/program'
import { readDocument } from '../../program/load'
import { createPlaceholderSlide } from '../../program/records'
import { held, openProgram, output, sermon, song } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { button, closeEditor, press, show } from '../../ui/form.fixture'
import { useSermonSaves } from '../sermons/sermon-saves'
import { SermonEditor } from './SermonEditor'

/**
 * Has Windows line ends and front matter on purpose. The first test that loads it expects a title
 * page, a heading and a verse from it.
 */
const MANUSCRIPT = '---\r\ntitle: Walking in Light\r\nauthor: Lydia\r\n---\r\n\r\n# One\r\n\r\n> John 1:5\r\n'

/**
 * What the stubs below share with the tests. The file is what the next choice returns, with null
 * for a cancelled one; opened lists the item ids the writing window was asked for, with null for a
 * new sermon.
 */
let file: { content: string; filePath: string } | null
let opened: (string | null)[]
let closeWindow: () => void

beforeEach(() => {
  // Made anew for each test, so closeWindow doesn't reach listeners of an earlier one.
  const closing = new Set<() => void>()
  closeWindow = () => {
    for (const listener of closing) listener()
  }
  file = { content: MANUSCRIPT, filePath: '/home/lydia/light.md' }
  opened = []
  vi.stubGlobal('workingCopy', {
    onSermonOpened: () => () => {},
    keep: () => {},
    tellMissingMedia: () => {},
    tellSermonFile: () => {},
  })
  vi.stubGlobal('sermonDesk', {
    // Gives a local copy when the picture was asked for, and null otherwise.
    fetchPicture: async (_address: string, isAsked: boolean) => (isAsked ? '/copies/way.png' : null),
  })
  vi.stubGlobal('church', {
    onEscape: () => {},
    // The void drops the new length that push returns, so the promise resolves to undefined.
    openSermonWindow: async ({ slideId }: SermonWindowData) => void opened.push(slideId),
    onSermonWindowClosed: (listener: () => void) => {
      closing.add(listener)
      return () => closing.delete(listener)
    },
    onSermonWindowSave: () => () => {},
    openSermonMarkdown: async () => file,
    // Gives the same verse for any reference. The manuscript holds just “John 1:5”, so finding
    // these words on a page proves that the verse was fetched.
    getBibleVerses: async () => [{ Verse: 5, Scripture: 'God is light' }],
  })
})
afterEach(closeEditor)

/** The editor hears of the window all the time, the form only while it is there. */
function Editor({ children }: { readonly children?: ReactNode }) {
  // Rendering Editor without children removes the form but keeps this hook mounted, as when the
  // operator goes to another tab.
  useSermonSaves()
  return children
}

function Sermons() {
  // Reads the item from the store, so startEditing in a test brings up the card of that item
  // without another call of show.
  return (
    <SermonEditor editingSlide={useProgramStore((state) => state.getEditingSlide()) as SermonSlide | null} />
  )
}

/**
 * Finds the tab by its whole text. A name that no tab has throws at once, instead of letting the
 * test go on with the wrong tab.
 */
const openTab = (name: string) =>
  act(async () =>
    [...document.querySelectorAll<HTMLElement>('[role=tab]')]
      .find((tab) => tab.textContent === name)!
      .click(),
  )
const shown = () => document.body.textContent

test('the window for writing comes up with an edited item, and takes the edit with it when it closes', async () => {
  openProgram({ program: [sermon('a', []), sermon('b', [])] })
  await show(
    <Editor>
      <Sermons />
    </Editor>,
  )
  // Nothing is being edited yet, so this asks for the window with null as the id.
  await press('Write Sermon')
  expect(button('Writer window opened')?.disabled).toBe(true)
  expect(button('Load Sermon')?.disabled).toBe(true)
  // Another tab was looked at in the meantime.
  await show(<Editor />)
  await show(
    <Editor>
      <Sermons />
    </Editor>,
  )
  // The card was mounted afresh, so this holds only if the state of the window is kept outside it.
  expect(button('Writer window opened')?.disabled).toBe(true)
  await act(async () => closeWindow())
  expect(button('Write Sermon')?.disabled).toBe(false)

  await act(async () => held().startEditing('a'))
  await act(async () => held().startEditing('b'))
  // The null comes from the button; the other two come from the cards opening the window as they
  // mount, without a press.
  expect(opened).toEqual([null, 'a', 'b'])
  // The operator looks at the cloud.
  await show(<Editor />)
  // The form isn't mounted now, so the end of the edit has to come from the hook in Editor.
  await act(async () => closeWindow())
  expect(held().editingSlideId).toBeNull()
})

test('without the window a place for a sermon is filled from a file, and then only finished', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // When the window fails to open, loading from a file isn't blocked during an edit. The failure
  // is logged, which is why the console is silenced above.
  vi.stubGlobal('church', { ...church, openSermonWindow: () => Promise.reject(new Error('No page')) })
  const place = { ...createPlaceholderSlide('sermon', 'Message'), id: 'a' } as SermonSlide
  // Two points were revealed on a page of the old content. The count must not survive the loading
  // of other pages.
  openProgram({ program: [{ ...place, _revealedCountByProjection: { 1: 2 } }] })
  await show(
    <Editor>
      <Sermons />
    </Editor>,
  )
  await act(async () => held().startEditing('a'))
  // The placeholder has no manuscript yet, so there is nothing to finish and no such button.
  expect(button('Done')).toBeUndefined()

  const choice = file
  // A cancelled choice must change nothing: the edit can still be cancelled, and the program isn't
  // marked as changed.
  file = null
  await press('Load Sermon')
  expect(button('Cancel')).toBeDefined()
  expect(held().isDirty).toBe(false)

  file = choice
  await press('Load Sermon')
  const [slide] = held().program as SermonSlide[]
  expect(slide).toMatchObject({
    id: 'a',
    title: 'Walking in Light',
    placeholder: false,
    manuscriptMeta: { title: 'Walking in Light', author: 'Lydia' },
    manuscriptFilePath: '/home/lydia/light.md',
    projectionSlides: [
      { projectionType: 'title', subtitle: 'Lydia' },
      { projectionType: 'heading', title: 'One' },
      { projectionType: 'verse', content: expect.stringContaining('God is light') },
    ],
  })
  // Needs a check of its own, since toMatchObject passes over additional properties.
  expect(slide).not.toHaveProperty('_revealedCountByProjection')
  expect(shown()).toContain('3 slides')
  // The file went straight into the item, so there is no way back and finishing is all that
  // remains.
  expect(button('Cancel')).toBeUndefined()
  await press('Done')
  expect(held().editingSlideId).toBeNull()
})

test('a manuscript without a title keeps the item’s, and a new item gets the usual one', async () => {
  openProgram({ program: [sermon('a', [])] })
  await show(
    <Editor>
      <Sermons />
    </Editor>,
  )
  // Has no front matter and thus no title. It is loaded twice: first as a new item, then into the
  // edited one.
  file = { content: '# One', filePath: '/one.md' }
  await press('Load Sermon')
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Stubbed after the first load, which opens no window. The edit that follows does, and an open
  // window would disable the loading.
  vi.stubGlobal('church', { ...church, openSermonWindow: () => Promise.reject(new Error('No page')) })
  await act(async () => held().startEditing('a'))
  await press('Load Sermon')
  // The edited item keeps the name “Sermon a”, while the new one behind it gets the default.
  expect(held().program.map(({ title }) => title)).toEqual(['Sermon a', 'Sermon'])
})

test('a manuscript in the place of last week’s has neither its name nor the looks of its pages', async () => {
  // Its title is also the title of the item below, so that name belongs to the old text. The file
  // loaded later shares no wording with it and brings no title.
  const manuscript = '---\ntitle: Light\n---\n\nThe lights went out, and everybody stood in the corridor.'
  // Colours a single page of item a, which must not pass to the page that takes its place.
  const looks = { slideOverrides: { a: { sectionOverrides: { 1: { text: { color: '#ff0000' } } } } } }
  openProgram({
    program: [{ ...sermon('a', [{}, {}]), title: 'Light', manuscript }],
    profiles: [output('hall', { styleOverrides: looks })],
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.stubGlobal('church', { ...church, openSermonWindow: () => Promise.reject(new Error('No page')) })
  await show(
    <Editor>
      <Sermons />
    </Editor>,
  )
  await act(async () => held().startEditing('a'))
  file = {
    content: '# One\n\n# Two\n\nIn the waiting room each of us listens for a name.',
    filePath: '/one.md',
  }
  await press('Load Sermon')
  expect(held().program[0].title).toBe('Sermon')
  // The fallback lets the test pass whether the overrides were emptied or removed altogether.
  expect(held().profiles[0].styleOverrides?.slideOverrides?.a?.sectionOverrides ?? {}).toEqual({})
})

// The rows cover an address that is encoded already and must not be encoded twice, a Windows
// folder with Chinese characters and a bare percent sign that becomes %25, a picture with a drive
// of its own that isn't joined to the folder, and a web address that stays as it is.
test.each([
  ['/home/lydia/light.md', 'maps/way%20%231.png', 'file:////home/lydia/maps/way%20%231.png'],
  ['C:\\讲章\\light.md', '100%.png', 'file:///C:/%E8%AE%B2%E7%AB%A0/100%25.png'],
  ['/home/lydia/light.md', 'D:\\way.png', 'file:///D:/way.png'],
  ['/home/lydia/light.md', 'https://example.org/way.png', 'https://example.org/way.png'],
])('beside %s the picture %s is found', async (filePath, address, imagePath) => {
  openProgram({ program: [] })
  await show(
    <Editor>
      <Sermons />
    </Editor>,
  )
  file = { content: `![](${address})`, filePath }
  await press('Load Sermon')
  expect(held().program).toMatchObject([{ projectionSlides: [{ imagePath }] }])
})

test('what stands above “讲章正文” in a file stays out until somebody shows it, and then for good', async () => {
  openProgram({ program: [] })
  await show(
    <Editor>
      <Sermons />
    </Editor>,
  )
  // Two headed parts stand above the marker, and one heading below it. At first the heading below
  // is the single page.
  file = { content: '# 经文\n\n> John 1:5\n\n# 大纲\n\n- 光\n\n# 讲章正文\n\n# 一', filePath: '/light.md' }
  await press('Load Sermon')
  expect(held().program).toMatchObject([{ projectionSlides: [{ title: '一' }] }])
  await press('Show it to the congregation')
  // All five pages in the order of the file. The empty object matches the page between the two
  // headings, whatever it holds.
  const pages = [{ title: '经文' }, {}, { title: '大纲' }, { items: ['光'] }, { title: '一' }]
  expect(held().program).toMatchObject([{ projectionSlides: pages }])
  // What the operator hides of it is still there next Sunday.
  const [item] = held().program as SermonSlide[]
  // The item keeps the whole file as its manuscript, including what was left out of the pages, so
  // that part can be brought in later.
  expect(item.manuscript).toBe(file.content)
  // Hides the outline heading at index 2 in a copy, then reads the program back as from a file.
  // All five pages must return, though one of them is hidden.
  const projectionSlides = item.projectionSlides.with(2, { ...item.projectionSlides[2], hidden: true })
  openProgram({ program: [{ ...item, projectionSlides }] })
  expect(readDocument(held().getProgram()).program).toMatchObject([{ projectionSlides: pages }])
})

test('of a file with notes the programme and this window have the sermon alone', async () => {
  openProgram({ program: [] })
  await show(
    <Editor>
      <Sermons />
    </Editor>,
  )
  file = { content: '# 讲章预备\n\n> 第一印象：\n\n# 讲章正文\n\n# 一\n\n光', filePath: '/light.md' }
  await press('Load Sermon')
  expect(held().program).toMatchObject([{ projectionSlides: [{ title: '一' }] }])
  await press('See them in the writer window')
  // The new item was added by the load, so the window is asked for with its id and not with null.
  expect(opened).toEqual([held().program[0].id])
  await act(async () => closeWindow())
  await openTab('Outline')
  // The name of an outline button is its page number followed by the heading.
  expect(button('1一')).toBeDefined()
  await act(async () => held().startEditing(held().program[0].id))
  await openTab('Write')
  // The summary has the sermon text, but neither the heading nor the quote of the notes.
  expect(shown()).toMatch(/# 一\s+光/)
  expect(shown()).not.toMatch(/讲章预备|第一印象/)
})

test('a file that can’t be read is told', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  openProgram({ program: [] })
  await show(
    <Editor>
      <Sermons />
    </Editor>,
  )
  // Replaced after rendering, which works because the bridge is looked up when the button is
  // pressed.
  vi.stubGlobal('church', { ...church, openSermonMarkdown: () => Promise.reject(new Error('Gone')) })
  await press('Load Sermon')
  expect(shown()).toContain('Could not open the file: Gone')
  // A failed load must release the button, so another file can be tried.
  expect(button('Load Sermon')?.disabled).toBe(false)
})

const heading = (title: string) => ({ projectionType: 'heading', title }) as const

test.each([
  [
    'read from a file',
    [{ ...heading('One'), sourceLineStart: 0 }, {}, { ...heading('Two'), sourceLineStart: 3 }],
  ],
  [
    'written in the sermon window',
    [{ ...heading('One'), pmPos: 5 }, { pmPos: 9 }, { ...heading('Two'), pmPos: 20 }],
  ],
])('the outline of a sermon %s leads to its pages', async (_name, pages) => {
  const slide = { ...sermon('a', pages), manuscript: '# One\ntext\n\n## Two\n# Three' }
  openProgram({ program: [slide, song('b', ['x'])] })
  await show(
    <Editor>
      <Sermons />
    </Editor>,
  )
  await openTab('Outline')
  expect(button('1One')?.getAttribute('aria-current')).toBe('true')
  // The label counts from 1 and the index from 0, so button 3 leads to index 2.
  await press('3Two')
  expect(held().program[0]).toMatchObject({ currentProjectionIndex: 2 })
  expect(button('3Two')?.getAttribute('aria-current')).toBe('true')
  // No page belongs to this heading, so the outline shows it as text without a button.
  expect(button('Three')).toBeUndefined()
  expect(shown()).toContain('Three')

  // Index 1 is the song. With no sermon being edited or current, the outline has nothing to show.
  await act(async () => held().setCurrentIndex(1))
  expect(shown()).toContain('No sermon content')
})
