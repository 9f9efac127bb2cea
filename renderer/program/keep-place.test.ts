/*
 * Checks that people keep seeing the same words, verse or picture when an item is edited, undone
 * or redone, and that an item of which nothing is left begins at its first page. Each test opens a
 * small programme in the store, changes it through the store's methods and then reads through
 * held() or pageOn() what stands there now. Readings need one step more: their screens must be
 * measured again after a change before a page can be read. The last test needs no store and calls
 * followSectionLooks directly.
 */
import { expect, test } from 'vitest'
import { type BiblePassage, type BibleSlide, DEFAULT_OUTPUT, type Slide } from '../../bridge/records/program'
import { rewindPages, setPlace } from './cursors'
import { hallAt } from './hall'
import { followSectionLooks } from './keep-place'
import type { SlideChanges } from './records'
import {
  bible,
  deck,
  held,
  openProgram,
  output,
  pageOn,
  passage,
  screens,
  sermon,
  song,
} from './samples.fixture'
import { performRedo, performUndo } from './undo'

/**
 * Sections are found again by their text, so a repeated chorus must read the same each time. The
 * capital 'C' in the tables is a corrected one.
 */
const CHORUS = 'c'

// The columns are the name, the sections before, the index on the screens, the sections afterwards
// and the index expected then. In the first row '3' stands at 4 and ends at 2, as everything from
// it on is unchanged at the end of the song. Where a verse is added and the shown one corrected,
// 'Come and ring' is taken at 3 and not 'Hear me' at 2, because two of its three words stand in
// the old verse, which is more than half.
test.each([
  ['verses before it are left out', ['1', CHORUS, '2', CHORUS, '3'], 4, ['2', CHORUS, '3'], 2],
  ['a verse comes before it', ['1', '2', '3'], 1, ['0', '1', '2', '3'], 2],
  ['the verses are sung in another order', ['1', '2', '3', '4'], 3, ['4', '1', '2'], 0],
  ['a word in it is corrected', ['1', '2', '3'], 1, ['1', 'two', '3'], 1],
  ['only one of two like choruses is corrected', ['1', CHORUS, '2', CHORUS], 1, ['1', 'C', '2', CHORUS], 1],
  [
    'verses around a chorus are corrected',
    ['1', CHORUS, '2', CHORUS, '3', CHORUS],
    3,
    ['one', CHORUS, '2', CHORUS, 'three', CHORUS],
    3,
  ],
  [
    'the chorus is corrected here, and the next verse',
    ['1', CHORUS, '2', CHORUS, '3'],
    1,
    ['1', 'C', 'two', CHORUS, '3'],
    1,
  ],
  [
    'a verse comes before it and it is corrected',
    ['Come', CHORUS, 'Come and sing', CHORUS],
    2,
    ['Come', CHORUS, 'Hear me', 'Come and ring', CHORUS],
    3,
  ],
  ['it is parted in two', ['1', 'Come and sing', '3'], 1, ['1', 'Come', 'and sing', '3'], 1],
  ['the song is sung from its beginning again', ['1', '2'], 1, ['1', '2', '1', '2'], 1],
  [
    'every section is parted in two',
    ['1\none', 'c\nsing', '2\ntwo', 'c\nsing'],
    3,
    ['1', 'one', 'c', 'sing', '2', 'two', 'c', 'sing'],
    6,
  ],
  [
    'each verse is joined with its chorus',
    ['1\none', 'c\nsing', '2\ntwo', 'c\nsing'],
    2,
    ['1\none\nc\nsing', '2\ntwo\nc\nsing'],
    1,
  ],
  [
    'it comes in the other script, with the chorus written once',
    ['我罪已得赦免', '瞎眼今得看见', '许多危险 试炼网罗', '瞎眼今得看见', '将来禧年 圣徒欢聚'],
    2,
    ['我罪已得赦免', '瞎眼今得看見', '許多危險，試煉網羅', '將來禧年，聖徒歡聚'],
    2,
  ],
])('the section on the screens stays there when %s', (_name, before, shown, sections, place) => {
  const store = openProgram({ program: [song('s', before, shown)] })
  const words = () => pageOn()?.content
  store.setWatchers({ isProjecting: true, isFollowed: true })
  store.startEditing('s')
  store.updateEditingDraft({ title: 'Song s', sections })
  // The draft isn't saved yet, but with isFollowed the screens already take their words from it,
  // so the place must be right while somebody is still typing.
  expect(words()).toBe(sections[place])

  store.updateSlide('s', { sections })
  store.stopEditing()
  expect(held().program).toMatchObject([{ sections, currentSection: place }])
  expect(words()).toBe(sections[place])

  // The way back must end at the section it began from, even where the number of sections changed:
  // with every section parted in two, 3 became 6 and has to become 3 again.
  performUndo()
  expect(held().program).toMatchObject([{ sections: before, currentSection: shown }])
})

/**
 * Both texts have four sections and share none. An index of 3 carried over from one to the other
 * would still exist, so only a real return to the first page passes.
 */
const HYMN = ['奇异恩典 何等甘甜', '我罪已得赦免', '许多危险 试炼网罗', '我已安然经过']
const PSALM = ['耶和华是我的牧者', '我必不至缺乏', '他使我躺卧在青草地上', '领我在可安歇的水边']
/**
 * Both ends are included and count from 1, while slice counts from 0: romans(5, 17) cuts from
 * index 4 up to 17 and holds 13 verses.
 */
const romans = (first: number, last: number): BiblePassage => ({
  ...passage(8, 39),
  verses: passage(8, 39).verses.slice(first - 1, last),
  reference: `罗马书 8:${first}-${last}`,
})
/**
 * Only the first passage gets screens here, so a reading must start with a single passage. Further
 * ones come with a change and are measured then.
 */
const reading = (passages: readonly BiblePassage[], frame = 0): BibleSlide => ({
  ...bible('i'),
  passages,
  framesByProfile: { [DEFAULT_OUTPUT]: screens(passages[0].verses.length, frame) },
})
/**
 * The index counts anew in each set: 'b' has 1 in one and 3 behind 'x', 'y' and 'a'. What makes it
 * the same picture is its address.
 */
const pictures = (...names: string[]) =>
  names.map((name, index) => ({ index, imageUrl: name, thumbnailUrl: name }))
const show = (names: string[], currentPage = 0) => ({
  ...deck('i', 0),
  pages: pictures(...names),
  currentPage,
})

/** One verse on each screen, as soon as the preview has measured them. */
function measure(): void {
  // Screens that are already measured are left alone, or the frame that was reached could be lost.
  // A missing entry counts as unmeasured, like a dirty one. Verse indexes begin at 0 again in each
  // passage, so a frame needs its passageIndex as well.
  const [item] = held().program
  if (item.type !== 'bible' || item.framesByProfile?.[DEFAULT_OUTPUT]?.dirty === false) return
  const frames = item.passages.flatMap(({ verses }, passageIndex) =>
    verses.map((_, verse) => ({ passageIndex, startVerseIndex: verse, endVerseIndex: verse })),
  )
  held().initBibleFrames('i', DEFAULT_OUTPUT, frames)
}
const shownNow = () => {
  measure()
  return pageOn()?.content
}

test.each<[string, Slide, SlideChanges, string]>([
  ['song', song('i', HYMN, 3), { sections: PSALM }, PSALM[0]],
  ['reading', reading([romans(1, 17)], 16), { passages: [romans(18, 39)] }, 'verse 8:18'],
  ['set of pictures', show(['a', 'b', 'c'], 2), { pages: pictures('d', 'e', 'f') }, 'd'],
])(
  'another %s in an item’s place begins at its first page, and so does the old one that an undo brings back',
  (_name, item, other, first) => {
    openProgram({ program: [item] })
    // The rewound item is shown first only to learn how its first page reads. The undo must bring
    // back that page, not the later one where the item was left.
    held().goTo({ program: [rewindPages(item)], currentIndex: 0 })
    const old = shownNow()
    held().goTo({ program: [item], currentIndex: 0 })
    held().updateSlide('i', other)
    expect(shownNow()).toContain(first)
    // Moving on to the second page makes the redo prove something: without this step the first
    // page could simply have been kept. The undo that follows must take back the edit and not this
    // move.
    held().goTo({ program: [setPlace(held().program[0], 1)], currentIndex: 0 })
    const second = shownNow()
    expect(second).not.toContain(first)
    performUndo()
    expect(shownNow()).toBe(old)
    performRedo()
    expect(shownNow()).toContain(first)
  },
)

// The last column is what must be seen both after the change and after its undo. Frame 3 of verses
// 5 to 17 is verse 8, which moves to index 7 once the reading begins at verse 1. In the last row
// the change itself carries currentPage 0, and still no page may turn.
test.each<[string, Slide, SlideChanges, string]>([
  [
    'a chorus goes from there that is sung elsewhere, too',
    song('i', [HYMN[0], CHORUS, HYMN[1], CHORUS, HYMN[2]], 3),
    { sections: [HYMN[0], CHORUS, HYMN[1], HYMN[2]] },
    CHORUS,
  ],
  ['a reading begins earlier', reading([romans(5, 17)], 3), { passages: [romans(1, 17)] }, 'verse 8:8'],
  [
    'another passage is read before it',
    reading([romans(5, 17)], 3),
    { passages: [passage(3, 2), romans(5, 17)] },
    'verse 8:8',
  ],
  ['pictures come before it', show(['a', 'b'], 1), { pages: pictures('x', 'y', 'a', 'b') }, 'b'],
  ['its neighbours go', show(['a', 'b', 'c'], 1), { pages: pictures('b') }, 'b'],
  ['only the title is corrected', show(['a', 'b'], 1), { title: 'Outing', currentPage: 0 }, 'b'],
])(
  'what people see stays before them when %s, and when that is undone',
  async (_name, item, changes, shown) => {
    openProgram({ program: [item] })
    held().setWatchers({ isProjecting: true })
    // The hall is worked out from the store, so this has to come after projecting is switched on
    // and before the edit. keepPlace compares the id of its slide with that of an item that comes
    // back.
    held().setHall(hallAt(held()))
    held().updateSlide('i', changes)
    expect(shownNow()).toContain(shown)
    performUndo()
    expect(shownNow()).toContain(shown)
  },
)

test('an undo that takes the chosen item away leaves another one chosen', () => {
  openProgram({ program: [song('a', ['1']), song('b', ['1'])] }).addSlide(song('c', ['1']))
  performUndo()
  // The added song was chosen at index 2. Its id is gone after the undo, so the index is cut to
  // the last one left, 1.
  expect(held()).toMatchObject({ currentIndex: 1, program: [{ id: 'a' }, { id: 'b' }] })
})

test('the section stays while the whole song is cut out and typed anew', () => {
  const store = openProgram({ program: [song('s', ['1', '2'], 1)] })
  store.setWatchers({ isProjecting: true, isFollowed: true })
  store.startEditing('s')
  store.updateEditingDraft({ title: 'Song s', sections: [] })
  // An empty draft has no section to go to, and the screens must keep the old words instead of
  // going blank.
  expect(pageOn()?.content).toBe('2')
})

test('a verse that is to be sung twice turns no page on the screens', () => {
  const store = openProgram({ program: [song('s', ['1', '2'], 1)] })
  store.setWatchers({ isProjecting: true })
  store.duplicateSection('s', 0)
  // The copy pushes '2' from 1 to 2, and currentSection has to grow with it for the same words to
  // stay.
  expect(held().program).toMatchObject([{ sections: ['1', '1', '2'], currentSection: 2 }])
})

test('a verse that came in the place of another one stays on the screens where it was before, when that is undone', () => {
  const store = openProgram({ program: [song('s', ['1', '2', '3'])] })
  store.updateSlide('s', { sections: ['1', '3', '3'] })
  store.setCurrentSection('s', 1)
  // Index 1 is '2' again after the undo, so keeping the number would show other words. The second
  // '3' already claims index 2 and the first finds no place of its own; followPage then looks for
  // the same text anywhere and arrives at 2.
  performUndo()
  expect(pageOn()?.content).toBe('3')
})

test('the last section gives way to the one before it when it goes', () => {
  openProgram({ program: [song('s', ['1', '2', '3'], 2)] }).updateSlide('s', { sections: ['1', '2'] })
  // The place behind '2' would be index 2, which is cut to 1 because two sections are left.
  // slideIndex counts from 0.
  expect(pageOn()).toMatchObject({ content: '2', slideIndex: 1, totalSlides: 2 })
})

test('a passage stays on the screens when one before it is taken out, and when that is undone', () => {
  const [first, second, third] = [passage(1, 1), passage(2, 1), passage(3, 1)]
  // One screen for each passage.
  const measured = (count: number) =>
    Array.from({ length: count }, (_, passageIndex) => ({
      passageIndex,
      startVerseIndex: 0,
      endVerseIndex: 0,
    }))
  const shown = () => pageOn()?.title
  const store = openProgram({ program: [{ ...bible('b'), passages: [first, second, third] }] })
  // The three screens must be there before frame 1 can be chosen.
  store.initBibleFrames('b', DEFAULT_OUTPUT, measured(3))
  store.setBibleFrame('b', DEFAULT_OUTPUT, 1)
  const before = shown()
  // Without this check the comparisons below would also pass if no title were shown at all.
  expect(before).toContain(second.reference)

  store.updateSlide('b', { passages: [second, third] })
  store.initBibleFrames('b', DEFAULT_OUTPUT, measured(2))
  expect(shown()).toBe(before)
  // Nothing is measured after this undo, so the title has to be right from the state that it
  // leaves.
  performUndo()
  expect(shown()).toBe(before)
})

test('the looks that an output has for single pages go with their sermon, and not with a word of it', () => {
  const write = (manuscript: string) => ({ ...sermon('s', [{}, {}]), manuscript })
  // The look belongs to the page at index 1 of the sermon 's', for this one output.
  const slideOverrides = { s: { sectionOverrides: { 1: { text: { color: 'red' } } } } }
  const profiles = [output('hall', { styleOverrides: { slideOverrides } })]
  const last = '神爱世人，甚至将他的独生子赐给他们，叫一切信他的，不至灭亡，反得永生。'
  const next = '你们要走窄门。因为引到灭亡，那门是宽的，路是大的，进去的人也多。'
  const looksOf = (now: string) =>
    followSectionLooks(profiles, write(last), write(now))[0].styleOverrides?.slideOverrides
  expect(looksOf(last.replace('独生子', '儿子'))).toEqual(slideOverrides)
  // For another sermon every page is answered with -1, so each look is dropped. The entry of the
  // item itself stays, but empty.
  expect(looksOf(next)).toEqual({ s: {} })
})
