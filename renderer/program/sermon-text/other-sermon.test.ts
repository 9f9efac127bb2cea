/*
 * Holds isOtherSermon to both of its answers: true where another text has taken the place of the
 * last, false where the same one was only changed. Long samples are cut from Bible letters read at
 * import, and go in either bare or through fillIn, which surrounds them with the wording of one
 * shared template. The first test compares different letters, the second a letter with a changed
 * copy of itself, and the last one short texts around the limits.
 */
import { beforeAll, expect, test } from 'vitest'
import { SERMON_TEMPLATES } from '../../sermon/preaching/sermon-templates'
import { loadCharacters, toTraditional } from '../../texts/traditional'
import { isOtherSermon } from './other-sermon'

/** Letters to churches are the nearest that the repository has to what is preached. */
const letters = import.meta.glob<string>('../../../resources/bible/CUVSO/{50,51,58,59,60,62}-*.txt', {
  query: '?raw',
  import: 'default',
  eager: true,
})
/**
 * Each verse loses its reference and gets an empty line above it, so that it counts as a
 * paragraph, which fillIn relies on when it splits at empty lines.
 */
const sermons = Object.values(letters).map((letter) => letter.replace(/^\S+ \d+:\d+ /gm, '\n').slice(0, 4000))
const [template] = SERMON_TEMPLATES

/** Written into the template, whose own lines nobody has deleted. */
const fillIn = (sermon: string) => {
  const parts = sermon.split('\n\n')
  // Each guiding line takes the next three paragraphs, as splice removes them from parts.
  // Paragraphs left after the last guide are dropped.
  return `---\ntitle: 主日\n---\n\n${template.body.replace(/^\*（.*$/gm, (guide) => `${guide}\n\n${parts.splice(0, 3).join('\n\n')}`)}`
}

beforeAll(loadCharacters)

test('no sermon passes for the last one, whatever headings and guiding lines they share', () => {
  // Both orders of two letters are tried, since isOtherSermon doesn't treat before and now alike.
  const pairs = sermons.flatMap((sermon) =>
    sermons.filter((other) => other !== sermon).map((other) => [sermon, other]),
  )
  expect(pairs.filter(([before, now]) => !isOtherSermon(before, now))).toEqual([])
  expect(pairs.filter(([before, now]) => !isOtherSermon(fillIn(before), fillIn(now)))).toEqual([])
  // What has been typed of the next one so far.
  expect(pairs.filter(([before, now]) => !isOtherSermon(before, now.slice(0, 120)))).toEqual([])
})

test.each<[string, (sermon: string) => string]>([
  ['with a word corrected in each paragraph', (sermon) => sermon.replace(/^(.{6})../gm, '$1')],
  ['with half of it written anew', (sermon) => sermon.slice(0, 2000) + sermons[0].slice(2000)],
  [
    'with every fifth letter another one, as an assistant polishes it',
    (sermon) => sermon.replace(/(.{4})./g, '$1美'),
  ],
  ['shortened to its first paragraphs', (sermon) => sermon.slice(0, 200)],
  ['in the other script', toTraditional],
  ['put into a template', fillIn],
])('a sermon is still the same %s', (_name, change) => {
  expect(sermons.filter((sermon) => isOtherSermon(sermon, change(sermon)))).toEqual([])
})

// Columns are the name, before, now and the answer. Fewer than ten letters of its own before gives
// false at once; with enough before and nothing left now it is true.
test.each([
  ['an empty template', template.body, '# 引言\n\n神就是光', false],
  [
    'a few words, and is corrected',
    '# 引言\n\n神就是光，在他毫无黑暗',
    '# 引言\n\n神是光，在他毫无黑暗',
    false,
  ],
  [
    'a few words',
    '# 引言\n\n神就是光，在他毫无黑暗\n\n# 回应祷告',
    '# 引言\n\n盼望不至于羞耻，因为神的爱\n\n# 回应祷告',
    true,
  ],
  ['a sermon that is deleted', '# 引言\n\n神就是光，在他毫无黑暗', '', true],
  ['a sermon that gives way to a template', '# 引言\n\n神就是光，在他毫无黑暗', template.body, true],
])('what stands in the place of %s', (_name, before, now, expected) => {
  expect(isOtherSermon(before, now)).toBe(expected)
})
