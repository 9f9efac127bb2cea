/*
 * Checks the summary line that buildProgramSummary makes from small programmes, one table row for
 * each case, from an empty programme to a manuscript that has to be cut.
 */
import { expect, test } from 'vitest'
import type { Slide } from '../../bridge/records'
import { buildProgramSummary } from './program-summary'
import { programmeOf } from './programme.fixture'

const song = (title: string) => ({ type: 'lyrics', title }) as Slide
const notice = (title: string) => ({ type: 'announcement', title }) as Slide
const reading = (...references: string[]) =>
  ({
    type: 'bible',
    title: '读经',
    passages: references.map((reference) => ({ reference })),
  }) as unknown as Slide
/**
 * The empty defaults let a row fill just the one field that the topic should come from.
 */
const sermon = (fields: object) =>
  ({ type: 'sermon', title: '', manuscript: '', projectionSlides: [], ...fields }) as unknown as Slide

// Each row holds a name, the items and the expected line. Four songs show the limit: three titles,
// then the total of 4.
test.each<[string, Slide[], string | undefined]>([
  ['nothing', [], undefined],
  ['items without any text', [notice(' ')], undefined],
  ['songs only, each once', [song('奇异恩典'), notice('欢迎'), song(' 奇异恩典')], '诗歌：奇异恩典'],
  ['more songs than fit', ['一', '二', '三', '四'].map(song), '诗歌：一、二、三 等4首'],
  [
    'everything',
    [
      song('一'),
      reading('约 3:16'),
      sermon({ manuscriptMeta: { title: '恩典', scripture: '罗 8' } }),
      sermon({ title: '后' }),
    ],
    '诗歌：一；经文：约 3:16、罗 8；讲道：恩典',
  ],
  [
    'placeholders',
    [
      { ...song('敬拜'), placeholder: true },
      { ...sermon({ title: '讲道' }), placeholder: true },
    ],
    '内容：敬拜、讲道',
  ],
  [
    'a sermon page',
    [sermon({ projectionSlides: [{ content: '<p>道成<b>肉身</b></p>' }] })],
    '讲道：道成 肉身',
  ],
  ['a manuscript', [sermon({ manuscript: `${'字'.repeat(80)}尾` })], `讲道：${'字'.repeat(80)}`],
])('the summary of %s', (_name, program, text) => {
  // Programmes without any text have no summary object, hence the optional access.
  expect(buildProgramSummary(programmeOf(program))?.text).toBe(text)
})
