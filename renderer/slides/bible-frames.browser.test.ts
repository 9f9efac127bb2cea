/*
 * Checks in a real browser page how Bible passages are cut into screens, since the cut rests on
 * measured text. The tests share one page: passages and styles are built on this side, sent into
 * the page, cut there, and the results come back for comparison. The drawing tests look for lost,
 * cut or loosely packed verses; the others cover limits, markup in verse text and foreign style
 * sheets.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { BiblePassage, BibleSlide } from '../../bridge/records/program'
import type { SlideStyle } from '../../bridge/records/style'
import psalms from '../../resources/bible/CUVSO/19-psalms.txt?raw'
import { openWithModule } from '../../tests/support/real-page'
import { fitStyle } from '../program/margins'
import { DEFAULT_STYLE, withBibleDefaultAlignment } from '../program/style'
import { toTraditional } from '../texts/traditional'

/**
 * Exists only inside the page: use it in functions passed to `page.evaluate`, which run there and
 * get their values through the argument, not through closures.
 */
declare const subject: typeof import('./draw-screen.fixture')

let page: Page
let close: () => Promise<void>

beforeAll(async () => {
  ;({ page, close } = await openWithModule(new URL('./draw-screen.fixture.tsx', import.meta.url)))
})
// Wrapped in a function because `close` has no value until `beforeAll` has run.
afterAll(() => close())

const WORDS = '你的话是我脚前的灯是我路上的光我心切慕你的救恩仰望你的应许'

/** As long as the longest psalm: 176 verses of 14 to 45 characters, one of them marked up. */
function longPassage(): BiblePassage {
  const verses = Array.from({ length: 176 }, (_, index) => {
    // 17 and 32 share no factor, so 32 verses in a row have 32 different lengths: 14, 31, 16, 33
    // and so on.
    const length = 14 + ((index * 17) % 32)
    const text = Array.from({ length }, (_, at) => WORDS[(index + at) % WORDS.length]).join('')
    return {
      Verse: index + 1,
      Scripture: index % 9 === 0 ? `<u>${text.slice(0, 4)}</u>${text.slice(4)}。` : `${text}。`,
    }
  })
  return { bookName: '诗篇', bookAbbName: '诗', chapter: 119, verses, reference: '诗篇 119:1-176' }
}

function englishPassage(): BiblePassage {
  const verses = Array.from({ length: 40 }, (_, index) => ({
    Verse: index + 1,
    Scripture: 'Thy word is a lamp unto my feet, and a light unto my path. '.repeat(1 + (index % 4)).trim(),
  }))
  return { bookName: 'Psalms', bookAbbName: 'Ps', chapter: 18, verses, reference: 'Psalms 18:1-40' }
}

function bibleStyle(fontSize: number, layout: Partial<SlideStyle['layout']> = {}): SlideStyle {
  const style = withBibleDefaultAlignment(DEFAULT_STYLE)
  return { ...style, text: { ...style.text, fontSize }, layout: { ...style.layout, ...layout } }
}

/** Cuts the item into screens and draws each as an output does. */
function drawScreens(passages: BiblePassage[], programStyle: SlideStyle, width: number, height: number) {
  // The same fitted style cuts and draws; with two different ones the overflow would say nothing
  // about the cut.
  const style = fitStyle(programStyle, { width, height })
  return page.evaluate(
    ({ passages, style, width, height }) => {
      const frames = subject.calculateAllFrames(passages, style, { width, height }, '和合本')
      return frames.map((_, currentFrame) => {
        const framesByProfile = { stage: { frames, currentFrame, dirty: false } }
        const slide = { versionName: '和合本', passages, framesByProfile } as unknown as BibleSlide
        return subject.drawScreen(slide, 'stage', style, { width, height })
      })
    },
    { passages, style, width, height },
  )
}

/** The longest psalm as it is printed, with its clauses, names and punctuation. */
function printedPsalm(): BiblePassage {
  const verses = psalms.split('\n').flatMap((line) => {
    // Lines of other chapters don't match, leave `verse` undefined and are dropped through the
    // empty array.
    const [, verse, text] = /^诗 119:(\d+) (.*)$/.exec(line) ?? []
    return verse ? { Verse: Number(verse), Scripture: text } : []
  })
  return { ...longPassage(), verses }
}

/** The margins of a background with a face on its right side. */
const BESIDE_FACE: Partial<SlideStyle['layout']> = { paddingLeft: 187, paddingRight: 762 }

const READINGS: readonly [string, () => BiblePassage][] = [
  ['the longest psalm', printedPsalm],
  [
    'the same in Traditional characters',
    () => {
      const { verses, ...psalm } = printedPsalm()
      return {
        ...psalm,
        verses: verses.map((verse) => ({ ...verse, Scripture: toTraditional(verse.Scripture) })),
      }
    },
  ],
  ['an English psalm', englishPassage],
  [
    'verses in two languages',
    () => {
      const english = englishPassage()
      // Only as many as the English passage has, since each verse looks up its partner by index.
      const verses = printedPsalm().verses.slice(0, 40)
      const mixed = verses.map((verse, index) => ({
        ...verse,
        Scripture: `${verse.Scripture} ${english.verses[index].Scripture}`,
      }))
      return { ...english, verses: mixed }
    },
  ],
]

describe.each(READINGS)('%s', (_name, read) => {
  test.each([
    [1920, 1080, 48],
    [1920, 1080, 72],
    [1024, 768, 40],
    [1024, 768, 72],
    [600, 800, 48],
    [1080, 1920, 96],
    [1920, 1080, 48, BESIDE_FACE],
    [1024, 768, 48, BESIDE_FACE],
  ])('on %i by %i at %i px is neither cut nor spread thin', async (width, height, fontSize, layout = {}) => {
    const passage = read()
    const screens = await drawScreens([passage], bibleStyle(fontSize, layout), width, height)
    const printed = passage.verses.map(({ Verse, Scripture }) => `${Verse}${Scripture}`).join('\n')
    // Number and text follow each other directly, as in the drawn text. This one comparison finds
    // verses that are lost, doubled, out of order or altered.
    expect(screens.map(({ text }) => text).join('\n')).toBe(printed)
    expect(screens.filter(({ sticksOut }) => sticksOut)).toEqual([])
    // An overflow of up to 1 px is tolerated, and a verse alone on its screen may be higher than
    // it.
    const cut = screens.filter(({ overflow, verses }) => overflow > 1 && verses.length > 1)
    expect(cut).toEqual([])
    // No screen has room for the verse after it, its distance and a title.
    const spare = screens
      .slice(0, -1)
      .map(({ overflow }, index) => -overflow - screens[index + 1].firstHeight)
    // Spare is what would be left with the next screen's first verse added: 100 px free and a
    // verse of 60 leave 40. At 48 px the limit is 72. The last screen is left out, since nothing
    // follows it.
    expect(Math.max(...spare)).toBeLessThan(1.5 * fontSize)
  })
})

const CANVASES = [
  [1920, 1080],
  [1024, 768],
  [3840, 1080],
] as const

describe.each(CANVASES)('on a canvas of %i by %i', (width, height) => {
  test.each([48, 60, 72, 96])('at %i px every verse stands whole on exactly one screen', async (fontSize) => {
    const passages = [longPassage(), englishPassage()]
    const screens = await drawScreens(passages, bibleStyle(fontSize), width, height)
    // The numbers 1 to 176, then 1 to 40: a verse that is missing, repeated or moved breaks the
    // equality.
    const expected = passages.flatMap((passage) => passage.verses.map((verse) => verse.Verse))
    expect(screens.flatMap((screen) => screen.verses)).toEqual(expected)
    // A verse that is higher than the canvas can only stand alone.
    const cut = screens.filter((screen) => screen.overflow > 1 && screen.verses.length > 1)
    expect(cut).toEqual([])
  })
})

test.each([48, 96])(
  'verses that were typed anew are parted like the printed ones, at %i px',
  async (fontSize) => {
    const printed = longPassage()
    const lines = printed.verses.map(({ Verse, Scripture }) => `${Verse} ${Scripture.replace(/<.*?>/g, '')}`)
    // One changed character, in the first verse, makes the typed text differ from the printed one;
    // `replace` with a string touches the first match only.
    const typed = { ...printed, editedContent: lines.join('\n').replace('灯', '燈') }
    const [before, after] = await Promise.all(
      [printed, typed].map((passage) => drawScreens([passage], bibleStyle(fontSize), 1024, 768)),
    )
    const parting = (screens: typeof before) => screens.map(({ verses, overflow }) => ({ verses, overflow }))
    expect(parting(after)).toEqual(parting(before))
  },
)

test('screens are well filled', async () => {
  // The limit comes to 213 px. The last screen is left out because it holds whatever remains.
  const screens = await drawScreens([longPassage()], bibleStyle(48), 1920, 1080)
  // One more verse of two lines, its distance and the room kept for a title: no screen has more to spare.
  expect(Math.max(...screens.slice(0, -1).map((screen) => -screen.overflow))).toBeLessThan(2 * 77 + 24 + 35)
})

// Paddings that use up the height make each verse too high, so 5 verses need 5 screens; without
// verses there is still one.
test.each([
  ['no room at all', { paddingTop: 600, paddingBottom: 600 }, 5, 5],
  ['a passage that fits', {}, 5, 1],
  ['a passage without verses', {}, 0, 1],
])('%s', async (_name, layout, verseCount, expected) => {
  const passage = { ...longPassage(), verses: longPassage().verses.slice(0, verseCount) }
  const frames = await page.evaluate(
    ({ passage, style }) => subject.calculatePassageFrames(passage, 3, style),
    { passage, style: bibleStyle(48, layout) },
  )
  expect(frames).toHaveLength(expected)
  // The last frame ends with the last verse, index 4 of 5 verses; without verses, -1 is raised to
  // 0.
  expect(frames.at(-1)).toMatchObject({ passageIndex: 3, endVerseIndex: Math.max(0, verseCount - 1) })
})

test('verse text from a file never becomes live in the page', async () => {
  // If this were parsed as an element, its picture would fail to load and the handler would set
  // the flag. The cast below puts it in the verse number too.
  const attack = '<img src=x onerror="window.attacked = true" '
  const verses = [
    { Verse: attack as unknown as number, Scripture: attack },
    { Verse: 2, Scripture: attack },
  ]
  const left = await page.evaluate(
    async ({ passage, style }) => {
      subject.calculatePassageFrames(passage, 0, style)
      // A picture of the passage would have failed before this one does.
      await new Promise((resolve) => {
        const own = new Image()
        own.onerror = resolve
        own.src = 'x'
      })
      // An empty body also shows that the measuring box was removed again.
      return { attacked: 'attacked' in window, boxes: document.body.children.length }
    },
    { passage: { ...longPassage(), verses, reference: attack }, style: bibleStyle(48) },
  )
  expect(left).toEqual({ attacked: false, boxes: 0 })
})

test("the editor's own style sheets don't change the measure", async () => {
  const measure = () => drawCount(bibleStyle(60))
  const before = await measure()
  // The sheet stays in the shared page, so tests placed after this one would run with it.
  await page.addStyleTag({
    content: 'body, p, div { line-height: 3; letter-spacing: 9px; margin: 40px } sup { font-size: 3em }',
  })
  expect(await measure()).toBe(before)
})

function drawCount(style: SlideStyle): Promise<number> {
  return page.evaluate(({ passage, style }) => subject.calculatePassageFrames(passage, 0, style).length, {
    passage: longPassage(),
    style,
  })
}
