/*
 * Tests saving, uploading and loading of programmes through the handlers, with packages written to
 * and read from a test folder. The shell is replaced by a small mock, and the cloud service always
 * fails, so nothing depends on a real window or network. The page is an object whose messages
 * gather in sent, a list shared by the whole file.
 */
import { createHash } from 'node:crypto'
import { mkdir, readdir, readFile } from 'node:fs/promises'
import { expect, test, vi } from 'vitest'
import type { CloudResourceRef } from '../../bridge/records'
import type { WebContents } from '../../shell'
import { loadPackage } from '../programs/package-reader'
import { savePackage } from '../programs/package-writer'
import { announcement, programmeOf, setUpTestFolder } from '../programs/programme.fixture'
import { createCloudProgramHandlers, programFileHandlers } from './programs'

/**
 * Vitest moves vi.mock above the imports, so the object it returns must be hoisted too; a plain
 * constant would not be set yet.
 */
const shell = vi.hoisted(() => ({
  dialog: { showSaveDialog: vi.fn() },
  BrowserWindow: { getFocusedWindow: vi.fn<() => object | null>(() => ({})) },
  app: { isPackaged: true, getVersion: () => '1.2.3' },
}))
vi.mock('../../shell', () => shell)

const { at, media } = setUpTestFolder()
const sent: unknown[][] = []
const page = {
  sender: {
    isDestroyed: () => false,
    send: (...message: unknown[]) => void sent.push(message),
  } as unknown as WebContents,
}
/**
 * The upload service throws on every call, so each test here that passes has done without a
 * finished upload.
 */
const cloud = createCloudProgramHandlers({
  getUploadCacheDir: () => at('uploads'),
  ensureResourceInSpace: async () => {
    throw new Error('offline')
  },
})

test('progress goes to the page that asked, also without an editor window', async () => {
  // No editor window exists in this test: saving with a dialog gives false and sends nothing,
  // while saving to a known path needs no window and works.
  expect(await programFileHandlers.saveProgram(page, programmeOf())).toBe(false)
  expect(sent).toEqual([])
  expect(await programFileHandlers.saveProgramDirect(page, programmeOf(), at('direct.qz'))).toBe(
    at('direct.qz'),
  )
  expect(sent.at(-1)).toEqual(['save-progress', expect.objectContaining({ stage: 'done' })])
  // A file that can't be read gives null and not a rejection.
  expect(await programFileHandlers.loadProgramByPath(page, at('gone.qz'))).toBeNull()
})

test('uploads made at the same moment get files of their own', async () => {
  // getUploadCacheDir only names the folder; a file put there makes sure that it exists before the
  // packages are written.
  await media('uploads/x')
  const programmes = [programmeOf([announcement('a')]), programmeOf([announcement('b')])]
  // Both requests start before either is awaited, so they may well read the same millisecond from
  // the clock. With a shared file name, the comparison below would find one programme twice.
  const files = await Promise.all(programmes.map((programme) => cloud.saveToBuffer(page, programme)))
  expect(await Promise.all(files.map(({ tempPath }) => loadPackage(tempPath)))).toEqual(programmes)
  expect(files[0].size).toBe((await readFile(files[0].tempPath)).length)
  // With cloud references enabled, the one picture has to be uploaded and fails, hence the 1 in
  // the message and the service's own word after it. toEqual ignores keys that hold undefined, so
  // an undefined code beside the error would pass.
  const unsent = { spaceId: 's', authToken: 't', platformUrl: 'u', enabled: true }
  const programme = programmeOf([announcement('a', await media('lake.jpg'))])
  expect(await cloud.prepareCloudProgram(page, programme, { cloudRefs: unsent })).toEqual({
    error: '有 1 个资源上传云端失败，请稍后重试\noffline',
  })
})

test('bytes from elsewhere open, whatever their name, and leave no temporary file', async () => {
  await savePackage(programmeOf([announcement('a')]), at('bytes.qz'))
  const bytes = await readFile(at('bytes.qz'))
  // Other tests make folders in the common one.
  await mkdir(at('temporary'))
  // On POSIX systems os.tmpdir follows this variable. An empty folder of its own lets the last
  // check see any leftover.
  vi.stubEnv('TMPDIR', at('temporary'))
  // The handler cleans the names: '主日 (1).qz' becomes '-1-.qz' and '../../x' becomes '..-..-x.qz',
  // so no slash is left to lead out of the folder.
  for (const name of ['', '主日 (1).qz', '../../x']) {
    expect(await cloud.loadProgramFromBuffer(page, bytes, name)).toEqual(programmeOf([announcement('a')]))
  }
  // Nine zero bytes are no package, so the load fails after its temporary file was written; that
  // file must be gone as well.
  expect(await cloud.loadProgramFromBuffer(page, new Uint8Array(9), 'broken.qz')).toBeNull()
  expect(await cloud.loadProgramFromUrl(page, 'file:///etc/passwd')).toBeNull()
  expect(await readdir(at('temporary'))).toEqual([])
  vi.unstubAllEnvs()
})

test('a portable download carries the cloud media inside', async () => {
  // The checksum serves here as the name of the cached file. What media writes into it is another
  // text, the one compared further down.
  const checksum = createHash('md5').update('lake').digest('hex')
  await media(`user-data/cloud-cache/${checksum}.jpg`)
  const ref: CloudResourceRef = { bucket: 'space-resources', checksum, ext: '.jpg', filename: 'lake.jpg' }
  const path = `cloud:space-resources/${checksum}.jpg`
  // The document's source shares the checksum and differs only in its ending, so it needs a cached
  // file of its own.
  const source = { ...ref, ext: '.pdf' }
  await media(`user-data/cloud-cache/${checksum}.pdf`)
  const content = programmeOf([
    { ...announcement('a'), style: { background: { type: 'image', path, cloudRef: ref } } },
    {
      type: 'pdf',
      id: 'b',
      title: '',
      filePath: path.replace('.jpg', '.pdf'),
      fileCloudRef: source,
      currentPage: 0,
      pages: [{ index: 0, imageUrl: path, thumbnailUrl: path, cloudRef: ref }],
    },
  ])
  // Nothing in this test answers at the platform's address, so the media have to come from the
  // cached files above.
  const download = () =>
    cloud.downloadPortableQZ(page, { content }, 'token', 'http://127.0.0.1:9', 's', 'x.qz')
  shell.dialog.showSaveDialog.mockResolvedValue({ canceled: false, filePath: at('portable.qz') })
  expect(await download()).toBe(at('portable.qz'))
  // Reading the package back shows what it holds without the cloud: the picture's path now leads
  // to a file with the cached content, and its cloud reference is gone.
  const { program } = await loadPackage(at('portable.qz'))
  const [background, document] = [program[0].style?.background, program[1]]
  expect(await readFile(background?.path ?? '', 'utf8')).toBe(
    `content of user-data/cloud-cache/${checksum}.jpg`,
  )
  expect(background?.cloudRef).toBeUndefined()
  // The document loses its source path but keeps its page, whose picture has the same path as the
  // background, since both named one cloud file.
  expect(document).toMatchObject({ filePath: '', pages: [{ imageUrl: background?.path }] })

  // Without a focused window the request rejects, and the handler lets that through instead of
  // answering null as the loaders do.
  shell.BrowserWindow.getFocusedWindow.mockReturnValue(null)
  await expect(download()).rejects.toThrow('无可用窗口')
})
