/*
 * Tests the video import with real films that ffmpeg makes on the spot, so ffmpeg and ffprobe have
 * to be installed. The colour of the thumbnail shows from which second it was taken. Other tests
 * cover missing tools, files that are no film, frame rates and the folder of content videos. They
 * share one temporary folder, which serves as the user data folder as well.
 */
import { execFileSync } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { VideoImportProgress } from '../../bridge/records'
import { setDataFolders } from '../own-folders'
import { lookAt } from './import/documents.fixture'
import { getContentVideos, importVideo, parseFrameRate } from './video-import'

let folder: string
const at = (name: string) => path.join(folder, name)
beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'videos-'))
  setDataFolders({ userData: folder })
})
afterAll(() => rm(folder, { recursive: true, force: true }))
afterEach(() => vi.unstubAllEnvs())

/** Red in its first second, white from then on. */
function makeVideo(file: string, seconds: number) {
  // For 1.5 seconds the white part lasts 0.5. The rate is no whole number, about 23.976, so that
  // rounding would show.
  const source = `color=red:size=320x180:rate=24000/1001:duration=1[a];color=white:size=320x180:rate=24000/1001:duration=${seconds - 1}[b];[a][b]concat`
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    source,
    '-c:v',
    'libx264',
    '-preset',
    'ultrafast',
    '-pix_fmt',
    'yuv420p',
    file,
  ])
}

// In the video of 3 seconds the picture is taken at second 1, where white begins; 1.5 is below the
// limit of 2, so there it comes from second 0, which is red.
test.each([
  ['from the second second', 3, '255,255,255/255'],
  ['of a short video from its start', 1.5, '255,0,0/255'],
])(
  'a thumbnail %s, with the figures of the video',
  async (_what, seconds, colour) => {
    const file = at(`见证 #${seconds} 100%d.mp4`)
    makeVideo(file, seconds)
    const progress: VideoImportProgress[] = []
    const video = await importVideo(file, (record) => progress.push(record))
    expect(video).toMatchObject({
      filePath: file,
      width: 320,
      height: 180,
      codec: 'h264',
      bitrate: expect.any(Number),
    })
    expect(video.duration).toBeCloseTo(seconds, 0)
    expect(video.frameRate).toBeCloseTo(23.976, 3)
    expect(await lookAt(video.thumbnailUrl, [0.5, 0.5])).toEqual({
      width: 320,
      height: 180,
      colours: [colour],
    })
    expect(progress.map(({ percent }) => percent)).toEqual([0, 20, 50, 100])
    // The thumbnail's name comes from the path and the modification time, so an unchanged video
    // gets the same one again.
    expect((await importVideo(file)).thumbnailUrl).toBe(video.thumbnailUrl)
  },
  60_000,
)

test('without the tools a video can still be used', async () => {
  vi.stubEnv('PATH', folder)
  // The module remembers which tools it has found, so it has to be loaded afresh to notice the
  // changed PATH. The fresh own-folders module then needs its folder set again.
  vi.resetModules()
  const { setDataFolders } = await import('../own-folders')
  setDataFolders({ userData: folder })
  const { importVideo } = await import('./video-import')
  await writeFile(at('plain.mp4'), '\0\0\0\x18ftypmp42')
  expect(await importVideo(at('plain.mp4'))).toEqual({
    filePath: at('plain.mp4'),
    thumbnailUrl: '',
    duration: 0,
    width: 0,
    height: 0,
  })
})

test.each([
  ['a text', '第一节\n起初', '这不是视频文件'],
  ['nothing', '', '文件是空的'],
])('%s with the name of a film is refused', async (_what, content, reason) => {
  await writeFile(at('no-film.mp4'), content)
  await expect(importVideo(at('no-film.mp4'))).rejects.toThrow(reason)
})

test('a missing video fails and says so', async () => {
  const progress: VideoImportProgress[] = []
  await expect(importVideo(at('gone.mp4'), (record) => progress.push(record))).rejects.toThrow(
    '视频文件不存在',
  )
  // The list has to match in length too: the error is the sole record, with no start before it.
  expect(progress).toMatchObject([{ filePath: at('gone.mp4'), stage: 'error', message: '文件不存在' }])
})

test.each([
  ['24000/1001', 24000 / 1001],
  ['25/1', 25],
  ['0/0', undefined],
  ['25', undefined],
])('frame rate "%s"', (text, expected) => expect(parseFrameRate(text)).toBe(expected))

test('lists the videos of the folder for them, which it creates', async () => {
  // Has to come first: this call creates the folder into which the next line writes.
  expect(await getContentVideos()).toEqual([])
  for (const name of ['敬拜.MP4', 'old.avi', 'notes.txt']) await writeFile(at(`content-videos/${name}`), '')
  const video = { id: '敬拜', name: '敬拜', path: at('content-videos/敬拜.MP4'), category: 'user' }
  expect(await getContentVideos()).toEqual([video])
})
