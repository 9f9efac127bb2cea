/*
 * Runs resolveCloudRefsInProgram on small programmes, with the fetching of a medium replaced by a
 * stub that turns a checksum into a cache path and throws for 'gone'. The helpers build references
 * and the matching cloud paths from a checksum, so a test can tell by the path whether a place was
 * filled. One test covers pages, the default style and an output's overrides together, the other a
 * programme with nothing to fetch.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { CloudResourceRef, ProgramDocument } from '../../../../bridge/records'
import { DEFAULT_STYLE } from '../../../program/style'
import { resolveCloudRefsInProgram } from './resolve-cloud-refs'

const resolveCloudResource = vi.fn(async ({ checksum }: CloudResourceRef) => {
  if (checksum === 'gone') throw new Error('404')
  return `/cache/${checksum}.png`
})
beforeEach(() => {
  resolveCloudResource.mockClear()
  vi.stubGlobal('church', { resolveCloudResource })
  // The two slashes at the end must be gone from the address that is handed on, as the first test
  // expects.
  vi.stubGlobal('environment', { platformApiUrl: 'https://cloud.test//' })
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

/**
 * The checksum serves as file id too, so equal checksums give equal references, which count as one
 * medium.
 */
const ref = (checksum: string): CloudResourceRef => ({ bucket: 'b', checksum, ext: '.png', fileId: checksum })
const path = (checksum: string) => `cloud:b/${checksum}.png`
const background = (checksum: string) =>
  ({ type: 'image', path: path(checksum), cloudRef: ref(checksum) }) as const
const page = (checksum: string, index: number) => ({
  index,
  imageUrl: path(checksum),
  thumbnailUrl: '',
  storageMode: 'managed' as const,
  cloudRef: ref(checksum),
})

test('every medium is fetched once and shown wherever it belongs; what is gone harms nothing', async () => {
  const program: ProgramDocument = {
    program: [
      {
        type: 'image',
        id: 'i',
        title: '',
        pages: [page('one', 0), page('one', 1), page('gone', 2)],
        currentPage: 0,
      },
    ],
    defaultStyle: { ...DEFAULT_STYLE, background: background('two') },
    profiles: [
      {
        id: 'hall',
        name: '',
        canvasWidth: 1,
        canvasHeight: 1,
        styleOverrides: { slideOverrides: { i: { background: background('one') } } },
      },
    ],
    displayAssignments: {},
  }
  const resolved = await resolveCloudRefsInProgram(program, 'token')
  // Five places refer to the cloud: 'one' three times, 'gone' and 'two' once each. That makes
  // three fetches, the failing one included.
  expect(resolveCloudResource).toHaveBeenCalledTimes(3)
  expect(resolveCloudResource).toHaveBeenCalledWith(ref('two'), 'token', 'https://cloud.test')

  const [pictures] = resolved.program
  expect(pictures.type === 'image' && pictures.pages.map(({ imageUrl }) => imageUrl)).toEqual([
    '/cache/one.png',
    '/cache/one.png',
    path('gone'),
  ])
  expect(resolved.defaultStyle?.background).toEqual({ ...background('two'), path: '/cache/two.png' })
  const overrides = resolved.profiles?.[0].styleOverrides
  expect(overrides?.slideOverrides?.i.background?.path).toBe('/cache/one.png')
  // Without a background of its own the output goes on with the programme's.
  expect(overrides).not.toHaveProperty('background')
})

test('a programme without anything in the cloud is left alone', async () => {
  const program = { program: [], profiles: [], displayAssignments: {} } as unknown as ProgramDocument
  // toBe asks for the very same object, not an equal copy.
  expect(await resolveCloudRefsInProgram(program, 'token')).toBe(program)
  expect(resolveCloudResource).not.toHaveBeenCalled()
})
