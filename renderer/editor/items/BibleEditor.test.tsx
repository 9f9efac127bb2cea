// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { BibleSlide } from '../../../bridge/records/program'
import { bible, held, openProgram } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { loadCharacters } from '../../texts/traditional'
import { button, closeEditor, field, press, show, type } from '../../ui/form.fixture'
import { readLaterParts } from '../startup/Later'
import { BibleEditor } from './BibleEditor'

/**
 * Two books are known here. 诗 and 腊 are missing on purpose of the tests below, so references to
 * them stay unread.
 */
const books = [
  { BookNumber: 40, BookName: '马太福音', BookAbbName: '太', ChapterCount: 28 },
  { BookNumber: 43, BookName: '约翰福音', BookAbbName: '约', ChapterCount: 21 },
]
/**
 * The field names are capitalised as the stubbed calls return them; the list call below filters by
 * Verse.
 */
const verse = (number: number) => ({ Book: 43, Chapter: 3, Verse: number, Scripture: `第${number}节` })
/**
 * Thirty-six verses starting at 1 without gaps: 3:16-99 therefore ends as 3:16-36, and a bare
 * chapter 3 becomes 3:1-36.
 */
const chapter = Array.from({ length: 36 }, (_, index) => verse(index + 1))

/**
 * Takes the edited item from the store, so that startEditing and saving switch the form between an
 * item and a new one. The cast is unchecked: samples opened here must be Bible items.
 */
function Passages() {
  const editingSlide = useProgramStore((state) => state.getEditingSlide()) as BibleSlide | null
  return <BibleEditor editingSlide={editingSlide} />
}

const references = 'Enter reference (e.g., Gen 1:1-3, John 3:16, Matt 2)'
/**
 * Bubbling lets listeners on window hear a key sent to the body or a field, and cancelable lets
 * preventDefault take effect. The async act waits for the state changes that follow.
 */
const key = (target: EventTarget, name: string, ctrlKey = false) =>
  act(async () => {
    target.dispatchEvent(
      new KeyboardEvent('keydown', { key: name, ctrlKey, bubbles: true, cancelable: true }),
    )
  })
const dialog = () => document.querySelector('[role="dialog"]')
/**
 * In a chapter that begins at verse 1, the box at index 15 belongs to verse 16; the tests count on
 * that.
 */
const verseBoxes = () => [
  ...document.querySelectorAll<HTMLInputElement>('[role="dialog"] input[type="checkbox"]'),
]

/**
 * Holds the listener registered last through onEscape, so a test can play Escape without a key
 * event.
 */
let pressEscape: () => void

beforeAll(loadCharacters)
beforeAll(readLaterParts)
// A fresh stub before each test undoes what a single test has replaced in it.
beforeEach(() => {
  vi.stubGlobal('church', {
    onEscape: (listener: () => void) => {
      pressEscape = listener
    },
    onSyncCatalogUpdated: () => () => {},
    // The one version here is CUVSO, while the stored sample has cuv. That makes the sample an
    // item from elsewhere, though both carry the same name.
    getBibleVersions: async () => [{ id: 'CUVSO', name: '和合本', language: 'zh', downloaded: true }],
    getBibleBooks: async () => books,
    searchBible: async () => [],
    getBibleVerses: async () => chapter,
    // The chapter number is ignored: John gives its 36 verses for any chapter, other books give
    // none. So 太 5 is a valid reference without words.
    getChapterVerses: async (_version: string, book: string) => (book === '约翰福音' ? chapter : []),
    getBibleVersesByList: async (_version: string, _book: string, _chapter: number, verses: number[]) =>
      chapter.filter(({ Verse }) => verses.includes(Verse)),
  })
})
afterEach(closeEditor)

test('typed references are gathered, shown at once, and cut into items of a fitting length', async () => {
  openProgram({})
  await show(<Passages />)
  // Mixes a traditional character, both kinds of semicolon, a range past the chapter's end, a
  // passage without words and an unknown book. Two passages come out of it, and 诗 stays in the
  // field.
  await type(references, '約 3:16-99；太 5; 约 3; 诗')
  await press('Parse & Add')
  expect(field(references)?.value).toBe('诗')
  const style = { text: { fontSize: 80 } }
  // The style is put on the draft in the store, not in the form; it must still reach the items
  // that are added.
  await act(async () => held().setCreationDraft({ ...held().creationDraft!, style }))
  expect(held().creationDraft).toMatchObject({
    type: 'bible',
    title: '约翰福音 3:16-36 and more (2 in all)',
    versionId: 'CUVSO',
    versionName: '和合本',
  })

  await press('Add to Program')
  const titles = held().program.map(({ title }) => title)
  // Cut into two items, each is named after its own passage instead of the joint title above.
  expect(titles).toEqual(['约翰福音 3:16-36', '约翰福音 3:1-36'])
  expect(held().program[0]).toMatchObject({ style, framesByProfile: {} })
  expect(held()).toMatchObject({ currentIndex: 1, creationDraft: null })
  expect(field(references)?.value).toBe('诗')
})

test('a reference that is typed before the books are known waits for them', async () => {
  // Replaced by the promise's resolver once the books are asked for, so the test decides when they
  // arrive.
  let answer = (_books: typeof books) => {}
  vi.stubGlobal('church', { ...church, getBibleBooks: () => new Promise((resolve) => (answer = resolve)) })
  openProgram({})
  await show(<Passages />)
  await type(references, '约 3:16')
  await press('Parse & Add')
  expect(field(references)?.value).toBe('约 3:16')
  // Nobody presses the button again: the arrival of the books alone must finish the request.
  await act(async () => answer(books))
  expect(field(references)?.value).toBe('')
  expect(held().creationDraft).toMatchObject({ title: '约翰福音 3:16' })
})

test('what can’t be read stays in the field', async () => {
  openProgram({})
  await show(<Passages />)
  // Two ways to fail: the first text holds no reference, the second names a known book whose
  // chapter has no verses.
  for (const text of ['神爱世人', '太 5']) {
    await type(references, text)
    await press('Parse & Add')
    expect(field(references)?.value).toBe(text)
  }
  expect(button('Add to Program')?.disabled).toBe(true)

  await type(references, '约 3；腊 8:28')
  await press('Parse & Add')
  expect(field(references)?.value).toBe('腊 8:28')
  expect(button('Add to Program')?.disabled).toBe(false)
})

test('an item keeps its version’s name and its length when it is edited', async () => {
  // Saving words must turn placeholder off, which is expected below.
  const stored = { ...bible('a'), placeholder: true }
  openProgram({ program: [stored] })
  await show(<Passages />)
  await act(async () => held().startEditing('a'))
  // One more empty turn lets work begun by the edit settle before anything is typed.
  await act(async () => {})
  await type(references, '约 3')
  await press('Parse & Add')
  // An edit must not show up as the draft of a new item.
  expect(held().creationDraft).toBeNull()
  await press('Save Changes')
  expect(held().program).toHaveLength(1)
  expect(held().program[0]).toMatchObject({
    title: '约翰福音 3:1-6 and more (2 in all)',
    versionId: 'cuv',
    versionName: '和合本',
    placeholder: false,
  })
  expect(button('Save Changes')).toBeUndefined()

  // That version isn't on this computer: the next item is made with one that is.
  await type(references, '约 3')
  await press('Parse & Add')
  expect(held().creationDraft).toMatchObject({ versionId: 'CUVSO' })
})

test('a reading that somebody has named keeps its name when its words are looked through', async () => {
  openProgram({ program: [{ ...bible('a'), title: 'Call to worship' }] })
  await show(<Passages />)
  await act(async () => held().startEditing('a'))
  await press('Save Changes')
  expect(held().program[0].title).toBe('Call to worship')
})

test('who types faster than the passages are read loses nothing and adds nothing twice', async () => {
  // Collects the resolver of each read, so that reads stay open while more is typed.
  const answers: ((verses: typeof chapter) => void)[] = []
  Object.assign(church, { getChapterVerses: () => new Promise((resolve) => answers.push(resolve)) })
  openProgram({})
  await show(<Passages />)
  await type(references, '约 3')
  await press('Parse & Add')
  await press('Parse & Add')
  await type(references, '太 5')
  await act(async () => {
    // Answers whatever was asked for. Had the second press read the chapter again, the title would
    // speak of two passages.
    for (const answer of answers) answer(chapter)
  })
  expect(held().creationDraft).toMatchObject({ title: '约翰福音 3:1-36' })
  expect(field(references)?.value).toBe('太 5')
})

test('a passage is picked with the keyboard alone, and the keys stay in the dialog', async () => {
  openProgram({})
  await show(<Passages />)
  const leaked = vi.fn()
  window.addEventListener('keydown', leaked)
  field(references)!.focus()
  // With the focus in a text field, Ctrl+B must not open the dialog; after the blur it does.
  await key(field(references)!, 'b', true)
  expect(dialog()).toBeNull()
  field(references)!.blur()
  await key(document.body, 'b', true)
  // Keys pressed before the dialog was open may reach window. Counting starts here.
  leaked.mockClear()

  // The letters y and h find 约翰福音, Enter takes it, 3 and Enter take the chapter, and 16-18 with
  // Enter checks three verses.
  for (const name of ['y', 'h', 'Enter', '3', 'Enter', '1', '6', '-', '1', '8', 'Enter']) {
    await key(document.body, name)
  }
  expect(verseBoxes().flatMap(({ checked }, index) => (checked ? index + 1 : []))).toEqual([16, 17, 18])
  await key(document.body, '7')
  expect(leaked).not.toHaveBeenCalled()
  await key(document.body, 'Enter', true)
  expect(held().creationDraft).toMatchObject({ title: '约翰福音 3:16-18' })
  window.removeEventListener('keydown', leaked)
})

test('each Escape takes back one thing', async () => {
  openProgram({})
  await show(<Passages />)
  await press('Open Scripture Selector')
  await key(document.body, 'y')
  // Undefined stands for no typed text and for no dialog alike, hence the separate check that the
  // dialog is still open after the first Escape.
  const typed = () => dialog()?.querySelector('[role="status"]')?.textContent
  expect(typed()).toBe('Input: y (1 match)')
  await act(async () => pressEscape())
  expect(typed()).toBeUndefined()
  expect(dialog()).not.toBeNull()
  await act(async () => pressEscape())
  // Closed, it takes no more keys.
  await key(document.body, 'y')
  expect(typed()).toBeUndefined()
})

test('the mouse takes or leaves every verse it is drawn over', async () => {
  openProgram({})
  await show(<Passages />)
  await press('Open Scripture Selector')
  for (const name of ['y', 'Enter', '3', 'Enter']) await key(document.body, name)
  // Plays one stroke: pressed on the first verse, moved over the others, released on window.
  const drag = (...verses: number[]) =>
    act(async () => {
      for (const [index, number] of verses.entries()) {
        const type = index === 0 ? 'mousedown' : 'mouseover'
        verseBoxes()[number - 1].dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }))
      }
      window.dispatchEvent(new MouseEvent('mouseup'))
    })
  const checked = () => verseBoxes().flatMap((box, index) => (box.checked ? index + 1 : []))
  await drag(4, 5, 6)
  expect(checked()).toEqual([4, 5, 6])
  // The stroke starts on 5, which is checked, so it unchecks: 5 and 6 are dropped, 7 stays
  // unchecked, and 4 is left.
  await drag(5, 6, 7)
  expect(checked()).toEqual([4])
})
