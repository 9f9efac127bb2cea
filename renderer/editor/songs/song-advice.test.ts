/*
 * Pins down the exact text that is sent to the model, with its numbering, the shortened lyrics and
 * the words used when the artist or the theme is empty.
 */
import { expect, test } from 'vitest'
import type { SongDetail } from '../../../bridge/records'
import { writeAdviceQuestion } from './use-song-advice'

const song = (title: string, lyrics: string, artistName = '') => ({ title, lyrics, artistName }) as SongDetail

test('the model gets the theme as typed, and of long songs the beginning', () => {
  // One at the limit and one just past it: 300 characters stay whole, 301 lose the last and gain
  // three dots.
  const [whole, cut] = ['字'.repeat(300), '字'.repeat(301)]
  expect(writeAdviceQuestion(' 差遣', [song('甲', whole, '某人'), song('乙', cut)])).toBe(
    `敬拜主题/意图： 差遣\n\n候选诗歌列表：\n\n1. 《甲》（某人）\n${whole}\n\n2. 《乙》（未知）\n${whole}...`,
  )
  expect(writeAdviceQuestion('', [])).toContain('（未指定，请根据歌曲内容分析共同主题）')
})
