import { readdir, writeFile } from 'node:fs/promises'
import { expect, test, vi } from 'vitest'
import type { FileProgress } from '../../bridge/records'
import type { BrowserWindow } from '../../shell'
import { loadProgram, saveProgram, saveProgramAs } from './file-operations'
import { buildCleanManifestDebugReport } from './manifest-report'
import { announcement, pictureStyle, programmeOf, setUpTestFolder } from './programme.fixture'

/**
 * Vitest moves `vi.mock` above the imports, so its factory can only use what is made in
 * `vi.hoisted`; a plain constant wouldn't be there yet.
 */
const dialog = vi.hoisted(() => ({ showSaveDialog: vi.fn(), showOpenDialog: vi.fn() }))
vi.mock('../../shell', () => ({ dialog, app: { isPackaged: true, getVersion: () => '1.2.3' } }))

const { at, media } = setUpTestFolder()
const editor = {} as BrowserWindow

// `saveProgramAs` proposes the path it is given, `saveProgram` takes no path and so proposes a
// dated name. The programme has to come back from the file equal to the one saved, and cancelling
// has to give null.
test('the dialogs propose, and what was chosen is saved and opened', async () => {
  const programme = programmeOf([announcement('a')])
  const filePath = at('chosen.qz')
  dialog.showSaveDialog.mockResolvedValue({ canceled: false, filePath })
  expect(await saveProgramAs(programme, editor, {}, undefined, '/old/place.qz')).toBe(filePath)
  expect(dialog.showSaveDialog.mock.lastCall?.[1]).toMatchObject({
    title: '另存为',
    defaultPath: '/old/place.qz',
  })
  expect(await saveProgram(programme, editor)).toBe(filePath)
  expect(dialog.showSaveDialog.mock.lastCall?.[1].defaultPath).toMatch(/^\d{4}-\d\d-\d\d\.qz$/)

  dialog.showOpenDialog.mockResolvedValue({ canceled: false, filePaths: [filePath] })
  expect(await loadProgram(editor)).toEqual({ program: programme, filePath })
  dialog.showOpenDialog.mockResolvedValue({ canceled: true, filePaths: [] })
  expect(await loadProgram(editor)).toBeNull()
})

// The last column is how many extra files named like the chosen one remain, such as "own (…". With
// equal paths `askAndSave` skips `noteVersion`, and the colleague's file is kept as one copy; with
// different paths it notes the version first, and no copy is made.
test.each([
  ['the programme’s own file keeps what a colleague has saved into it', 'own.qz', 'own.qz', 1],
  ['another one that was chosen is replaced, as the dialog has asked', 'another.qz', 'own.qz', 0],
])('%s', async (_name, chosen, proposed, copies) => {
  const filePath = at(chosen)
  dialog.showSaveDialog.mockResolvedValue({ canceled: false, filePath })
  const saveAs = () => saveProgramAs(programmeOf(), editor, {}, undefined, at(proposed))
  // The first save creates the file, the text then changes it from outside, and only the second
  // save meets a file that it didn't write itself.
  await saveAs()
  await writeFile(filePath, 'by a colleague')
  expect(await saveAs()).toBe(filePath)
  // Cutting three characters takes off ".qz", so "own.qz" is looked for as "own (" and the saved
  // file itself isn't counted.
  const kept = (await readdir(at())).filter((name) => name.startsWith(`${chosen.slice(0, -3)} (`))
  expect(kept).toHaveLength(copies)
})

test('failures end in one record that says what went wrong', async () => {
  const progress: FileProgress[] = []
  const errors = () => progress.filter(({ stage }) => stage === 'error').map(({ message }) => message)
  dialog.showSaveDialog.mockResolvedValue({ canceled: false, filePath: at('no', 'such', 'folder.qz') })
  expect(await saveProgram(programmeOf(), editor, {}, (record) => progress.push(record))).toBe(false)
  // The order matters: the packing record is sent from within `savePackage`, and
  // `saveProgramDirect` adds the closing one when the error reaches it.
  expect(errors()).toEqual([expect.stringMatching(/^打包失败: /), expect.stringMatching(/^保存失败: /)])

  // Emptied in place, since `errors` and the callbacks hold on to this very array.
  progress.length = 0
  dialog.showOpenDialog.mockResolvedValue({ canceled: false, filePaths: [await media('text.qz')] })
  expect(await loadProgram(editor, (record) => progress.push(record))).toBeNull()
  expect(errors()).toEqual(['加载失败: 无法打开ZIP文件：文件不完整或已损坏'])
})

test('the report tells orphans from backgrounds in use', async () => {
  const lake = await media('lake.jpg')
  const slideOverrides = { a: pictureStyle('cloud:b/c.jpg'), gone: pictureStyle('/lost.jpg') }
  const profile = {
    id: 'p',
    name: 'Stage',
    canvasWidth: 1,
    canvasHeight: 1,
    styleOverrides: { slideOverrides },
  }
  const report = await buildCleanManifestDebugReport(
    programmeOf([announcement('a', lake), announcement('b', 'image/none.jpg')], { profiles: [profile] }),
  )
  // Overrides are keyed by slide id. The programme has slides a and b, so "gone" belongs to none
  // and is listed here, and its picture is absent from the list below.
  expect(report.orphanProfileSlideOverrides).toEqual([
    { profileId: 'p', profileName: 'Stage', slideId: 'gone', backgroundPath: '/lost.jpg' },
  ])
  expect(
    report.referencedBackgrounds.map(({ scope, slideTitle, path, exists }) => [
      scope,
      slideTitle,
      path,
      exists,
    ]),
  ).toEqual([
    ['slide', 'a', lake, true],
    ['slide', 'b', 'image/none.jpg', false],
    ['profile-slide-override', 'a', 'cloud:b/c.jpg', true],
  ])
})
