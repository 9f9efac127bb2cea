/*
 * Imports real pictures, a generated video and pasted images into a test folder and checks the
 * returned resource, the files on disk and the library read back. The tests share that folder and
 * its database and build on one another: the second one needs the picture the first has imported.
 * Later ones follow a deleted background to removeSparedPictures(), which leaves files that
 * unsaved work, a saved programme or a recent file still names. mkfifo and ffmpeg are run as
 * external programs.
 */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { createCanvas } from '@napi-rs/canvas'
import { beforeAll, expect, test, vi } from 'vitest'
import { closeAllDbs } from '../db/gateway'
import { resourcesFolder } from '../page-locations'
import { savePackage } from '../programs/package-writer'
import { pictureStyle, programmeOf, setUpTestFolder } from '../programs/programme.fixture'
import { addRecentFile } from '../recent-files'
import {
  deleteUserResource,
  importBackgroundImage,
  importBackgroundVideo,
  importClipboardImage,
} from './import'
import { loadUserResources } from './listing'
import { setResourceFavorite, updateResourceMetadata } from './metadata'
import { toAbsolutePath } from './resource-paths'
import { keepPicturesNamedIn, removeSparedPictures } from './spared-pictures'
import { loadFavoriteIds } from './user-db'

const { at } = setUpTestFolder()
const picture = createCanvas(64, 36).toBuffer('image/png')
const hash = createHash('md5').update(picture).digest('hex')
/**
 * The id comes from the content, so the same bytes under another name get the same id.
 */
const id = `user:image:${hash.slice(0, 16)}`

beforeAll(() => {
  for (const folder of ['resources', 'from']) mkdirSync(at(folder), { recursive: true })
  cpSync(join(resourcesFolder, 'init-user-resources-db.sql'), at('resources', 'init-user-resources-db.sql'))
  // Both hold the same PNG bytes, also the one called .JPG.
  for (const name of ['Photo.JPG', 'other.png']) writeFileSync(at('from', name), picture)
  // Vitest runs a function returned from beforeAll after the last test, which closes the databases
  // here.
  return closeAllDbs
})

test('a picture is copied, measured and listed, and says how far it is', async () => {
  const report = vi.fn()
  const resource = await importBackgroundImage(at('from', 'Photo.JPG'), report)
  const filename = `Photo_${hash.slice(0, 8)}.JPG`
  expect(resource).toMatchObject({ id, filename, localPath: `user:image/${filename}`, width: 64, height: 36 })
  // The type goes by the extension: the bytes are PNG, yet .JPG makes it image/jpeg.
  expect(resource).toMatchObject({ mimeType: 'image/jpeg', checksum: hash, size: picture.length })
  expect(readFileSync(toAbsolutePath(resource.localPath))).toEqual(picture)
  expect(report.mock.calls.map(([{ stage, percent }]) => [stage, percent])).toEqual([
    ['start', 0],
    ['copy', 30],
    ['analyze', 60],
    ['done', 100],
  ])
  // toMatchObject also compares the length of an array, so there is exactly one entry.
  expect(loadUserResources()).toMatchObject([{ id, isUserResource: true, source: 'user' }])
})

test.skipIf(process.platform === 'win32')('what never answers isn’t waited for', async () => {
  // Opening a pipe for reading blocks until somebody writes to it, so an import that simply read
  // this path would hang instead of failing.
  execFileSync('mkfifo', [at('from', 'pipe.png')])
  await expect(importBackgroundImage(at('from', 'pipe.png'), () => {})).rejects.toThrow('这不是一个文件')
})

test('the same picture again starts anew under its new name', async () => {
  // Set by hand, and still gone after the import below: the entry is replaced, not merged.
  updateResourceMetadata(id, { nameZh: '名', metadataSource: 'manual' })
  await importBackgroundImage(at('from', 'other.png'), () => {})
  const [resource, ...others] = loadUserResources()
  expect(others).toEqual([])
  expect(resource.filename).toBe(`other_${hash.slice(0, 8)}.png`)
  expect(resource.metadata).toBeUndefined()
})

test.each([
  [undefined, 'pasted-image', '.png'],
  ['shot', 'shot', '.png'],
  ['C:\\Users\\me\\..\\cross.webp', 'cross', '.webp'],
])('a pasted picture named %s', async (fileName, name, extension) => {
  const digits = hash.slice(0, 8)
  const resource = await importClipboardImage({ buffer: picture, fileName }, () => {})
  // The digits stand here twice, where an import from a path has them once. Folders in a pasted
  // name are dropped, also with backslashes: the path that ends in cross.webp leaves 'cross'.
  expect(resource.filename).toBe(`${name}_${digits}_${digits}${extension}`)
  expect(readdirSync(at('user-data', 'user-resources', 'tmp'))).toEqual([])
})

test('a file that is gone, no picture, or one that claims more pixels than any panorama has', async () => {
  await expect(importBackgroundImage(at('from', 'gone.png'), () => {})).rejects.toThrow('文件不存在')
  // Content that can't be measured is no error: 1920 × 1080 is assumed.
  writeFileSync(at('from', 'text.png'), 'no picture')
  expect(await importBackgroundImage(at('from', 'text.png'), () => {})).toMatchObject({
    width: 1920,
    height: 1080,
  })
  // A header with zeros behind it, no real picture: the refusal has to rest on the claimed size
  // alone.
  const claim = Buffer.from('89504e470d0a1a0a0000000d49484452000055f0000055f00100000000', 'hex')
  writeFileSync(at('from', 'trap.png'), Buffer.concat([claim, Buffer.alloc(200)]))
  await expect(importBackgroundImage(at('from', 'trap.png'), () => {})).rejects.toThrow(
    '图片像素过多，请缩小后再添加：trap.png',
  )
})

test('a video brings its length and a small picture, and both files go with it', async () => {
  const path = at('from', 'clip.MP4')
  // The size and length given here are what the import has to measure.
  const source = ['-f', 'lavfi', '-i', 'color=navy:size=320x180:rate=5:duration=2']
  execFileSync('ffmpeg', ['-v', 'error', ...source, '-f', 'mp4', path])
  const resource = await importBackgroundVideo(path, () => {})
  expect(resource).toMatchObject({ type: 'video', width: 320, height: 180, duration: 2 })
  const files = [resource.localPath, resource.thumbnailPath ?? ''].map(toAbsolutePath)
  expect(files[1]).toBe(files[0].replace('.MP4', '.png'))
  expect(files.map(existsSync)).toEqual([true, true])

  setResourceFavorite(resource.id, true)
  // Array elements are awaited one after the other, so the second deletion meets an id that is
  // already gone.
  expect([await deleteUserResource(resource.id), await deleteUserResource(resource.id)]).toEqual([
    true,
    false,
  ])
  expect(files.map(existsSync)).toEqual([false, false])
  // The favourite mark is kept by id and outlasts the resource.
  expect(loadFavoriteIds()).toContain(resource.id)
})

test('a video of a rarer kind is not overwritten by its own thumbnail', async () => {
  writeFileSync(at('from', 'clip.mkv'), 'no video\0')
  const resource = await importBackgroundVideo(at('from', 'clip.mkv'), () => {})
  expect(resource).toMatchObject({ width: 1920, height: 1080, duration: 0 })
  // Here .png is added to the whole name; for .MP4 above it took the extension's place.
  expect(resource.thumbnailPath).toBe(`${resource.localPath}.png`)
  expect(readFileSync(toAbsolutePath(resource.localPath), 'utf8')).toBe('no video\0')
})

test('a background that is shown leaves the library, and its file goes at the next start', async () => {
  writeFileSync(at('from', 'cross.png'), picture)
  const shown = await importBackgroundImage(at('from', 'cross.png'), () => {})
  const file = toAbsolutePath(shown.localPath)
  // `true` says that the background is on show: its entry goes, its file stays.
  expect(await deleteUserResource(shown.id, true)).toBe(true)
  expect(existsSync(file)).toBe(true)

  // The last argument keeps the picture out of the library, so deleting it by id finds nothing.
  const photo = await importBackgroundImage(at('from', 'cross.png'), () => {}, true)
  expect(await deleteUserResource(photo.id)).toBe(false)
  const files = [file, toAbsolutePath(photo.localPath)]
  // Months count from 0, so this is 1 February 2020. With both files that old, it can't be their
  // age that keeps them through the first clean-up.
  const longAgo = new Date(2020, 1, 1)
  for (const path of files) utimesSync(path, longAgo, longAgo)
  const unsaved = at('user-data', 'unsaved-work.json')
  // Naming the paths is enough to keep the files; once this one is removed, the same clean-up
  // deletes them.
  writeFileSync(unsaved, JSON.stringify({ pages: [shown.localPath, photo.localPath] }))
  await removeSparedPictures()
  expect(files.map(existsSync)).toEqual([true, true])
  rmSync(unsaved)
  await removeSparedPictures()
  expect(files.map(existsSync)).toEqual([false, false])
})

test('a deleted background stays for every programme that was saved with it, also in one section only', async () => {
  const pictures: string[] = []
  const ids: string[] = []
  for (const [index, name] of ['saved.png', 'recent.png', 'nobody.png', 'shown.png'].entries()) {
    // Widths of 9 to 12 make four different contents. Equal ones would share an id and count as
    // one resource.
    writeFileSync(at('from', name), createCanvas(9 + index, 9).toBuffer('image/png'))
    const { id, localPath } = await importBackgroundImage(at('from', name), () => {})
    utimesSync(toAbsolutePath(localPath), new Date(2020, 1, 1), new Date(2020, 1, 1))
    pictures.push(localPath)
    ids.push(id)
  }
  const programmeWith = (path: string) =>
    programmeOf([
      {
        type: 'lyrics',
        id: 'a',
        title: 'a',
        sections: [{ content: 'x', style: pictureStyle(path) }],
        currentSection: 0,
      },
    ])
  await savePackage(programmeWith(pictures[0]), at('saved.qz'))
  // Saved by a version that kept no list.
  await savePackage(programmeWith(pictures[1]), at('recent.qz'))
  // Both saves have to come before this. Then the list is gone, the next line puts the first
  // picture back, and the second is named by recent.qz alone.
  rmSync(at('user-data', 'user-resources', 'named-by-files.json'))
  await keepPicturesNamedIn(programmeWith(pictures[0]))
  addRecentFile(at('recent.qz'))
  const areThere = () => pictures.map(toAbsolutePath).map(existsSync)
  // Another programme is open meanwhile, or the one that shows the last of them.
  for (const [index, id] of ids.entries()) await deleteUserResource(id, index === 3)
  // In order: named in the list, named by a recent file, named nowhere and so deleted at once, and
  // still on show.
  expect(areThere()).toEqual([true, true, false, true])
  // The picture on show was spared for the moment; as nothing names it, this clean-up takes it.
  await removeSparedPictures()
  expect(areThere()).toEqual([true, true, false, false])
})

test('a programme is saved also when this computer has no room for the list of its pictures', async () => {
  const list = at('user-data', 'user-resources', 'named-by-files.json')
  // Throws if the list isn't there, so the test before has to have left one.
  rmSync(list)
  // A folder with something in it can't be written as a file, nor replaced by renaming one over
  // it.
  mkdirSync(join(list, 'in the way'), { recursive: true })
  const sections = [{ content: 'x', style: pictureStyle('user:image/dusk.png') }]
  const song = { type: 'lyrics', id: 'a', title: 'a', sections, currentSection: 0 } as const
  await savePackage(programmeOf([song]), at('stick.qz'))
  expect(existsSync(at('stick.qz'))).toBe(true)
  rmSync(list, { recursive: true })
})

test('only imported backgrounds can be deleted', async () => {
  // The id of a built-in picture is answered with false, not with an error.
  expect(await deleteUserResource('builtin:image:lake.jpg')).toBe(false)
})
