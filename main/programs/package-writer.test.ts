/*
 * Checks how a programme is saved to a file and how it is prepared for the cloud: which media are
 * embedded, which are replaced by references, which are reported as missing, and that a failed
 * save leaves the old file intact. Programmes come from the fixtures and go through savePackage,
 * buildPackageArtifacts or prepareCloudProgramPayload, and several are opened again with
 * loadPackage to read the media back. Uploads go to a fake that numbers its references in the
 * order of the calls and starts anew before each test. Deleting a folder plays the part of a
 * memory stick being pulled.
 */
import { mkdir, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type {
  CloudResourceRef,
  DocumentSlide,
  FileProgress,
  ImageSlide,
  ProgramDocument,
  Slide,
} from '../../bridge/records'
import type { EnsureResourceInSpace } from './asset-collection'
import { prepareCloudProgramPayload } from './cloud-payload'
import { loadPackage } from './package-reader'
import { buildPackageArtifacts, savePackage } from './package-writer'
import { announcement, programmeOf, setUpTestFolder } from './programme.fixture'

// The version given here comes back in the createdBy field of the metadata, which the first test
// compares.
vi.mock('../../shell', () => ({ app: { isPackaged: true, getVersion: () => '1.2.3' } }))

/**
 * media writes a file whose text is 'content of ' and its name, and gives back its path. Tests can
 * therefore tell by the text which file was embedded, wherever the copy lies.
 */
const { at, media } = setUpTestFolder()

/**
 * The checksum is the digit 32 times over, so its first character is enough to recognise a
 * reference in the expectations.
 */
const cloudRef = (digit: string, filename = `${digit}.jpg`): CloudResourceRef => ({
  bucket: 'space-resources',
  checksum: digit.repeat(32),
  ext: '.jpg',
  fileId: `file-${digit}`,
  spaceId: 'space',
  size: 10,
  filename,
})
const pathOf = ({ bucket, checksum, ext }: CloudResourceRef) => `cloud:${bucket}/${checksum}${ext}`
/**
 * A cloud background carries its path as well as the full reference. The two have to agree, so the
 * path is derived from the reference.
 */
const cloudPicture = (ref: CloudResourceRef) => ({
  background: { type: 'image', path: pathOf(ref), cloudRef: ref } as const,
})

test('an empty programme reports each step and holds the two documents alone', async () => {
  const progress: FileProgress[] = []
  await savePackage(programmeOf(), at('empty.qz'), {}, (record) => progress.push(record))
  // Packing covers the range from 20 to 90 percent. With two documents the first ends at 20 + 70 ×
  // 1/2 = 55 and the second at 90.
  expect(progress.map(({ stage, percent, message }) => [stage, percent, message])).toEqual([
    ['collecting', 0, '正在收集资源文件...'],
    ['collecting', 10, '找到 0 个资源文件'],
    ['packing', 20, '正在打包...'],
    ['packing', 55, '正在打包... (1/2)'],
    ['packing', 90, '正在打包... (2/2)'],
    ['writing', 90, '正在写入文件...'],
    ['done', 100, '保存完成'],
  ])
  const { meta } = await buildPackageArtifacts(programmeOf())
  expect(meta).toEqual({
    version: '1.1',
    createdAt: expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:]{8}\.\d{3}Z$/),
    createdBy: 'Selvane 1.2.3',
    platform: process.platform,
    includesOriginals: false,
    slideCount: 0,
    totalAssets: 0,
  })
})

test('what could not be opened again is not saved, and the file stays as it was', async () => {
  // Each number is the length of one embedded photo in base64 letters, so a programme of a chosen
  // size needs no real picture.
  const sermon = (...photos: number[]): Slide => ({
    ...{ type: 'sermon', id: 'sermon', title: '光', manuscript: '', currentProjectionIndex: 0 },
    projectionSlides: photos.map((letters, index) => ({
      id: `photo${index}`,
      projectionType: 'image',
      imagePath: `data:image/jpeg;base64,${'A'.repeat(letters)}`,
    })),
  })
  const verses = Array.from({ length: 2500 }, (_, index) => ({ Verse: index + 1, Scripture: '光' }))
  const passages = [{ bookName: '诗篇', bookAbbName: '诗', chapter: 1, verses, reference: '诗篇' }]
  const psalms: Slide = { type: 'bible', id: 'p', title: '诗篇', versionId: '', versionName: '', passages }
  const profiles = ['a', 'b', 'c'].map((id) => ({ id, name: id, canvasWidth: 1920, canvasHeight: 1080 }))

  const save = (programme: ProgramDocument) => savePackage(programme, at('service.qz'))
  // This save has to succeed: it makes the file that the refused saves below must leave alone.
  await save(programmeOf([sermon(2e6)]))
  const before = await readFile(at('service.qz'))
  // Size is judged for the whole and for each item. Three photos of 23 million letters make 69
  // million and bring the message about the programme, while one of 31 million brings the message
  // that names the item. The psalm has little text in each verse but 2,500 verses, in a programme
  // with three outputs.
  for (const [programme, reason] of [
    [programmeOf([sermon(23e6, 23e6, 23e6)]), '流程单内容过大'],
    [programmeOf([sermon(31e6)]), '第 1 项“光”的文字和图片过多，保存后将无法打开'],
    [{ ...programmeOf([psalms]), profiles }, '第 1 项“诗篇”的经文过多，保存后将无法打开'],
  ] as const) {
    await expect(save(programme)).rejects.toThrow(reason)
  }
  // The comparison is made after the three refusals, so none of them may have touched the file.
  expect(before.equals(await readFile(at('service.qz')))).toBe(true)
})

test('one background on ten items is embedded once', async () => {
  const background = await media('shared/lake.jpg')
  const items = Array.from({ length: 10 }, (_, index) => announcement(`item${index}`, background))
  const { resources, embeddedResources } = await buildPackageArtifacts(programmeOf(items))
  // embeddedResources lists files and resources lists uses: the ten items give ten uses of one
  // file, with one path in the package.
  expect(embeddedResources).toHaveLength(1)
  expect(resources).toHaveLength(10)
  expect(new Set(resources.map(({ packagePath }) => packagePath))).toEqual(
    new Set(['assets/backgrounds/images/lake.jpg']),
  )
})

test('what is missing keeps its path, and the rest is saved', async () => {
  const gone = '/nowhere/gone.jpg'
  const deck: DocumentSlide = {
    type: 'ppt',
    id: 'deck',
    title: '',
    filePath: await media('deck.pptx'),
    pages: [{ index: 0, imageUrl: gone, thumbnailUrl: '' }],
    currentPage: 0,
  }
  // Three paths can't or needn't be embedded: a file that doesn't exist, a folder where a file is
  // expected, and a built-in picture that is referred to by name. Each stays in the manifest as it
  // was.
  const { manifestData, meta } = await buildPackageArtifacts(
    programmeOf([
      announcement('a', gone),
      announcement('folder', dirname(at('x'))),
      announcement('b', 'image/lake.jpg'),
      deck,
    ]),
  )
  expect(meta.totalAssets).toBe(0)
  expect(manifestData.program.map((item) => item.style?.background?.path)).toEqual([
    gone,
    dirname(at('x')),
    'image/lake.jpg',
    undefined,
  ])
  // The original stays behind unless it is asked for.
  expect(manifestData.program[3]).toMatchObject({
    filePath: '',
    pages: [{ imageUrl: gone, thumbnailUrl: gone }],
  })
})

// Four kinds of trouble go into one package: an item id and a file name that climb out of their
// folder, a name with a character Windows refuses, one that is too long, and CON, which Windows
// reserves whatever the extension.
test('ids and names that lead elsewhere or that Windows refuses still make a package that opens', async () => {
  const first = await media('cloud-one.jpg')
  const images = (id: string): ImageSlide => ({
    type: 'image',
    id,
    title: '',
    currentPage: 0,
    pages: [{ index: 0, imageUrl: first, thumbnailUrl: '', storageMode: 'external' }],
  })
  const evil = cloudRef('a', '../../../evil?.jpg')
  // Each of these characters takes three bytes in UTF-8, so the name has over 600 bytes, where
  // common file systems allow 255 for one name.
  const long = cloudRef('b', `${'长'.repeat(200)}.jpg`)
  // Cloud pictures are looked up in the local cache by checksum and extension, not by their file
  // name, so they can be embedded without a network.
  for (const { checksum, ext } of [evil, long]) await media(`user-data/cloud-cache/${checksum}${ext}`)
  const programme = programmeOf([
    images('../../up'),
    { ...announcement('evil'), style: cloudPicture(evil) },
    { ...announcement('long'), style: cloudPicture(long) },
    announcement('device', await media('other/CON.jpg')),
  ])
  await savePackage(programme, at('awkward.qz'))
  const opened = await loadPackage(at('awkward.qz'))
  const contents = opened.program.map((item) =>
    readFile(item.type === 'image' ? item.pages[0].imageUrl : (item.style?.background?.path ?? ''), 'utf8'),
  )
  // Comparing contents and not names leaves the writer free to rename, but shows that no file took
  // the place of another.
  expect(await Promise.all(contents)).toEqual([
    'content of cloud-one.jpg',
    `content of user-data/cloud-cache/${'a'.repeat(32)}.jpg`,
    `content of user-data/cloud-cache/${'b'.repeat(32)}.jpg`,
    'content of other/CON.jpg',
  ])
  // Once a picture is embedded the item points to the copy in the package, and the reference to
  // the cloud is gone.
  for (const { style } of opened.program) expect(style?.background?.cloudRef).toBeUndefined()
})

test('of two saves at a time the newer one stays', async () => {
  const target = at('twice.qz')
  const heavy = await Promise.all(Array.from({ length: 30 }, (_, index) => media(`heavy/${index}.jpg`)))
  // Both saves start before either is awaited. The older one has 30 pictures to pack and would
  // tend to finish last, so without an order between them it would overwrite the newer one.
  await Promise.all([
    savePackage(programmeOf(heavy.map((path, index) => announcement(`old${index}`, path))), target),
    savePackage(programmeOf([announcement('new')]), target),
  ])
  expect((await loadPackage(target)).program).toEqual([announcement('new')])
})

test('a save that fails half-way leaves the old file and nothing else', async () => {
  const target = at('kept', 'sunday.qz')
  await media('kept/sunday.qz')
  const progress: FileProgress[] = []
  const save = savePackage(programmeOf([announcement('a')]), target, {}, (record) => {
    // The record is kept before the throw, so the list is complete up to the failure. The second
    // processed file is the last of the two documents, which puts the error after content has been
    // written but before the save is done.
    progress.push(record)
    if (record.processedFiles === 2) throw new Error('disk on fire')
  })
  await expect(save).rejects.toThrow('disk on fire')
  expect(progress.at(-1)).toMatchObject({ stage: 'error', percent: 0, message: '打包失败: disk on fire' })
  expect(await readFile(target, 'utf8')).toBe('content of kept/sunday.qz')
  // A listing with the target alone shows that no half-written file was left beside it.
  expect(await readdir(at('kept'))).toEqual(['sunday.qz'])
})

test('a picture deleted while the file is written costs only itself', async () => {
  const [kept, deleted] = [await media('kept.jpg'), await media('deleted.jpg')]
  const programme = programmeOf([announcement('a', deleted), announcement('b', kept)])
  await savePackage(programme, at('late.qz'), {}, ({ stage }) => {
    // By the packing stage the picture has already been found and listed, so it vanishes between
    // the search and the reading. The deletion isn't awaited and may come too late, which is why
    // only the other picture is compared.
    if (stage === 'packing') void rm(deleted, { force: true })
  })
  const { program } = await loadPackage(at('late.qz'))
  expect(await readFile(program[1].style?.background?.path ?? '', 'utf8')).toBe('content of kept.jpg')
})

/** Pictures that are shown from where they lie, here on a memory stick. */
const photosOf = (...paths: string[]): ImageSlide => ({
  ...{ type: 'image', id: 'photos', title: '', currentPage: 0 },
  pages: paths.map((path, index) => ({
    ...{ index, imageUrl: path, thumbnailUrl: path, sourcePath: path, storageMode: 'external' },
  })),
})

// The first save embeds the media while the stick is there. After that, their content can only
// come from a package saved earlier.
test('what a programme holds of a memory stick stays in it when the stick is pulled', async () => {
  const [lake, hill] = [await media('stick/lake.jpg'), await media('stick/hill.jpg')]
  const deck: DocumentSlide = {
    ...{ type: 'ppt', id: 'deck', title: '', pages: [], currentPage: 0 },
    filePath: await media('stick/deck.pptx'),
  }
  // Without this option the deck's original isn't embedded, and there would be nothing to recover
  // once the stick is gone.
  const options = { includeOriginals: true }
  await savePackage(programmeOf([photosOf(lake, hill), deck]), at('stick.qz'), options)
  await rm(at('stick'), { recursive: true })
  // Saved twice, since the second old file no longer has everything in its first place.
  for (const target of ['stick.qz', 'stick.qz', 'other.qz']) {
    // The pictures now stand in the opposite order, so a match by position would mix them up.
    // 'other.qz' doesn't exist yet, so its media have to come from a file saved under another
    // name.
    await savePackage(programmeOf([photosOf(hill, lake), deck]), at(target), options)
    const [photos, document] = (await loadPackage(at(target))).program as [ImageSlide, DocumentSlide]
    const files = [...photos.pages.map(({ imageUrl }) => imageUrl), document.filePath]
    expect(await Promise.all(files.map((file) => readFile(file, 'utf8')))).toEqual([
      'content of stick/hill.jpg',
      'content of stick/lake.jpg',
      'content of stick/deck.pptx',
    ])
  }
})

// The marks are those of the first two saves and of the last. In one case they differ, in the
// other there is none at all, and the old poster must not return in either.
test.each([
  ['another programme', 'last week', 'this week'],
  ['the same one', undefined, undefined],
])(
  'a new poster on a stick that has gone is missing in %s, and never last week’s',
  async (name, ...marks) => {
    // The name of the case is also its folder, which keeps the two runs from finding each other's
    // files.
    const stick = `${name}/stick`
    const poster = await media(`${stick}/poster.jpg`)
    const save = async (mark?: string) => {
      const notices: string[] = []
      const tell = ({ stage, message }: FileProgress) => stage === 'error' && notices.push(message)
      await savePackage(programmeOf([photosOf(poster)]), at(name, 'service.qz'), { mark }, tell)
      return notices
    }
    expect(await save(marks[0])).toEqual([])
    await rm(at(stick), { recursive: true })
    // The stick has gone, but the poster is the one saved before, so it is taken from the old file
    // and nothing is reported.
    expect(await save(marks[0])).toEqual([])
    // A new poster appears under the same path and disappears before any save has seen it. Path
    // and even text equal the old ones, yet the last save has to report it instead of quietly
    // using the earlier copy.
    await media(`${stick}/poster.jpg`)
    await rm(at(stick), { recursive: true })
    expect(await save(marks[1])).toEqual([expect.stringContaining('poster.jpg')])
  },
)

const failing = new Set<string>()
let placed: string[]
/**
 * The number of the call becomes the digit of the reference: the third upload gets a checksum of
 * threes. A failing path throws before it is noted and so uses up no number.
 */
const ensureResourceInSpace: EnsureResourceInSpace = async (path, spaceId) => {
  if (failing.has(path)) throw new Error('offline')
  placed.push(path)
  return { ...cloudRef(String(placed.length)), spaceId }
}
const cloudRefs = { enabled: true, spaceId: 'space', authToken: 't', platformUrl: 'u', ensureResourceInSpace }
// placed gets its first value here, not where it is declared. A fresh list makes the numbers start
// at 1 in each test, on which the expected checksums depend.
beforeEach(() => {
  placed = []
  failing.clear()
})

// Items a and b share a local file, c already has a reference that the default style uses too, and
// d shows a built-in picture.
test('for the cloud, media go into the space and the programme refers to them', async () => {
  const local = await media('space/local.jpg')
  await media('resources/image/lake.jpg')
  const known = cloudRef('c')
  const programme = programmeOf(
    [
      announcement('a', local),
      announcement('b', local),
      { ...announcement('c'), style: cloudPicture(known) },
      announcement('d', 'image/lake.jpg'),
    ],
    { defaultStyle: { ...programmeOf().defaultStyle, ...cloudPicture(known) } },
  )
  const { content, refs, size, portableSize, meta } = await prepareCloudProgramPayload(programme, {
    cloudRefs,
  })
  // The built-in picture keeps its path in the programme, as each installation has it, but it
  // still gets a reference of its own in the list below.
  expect(content.program.map((item) => item.style?.background?.path)).toEqual([
    pathOf(cloudRef('1')),
    pathOf(cloudRef('1')),
    pathOf(known),
    'image/lake.jpg',
  ])
  // A count stays at 1 even for a picture used in two places, as the local one and the known one
  // are.
  expect(refs.map(({ checksum, refCount, refType }) => [checksum[0], refCount, refType])).toEqual([
    ['c', 1, 'background'],
    ['1', 1, 'background'],
    ['3', 1, 'background'],
  ])
  expect(meta.cloudRefCount).toBe(3)
  // What lies in the space isn't carried along a second time.
  expect((await buildPackageArtifacts(programme, { cloudRefs })).embeddedResources).toEqual([])
  expect(size).toBe(Buffer.byteLength(JSON.stringify(content)))
  const localSize = 'content of space/local.jpg'.length
  // The portable size adds the local media by use, not by file: 26 bytes twice for a and b and 35
  // for the built-in picture, 87 in all. The picture that was already in the cloud adds nothing.
  expect(portableSize - size).toBe(2 * localSize + 'content of resources/image/lake.jpg'.length)
})

test('the cloud keeps what it has of a memory stick, and hears of what it never got', async () => {
  const [sent, never] = [await media('cloud-stick/sent.jpg'), await media('cloud-stick/never.jpg')]
  // This first call uploads the picture and gives it reference 1. The second call has to remember
  // that, for the file itself is gone by then.
  await prepareCloudProgramPayload(programmeOf([photosOf(sent)]), { cloudRefs })
  await rm(at('cloud-stick'), { recursive: true })
  const progress: FileProgress[] = []
  const { content, refs } = await prepareCloudProgramPayload(
    programmeOf([photosOf(sent, never)]),
    { cloudRefs },
    (record) => progress.push(record),
  )
  // The page keeps the earlier reference although its file can't be read any more. The picture
  // that was never sent has none, so it is left out of the refs and named in a notice.
  expect((content.program[0] as ImageSlide).pages[0]).toMatchObject({
    imageUrl: pathOf(cloudRef('1')),
    cloudRef: cloudRef('1'),
  })
  expect(refs.map(({ checksum }) => checksum)).toEqual([cloudRef('1').checksum])
  expect(progress.filter(({ stage }) => stage === 'error').map(({ message }) => message)).toEqual([
    '有 1 个文件找不到或不是你选择的，没有存入流程单：never.jpg',
  ])
  // The members of another space couldn't see it there.
  const elsewhere = { cloudRefs: { ...cloudRefs, spaceId: 'another' } }
  // A remembered upload counts for its own space alone. With another space id there is neither a
  // reference nor a file, so the list stays empty.
  expect((await prepareCloudProgramPayload(programmeOf([photosOf(sent)]), elsewhere)).refs).toEqual([])
})

// Three states follow each other: the file holds the first form of the photo, the cloud then gets
// the changed one, and finally the folder is gone. The copy in the file is by then out of date, so
// the last save must report the photo as missing rather than bring back the old form.
test('a picture that was changed before it went to the cloud doesn’t come back as it was in the file', async () => {
  const photo = await media('album/photo.jpg')
  const save = async () => {
    const notices: string[] = []
    const tell = ({ stage, message }: FileProgress) => stage === 'error' && notices.push(message)
    await savePackage(programmeOf([photosOf(photo)]), at('album.qz'), {}, tell)
    return notices
  }
  await save()
  await writeFile(photo, 'cut to its better half')
  await prepareCloudProgramPayload(programmeOf([photosOf(photo)]), { cloudRefs })
  await rm(at('album'), { recursive: true })
  expect(await save()).toEqual([expect.stringContaining('photo.jpg')])
})

test('a failed upload spoils the cloud form but not a file', async () => {
  const paths = [await media('one.jpg'), await media('two.jpg'), await media('three.jpg')]
  failing.add(paths[1])
  const programme = programmeOf(paths.map((path, index) => announcement(`${index}`, path)))
  // A programme in the cloud can't refer to a file that stayed on this computer, so one failed
  // upload refuses the whole payload.
  await expect(prepareCloudProgramPayload(programme, { cloudRefs })).rejects.toThrow(
    '有 1 个资源上传云端失败，请稍后重试',
  )
  const { embeddedResources, meta } = await buildPackageArtifacts(programme, { cloudRefs })
  // A file can carry what the cloud didn't take: the second picture is embedded, and the other two
  // remain references.
  expect(embeddedResources.map(({ absolutePath }) => absolutePath)).toEqual([paths[1]])
  expect(meta.cloudRefCount).toBe(2)
})

test('a programme can’t carry off files that nobody has chosen, and the save names them', async () => {
  await mkdir(at('user-data', 'user-resources'), { recursive: true })
  await mkdir(at('user-data', 'downloads'), { recursive: true })
  const ofATeam = 'user-data/downloads/team.png'
  for (const name of ['secret.png', 'user-data/auth.enc', 'user-data/user-resources/own.png', ofATeam]) {
    await writeFile(at(name), 'content')
  }
  // The link lies in the library but leads out of it, so a check of the path alone would let it
  // pass. Its target has to be looked at.
  await symlink(at('secret.png'), at('user-data', 'user-resources', 'link.png'))
  const chosen = await media('chosen.png')
  // The keys become the item ids, so the expectation below reads as the list of what may be
  // packed. The last three are allowed: a file of the library, one from the downloads folder and
  // one made through media.
  const paths = {
    stranger: at('secret.png'),
    'own data': at('user-data', 'auth.enc'),
    'out of the library': 'user:../auth.enc',
    'out of the package': 'assets/../../../../../../etc/hostname',
    'through a link': 'user:link.png',
    library: 'user:own.png',
    team: at(ofATeam),
    chosen,
  }
  const progress: FileProgress[] = []
  const program = Object.entries(paths).map(([id, path]) => announcement(id, path))
  await savePackage(programmeOf(program), at('greedy.qz'), {}, (record) => progress.push(record))
  // An embedded picture opens from the folder of unpacked packages, whereas one that was left out
  // keeps the path it had. The path therefore tells the two apart.
  const packed = (await loadPackage(at('greedy.qz'))).program.filter(({ style }) =>
    style?.background?.path?.includes('qz-packages'),
  )
  expect(packed.map(({ id }) => id)).toEqual(['library', 'team', 'chosen'])
  // Five items are left out but four files are counted, as 'own data' and 'out of the library'
  // lead to the same auth.enc. The notice gives three names and then the total.
  expect(progress.find(({ stage }) => stage === 'error')?.message).toBe(
    '有 4 个文件找不到或不是你选择的，没有存入流程单：secret.png、auth.enc、hostname 等4个',
  )
  // Leaving files out doesn't make the save fail: after the notice it still ends with 'done'.
  expect(progress.at(-1)?.stage).toBe('done')
})
