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
  ['was taken along', () => at('gone', '见证 1.mp4'), () => at('stick', '见证 1.mp4')],
  ['comes from another system', () => 'D:\\Films\\见证 1.mp4', () => at('stick', '见证 1.mp4')],
  ['still lies in its place', () => at('films', '见证 1.mp4'), () => at('films', '见证 1.mp4')],
  ['was forgotten', () => at('gone', '宣教.mp4'), () => at('gone', '宣教.mp4')],
])('a film beside its programme is found when it %s', async (_name, path, expected) => {
  await media('stick/见证 1.mp4')
  await media('films/见证 1.mp4')
  const film = { type: 'video', id: 'film', title: '', filePath: path() } as Slide
  const programme = programmeOf([film])
  expect((await findFilmsBeside(programme, at('stick'))).program).toMatchObject([{ filePath: expected() }])
})
