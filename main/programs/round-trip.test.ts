/*
 * Proves that a package carries a programme and its media to another place. One test builds a
 * programme of eight different slides, saves it, moves the package, deletes the media it was made
 * from and opens it again. The result is checked in two passes: first the data with the file paths
 * blanked, since these have to differ, then the content of the files behind the new paths. The
 * second pass works because the media files of the fixture hold their own original path as text.
 */
import { mkdir, readFile, rename, rm } from 'node:fs/promises'
import { expect, test, vi } from 'vitest'
import type { Slide } from '../../bridge/records'
import { loadPackage } from './package-reader'
import { savePackage } from './package-writer'
import {
  announcement,
  pictureStyle as picture,
  plainStyle,
  programmeOf,
  setUpTestFolder,
} from './programme.fixture'

vi.mock('../../shell', () => ({ app: { isPackaged: true, getVersion: () => '1.2.3' } }))

const { at, media: mediaAt } = setUpTestFolder()
const media = (name: string) => mediaAt(`media/${name}`)

test('a programme of every kind opens elsewhere as it was, with every file', async () => {
  // Two pictures share a base name but lie in different folders, and two others differ in name
  // only by upper and lower case, so the package has to tell them apart by more than the name. The
  // first is also used by several styles: the song's and the overrides of a profile.
  const shared = await media('图片/湖 #1 100%? "晨".jpg')
  const sameName = await media('other/湖 #1 100%? "晨".jpg')
  const otherCase = await media('case/LAKE.PNG')
  const lowerCase = await media('case2/lake.png')
  const page = async (id: string, index: number) => {
    const imageUrl = await media(`cache/${id}/page-${index}.png`)
    return { index, imageUrl, thumbnailUrl: imageUrl }
  }
  // The ids "deck" and "Deck" would be one folder on a file system that ignores case. The video
  // points to a file that isn't made here, and the sermon has a field that the cast hides from the
  // type check; both have to come back unchanged.
  const programme = programmeOf(
    [
      {
        type: 'lyrics',
        id: 'song',
        title: '奇异恩典',
        sections: ['一', { content: '二', label: '领唱', style: { text: { fontSize: 40 } } }],
        currentSection: 1,
        style: { ...picture(shared), text: { fontSize: 80 } },
      },
      {
        type: 'bible',
        id: 'reading',
        title: 'John 3',
        versionId: 'kjv',
        versionName: 'KJV',
        passages: [
          {
            bookName: 'John',
            bookAbbName: 'Jn',
            chapter: 3,
            verses: [{ Verse: 16, Scripture: 'For God' }],
            reference: 'John 3:16',
          },
        ],
        framesByProfile: { a: { frames: [], currentFrame: 0, dirty: false } },
      },
      {
        ...announcement('news', sameName),
        content: '<b>茶</b>',
        widgets: [{ id: 'w', type: 'clock', position: 'center', format: '24h', showSeconds: true }],
      } as Slide,
      {
        type: 'ppt',
        id: 'deck',
        title: 'Deck',
        filePath: await media('deck.pptx'),
        pages: [await page('d', 0), await page('d', 1)],
        currentPage: 1,
      },
      {
        type: 'pdf',
        id: 'Deck',
        title: 'Same folder on Windows',
        filePath: await media('x/deck.pdf'),
        pages: [await page('D', 0)],
        currentPage: 0,
      },
      {
        type: 'image',
        id: 'photos',
        title: 'Photos',
        pages: [
          { index: 0, imageUrl: otherCase, thumbnailUrl: otherCase, storageMode: 'external', width: 3 },
          { index: 1, imageUrl: lowerCase, thumbnailUrl: lowerCase, storageMode: 'managed' },
        ],
        currentPage: 0,
      },
      {
        type: 'video',
        id: 'clip',
        title: 'Clip',
        filePath: '/elsewhere/clip.mp4',
        playbackState: {
          isPlaying: false,
          currentTime: 3,
          duration: 9,
          volume: 1,
          playbackRate: 1,
          muted: false,
        },
      },
      {
        type: 'sermon',
        id: 'sermon',
        title: '道',
        manuscript: '# 道\n',
        projectionSlides: [{ id: 's', projectionType: 'points', items: ['a'] }],
        currentProjectionIndex: 0,
        aFieldOfTomorrow: 7,
      } as Slide,
    ],
    {
      defaultStyle: { ...plainStyle, ...picture(otherCase) },
      profiles: [
        {
          id: 'p',
          name: 'Stage',
          canvasWidth: 800,
          canvasHeight: 600,
          styleOverrides: {
            ...picture(lowerCase),
            slideOverrides: { song: picture(shared), gone: picture(shared) },
          },
        },
        {
          id: 'q',
          name: 'Plain',
          canvasWidth: 800,
          canvasHeight: 600,
          styleOverrides: { text: { fontSize: 9 } },
        },
      ],
      displayAssignments: { p: 2 },
      globalWidgets: [{ id: 'g', type: 'date', position: 'top-left' }],
    },
  )

  await savePackage(programme, at('主日 #1.qz'), { includeOriginals: true })
  await mkdir(at('usb stick'))
  await rename(at('主日 #1.qz'), at('usb stick', 'sunday.qz'))
  // Without this step, paths that still led to the old media would pass the reads below.
  await rm(at('media'), { recursive: true })
  const opened = await loadPackage(at('usb stick', 'sunday.qz'))

  const [song, reading, news, deck, pdf, photos, ...others] = opened.program
  const original = programme.program
  // The video and the sermon, positions 6 and 7, are compared whole, with the video's path.
  expect(others).toEqual(original.slice(6))
  // toEqual treats an undefined field like an absent one, so the next line checks separately that
  // framesByProfile is really gone.
  expect({ ...reading, framesByProfile: undefined }).toEqual({ ...original[1], framesByProfile: undefined })
  expect('framesByProfile' in reading).toBe(false)
  // Apart from where the files lie now, nothing else has changed.
  const withoutPaths = (value: unknown) =>
    JSON.parse(JSON.stringify(value), (key, entry) =>
      /^(path|filePath|imageUrl|thumbnailUrl)$/.test(key) ? '' : entry,
    )
  expect(withoutPaths([song, news, deck, pdf, photos])).toEqual(
    withoutPaths([original[0], original[2], original[3], original[4], original[5]]),
  )
  // No slide has the id "gone", so its override is expected to be dropped on the way, while the
  // one for "song" stays.
  const { gone, ...kept } = programme.profiles[0].styleOverrides?.slideOverrides ?? {}
  // Makes sure that there was such an override to lose; otherwise the comparison below would prove
  // nothing about it.
  expect(gone).toBeDefined()
  expect(withoutPaths(opened.profiles)).toEqual(
    withoutPaths([
      {
        ...programme.profiles[0],
        styleOverrides: { ...programme.profiles[0].styleOverrides, slideOverrides: kept },
      },
      programme.profiles[1],
    ]),
  )
  expect(opened.displayAssignments).toEqual({ p: 2 })
  expect(opened.globalWidgets).toEqual(programme.globalWidgets)

  const textAt = (path?: string) => readFile(path ?? '', 'utf8')
  // The text names the source file, so this notices if the two pictures of the same name were
  // swapped or merged.
  expect(await textAt(song.style?.background?.path)).toBe('content of media/图片/湖 #1 100%? "晨".jpg')
  expect(await textAt(news.style?.background?.path)).toBe('content of media/other/湖 #1 100%? "晨".jpg')
  expect(await textAt(opened.defaultStyle.background?.path)).toBe('content of media/case/LAKE.PNG')
  expect(await textAt(opened.profiles[0].styleOverrides?.background?.path)).toBe(
    'content of media/case2/lake.png',
  )
  const pagesOf = (item: Slide) =>
    'pages' in item ? Promise.all(item.pages.map(({ imageUrl }) => textAt(imageUrl))) : []
  expect(await pagesOf(deck)).toEqual([
    'content of media/cache/d/page-0.png',
    'content of media/cache/d/page-1.png',
  ])
  expect(await pagesOf(pdf)).toEqual(['content of media/cache/D/page-0.png'])
  expect(await pagesOf(photos)).toEqual(['content of media/case/LAKE.PNG', 'content of media/case2/lake.png'])
  // The deck's own file has to be there too, because the originals were asked for when saving.
  expect(await textAt('filePath' in deck ? deck.filePath : '')).toBe('content of media/deck.pptx')
})
