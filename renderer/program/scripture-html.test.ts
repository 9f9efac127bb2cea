/*
 * Covers the way from Bible verses to the markup on a screen: cleaning the verse text, numbering
 * and grouping verses, joining passages, and choosing the title and content for one output. The
 * cases begin with single strings and end with whole items whose frames say what each screen
 * shows. Expected markup is written out or built by the small helpers here, not by the code under
 * test.
 */
import { expect, test } from 'vitest'
import { bible, passage } from './samples.fixture'
import {
  getBibleFrameTitle,
  getBibleSlideContent,
  getShownVerses,
  passagesToHtml,
  renderBibleFrame,
  renderScriptureHtml,
  renderVersesHtml,
} from './scripture-html'

// Dangerous elements go before single tags. In the row about pieces, taking out the inner script
// element leaves "<script>alert(1)", and the tag that was joined in this way is then dropped by
// the second step.
test.each([
  ['emphasis stays', 'a <b>bold</b> <EM>word</EM>', 'a <b>bold</b> <EM>word</EM>'],
  ['a script goes with its content', 'a<script src="x">\nalert(1)\n</script>b', 'ab'],
  ['other tags leave their text', '<span>a</span><br><blockquote>b</blockquote>', 'ab'],
  ['attributes go', '<u class="x" onclick="y">a</u >', '<u>a</u>'],
  ['pieces never join into a tag', '<scr<script></script>ipt>alert(1)', 'alert(1)'],
  ['a lone bracket is text', 'a < b', 'a < b'],
])('in verse text %s', (_name, scripture, expected) => {
  expect(renderScriptureHtml(scripture)).toBe(expected)
})

const number = (verse: number) => `<sup class="verse-number">${verse}</sup>`
const marked = (starts: number[]) =>
  [1, 2, 3, 4].map((Verse) => ({
    Verse,
    Scripture: 'x',
    ...(starts.includes(Verse) && { ParagraphStart: 1 }),
  }))

test.each([
  ['one line without marks', [], '1 2 3 4'],
  ['the verses before the first mark are one too', [3], '1 2\n3 4'],
  ['a mark on the first verse opens no empty one', [1, 4], '1 2 3\n4'],
])('paragraphs: %s', (_name, starts, expected) => {
  const lines = renderVersesHtml(marked(starts), 'paragraph')
  // Each digit in the table stands for a whole verse, so "1 2\n3 4" means two lines of two
  // numbered verses.
  expect(lines).toBe(expected.replace(/\d/g, (verse) => `${number(Number(verse))}x`))
})

test('several passages have headers and dividers, an edited one only its text', () => {
  const second = { ...passage(4, 1), reference: 'A < B & "C"' }
  expect(passagesToHtml([{ ...passage(3, 2), editedContent: 'In short' }, second])).toBe(
    [
      'In short',
      '<div class="passage-divider"></div>',
      '<div class="passage-header">A &lt; B &amp; &quot;C&quot;</div>',
      `${number(1)}verse 4:1`,
    ].join('\n'),
  )
  expect(passagesToHtml([passage(3, 1)])).toBe(`${number(1)}verse 3:1`)
  // An empty string is still an edited text here: the passage shows nothing instead of going back
  // to its verses.
  expect(passagesToHtml([{ ...passage(3, 1), editedContent: '' }])).toBe('')
})

test('typed lines keep the numbers of the verses that they stand for', () => {
  // This parts into five lines, as the blank one stays with " and on". "40 days" looks like a
  // numbered verse, but the passage has no verse 40, so the number remains part of the words and
  // the line belongs to verse 2.
  const typed = { ...passage(3, 3), editedContent: '1 One\n and on\n\n2 Two\n40 days\n3 Three' }
  // For an edited passage, the indices of a frame count typed lines, not verses.
  const show = (startVerseIndex: number, endVerseIndex: number) =>
    renderBibleFrame(typed, { passageIndex: 0, startVerseIndex, endVerseIndex })
  expect(show(0, 1)).toBe(`${number(1)}One\n and on\n`)
  expect(show(2, 4)).toBe(`${number(2)}Two\n40 days\n${number(3)}Three`)
  expect(getShownVerses(typed).map(({ verse }) => verse?.Verse)).toEqual([1, 1, 2, 2, 3])
})

test('each passage is labelled with the version of its words, one of an earlier file with that of its item', () => {
  const passages = [{ ...passage(3, 1), versionId: 'KJV', versionName: 'King James Version' }, passage(4, 1)]
  // Each frame begins its passage, since a title is empty anywhere else.
  const frames = passages.map((_, passageIndex) => ({ passageIndex, startVerseIndex: 0, endVerseIndex: 0 }))
  const titles = frames.map((_, currentFrame) =>
    getBibleFrameTitle(
      { ...bible('a', { stage: { frames, currentFrame, dirty: false } }), passages, versionName: '和合本' },
      'stage',
    ),
  )
  expect(titles[0]).toContain('>King James Version<')
  expect(titles[1]).toContain('>和合本<')
})

test('the title stands where a passage begins', () => {
  const frame = (passageIndex: number, verse: number) => ({
    passageIndex,
    startVerseIndex: verse,
    endVerseIndex: verse,
  })
  // The second number is an index: frame(0, 1) shows verse 3:2, going on with the passage of the
  // frame before it, and so has no title.
  const frames = [frame(0, 0), frame(0, 1), frame(1, 0)]
  const show = (currentFrame: number) => ({
    ...bible('a', { stage: { frames, currentFrame, dirty: false } }),
    passages: [passage(3, 2), passage(4, 1)],
  })
  const version = ' <span class="bible-version">和合本</span>'
  // Index 3 lies behind the last frame and gives an empty title, not an error.
  expect([0, 1, 2, 3].map((index) => getBibleFrameTitle(show(index), 'stage'))).toEqual([
    `约翰福音 3:1-2${version}`,
    '',
    `约翰福音 4:1-1${version}`,
    '',
  ])
  expect(getBibleSlideContent(show(1), 'stage')).toBe(`${number(2)}verse 3:2`)
  // An output whose screens haven't been measured shows everything.
  expect(getBibleFrameTitle(show(1), 'other')).toBe(`约翰福音 3:1-2${version}`)
  expect(getBibleSlideContent(show(1), 'other')).toContain('verse 4:1')
})
