import { execFileSync } from 'node:child_process'
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'
import type { Slide } from '../../bridge/records'
import { findFilmsBeside, findMissingMedia } from './missing-media'
import { pictureStyle, programmeOf, setUpTestFolder } from './programme.fixture'

const { at, media } = setUpTestFolder()

test('what an opened programme misses is named as its files are', async () => {
  const there = await media('在这里.jpg')
  const pages = [there, at('洗礼 1.jpg')].map((path, index) => ({
    id: `${index}`,
    projectionType: 'image' as const,
    imagePath: String(pathToFileURL(path)),
  }))
  const sermon = {
    type: 'sermon',
    id: 's',
    title: 's',
    manuscript: '',
    projectionSlides: pages,
    currentProjectionIndex: 0,
    style: pictureStyle(at('100%.png')),
  } as const
  expect((await findMissingMedia(programmeOf([sermon]))).toSorted()).toEqual([
    at('100%.png'),
    at('洗礼 1.jpg'),
  ])
})

test.each([
  ['was taken along', () => at('gone', '见证 1.mp4'), 2, () => at('stick', '见证 1.mp4')],
  ['comes from another system', () => 'D:\\Films\\见证 1.mp4', 2, () => at('stick', '见证 1.mp4')],
  ['still lies in its place', () => at('films', '见证 1.mp4'), 2, () => at('films', '见证 1.mp4')],
  ['only shares its name', () => at('gone', '见证 1.mp4'), 60, () => at('gone', '见证 1.mp4')],
  ['was forgotten', () => at('gone', '宣教.mp4'), 2, () => at('gone', '宣教.mp4')],
])('a film beside its programme that %s', async (_name, path, duration, expected) => {
  await media('films/见证 1.mp4')
  const picture = ['-f', 'lavfi', '-i', 'color=navy:size=64x36:rate=5:duration=2']
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...picture, await media('stick/见证 1.mp4')])
  const film = { type: 'video', id: 'film', title: '', filePath: path(), duration } as Slide
  const { program } = await findFilmsBeside(programmeOf([film]), at('stick'))
  expect(program).toMatchObject([{ filePath: expected() }])
})
