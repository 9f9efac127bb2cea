/*
 * Drives the running program from the editor's library to the hall's screen and checks that a
 * background chosen in the one is displayed by the other. The tests run in order on one program
 * and one temporary folder: the last needs the photo that the second has imported and the list of
 * pictures that the third has left open. It also closes the program and starts it again with the
 * saved file, so the shared variables then stand for a second run.
 */
import { execFile } from 'node:child_process'
import { copyFile, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { resourcesFolder } from '../main/page-locations'
import { BackgroundLibrary } from './support/background-library'
import { hearNotice } from './support/notices'
import { Operator } from './support/operator'
import type { OutputPage } from './support/output-page'
import { HALL, writeSampleProgram } from './support/sample-program'
import { Selvane } from './support/selvane'

let folder: string
let app: Selvane
let operator: Operator
let library: BackgroundLibrary
let hall: OutputPage
const at = (name: string) => join(folder, name)

/**
 * Fills all four shared variables anew, so it can be called again after a `dispose`; views kept
 * from the earlier program would belong to closed windows.
 */
async function sitsDown(file: string): Promise<void> {
  app = await Selvane.startSignedIn({ args: [file] })
  operator = await Operator.sitsDownAt(app)
  library = new BackgroundLibrary(operator.editor)
  await operator.opensOutput('主堂', 'Hall')
  hall = await operator.output(HALL)
  // The screen follows what is changed in the editor.
  await operator.editor.getByRole('switch', { name: /^开启同步/ }).click()
}

/** The file behind the words, once the screen really shows it. */
async function hallShows(name: RegExp): Promise<void> {
  await expect.poll(async () => (await hall.read())?.background).toMatch(name)
  const isThere = await hall.page.$eval('.slide-background', async (element) => {
    // An element with a `src` gives its address there; otherwise it is cut out of the computed
    // style, where `url("x/a.jpg")` gives `x/a.jpg`. With neither, the match is null and the check
    // throws.
    const address =
      element.getAttribute('src') ?? getComputedStyle(element).backgroundImage.match(/url\("(.*)"\)/)![1]
    // The name would match for a missing file too, so the page has to load it as well.
    return (await fetch(address)).ok
  })
  expect(isThere).toBe(true)
}

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-backgrounds-'))
  const { file } = await writeSampleProgram(folder)
  // A space, a `#` and Chinese characters in one name: in an address, everything after an
  // unescaped `#` would be taken for a fragment and the file would not be found.
  await copyFile(join(resourcesFolder, 'image', 'candlelight.jpg'), at('我们的礼拜堂 #1.jpg'))
  await sitsDown(file)
})
afterAll(async () => {
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

test('a shipped picture and a shipped video reach the screen', async () => {
  await library.shows('图片')
  await library.background('晨光山岭').click()
  await hallShows(/^dawn-ridges.jpg$/)
  await library.shows('视频')
  await library.background('微光升起').click()
  await hallShows(/^rising-lights.webm$/)
  const isPlaying = () =>
    hall.page.$eval('video.slide-background', (video) => (video as HTMLVideoElement).currentTime > 0)
  await expect.poll(isPlaying).toBe(true)
})

test('a photo chosen from the disk and a video dropped on the dialog join the library', async () => {
  await app.answerDialogs({ filePaths: [at('我们的礼拜堂 #1.jpg')] })
  await library.importsChosenFile()
  // The library asks at once what it is.
  await library.metadata().getByRole('textbox', { name: '中文名称' }).fill('我们的礼拜堂')
  await library.savesMetadata()
  await library.background('我们的礼拜堂').waitFor()

  // Two seconds at five frames each make ten plain frames, drawn by ffmpeg itself, which has to be
  // on the path.
  const picture = ['-f', 'lavfi', '-i', 'color=navy:size=320x180:rate=5:duration=2']
  await promisify(execFile)('ffmpeg', ['-v', 'error', ...picture, at('sea.webm')])
  await library.importsDroppedFile(at('sea.webm'))
  await library.savesMetadata()
  await library.background(/^sea_/).waitFor()
})

test('a damaged file says that it can’t be shown', async () => {
  await writeFile(at('broken.png'), 'no picture')
  await library.importsDroppedFile(at('broken.png'))
  await hearNotice(operator.editor, '文件已导入，但无法显示')
  await library.savesMetadata()
  await library.shows('图片')
  await operator.editor.getByText('无法显示', { exact: true }).waitFor()
})

test('an own picture stays with the programme when the library is tidied, and travels to another computer', async () => {
  await library.background('我们的礼拜堂').click()
  await hallShows(/^我们的礼拜堂 #1_/)
  const dialog = await library.describes('我们的礼拜堂')
  await dialog.getByRole('button', { name: '删除', exact: true }).click()
  const question = operator.editor.getByRole('tooltip')
  await question.getByText('当前流程单有 1 项正在使用它').waitFor()
  await question.getByRole('button', { name: '删除', exact: true }).click()
  await library.background('我们的礼拜堂').waitFor({ state: 'detached' })
  // Gone from the library, yet still on the screen: deleting must not take the picture away from a
  // programme that uses it.
  await hallShows(/^我们的礼拜堂 #1_/)

  await app.answerDialogs({ filePath: at('带走.qz') })
  await operator.press('ControlOrMeta+Shift+s')
  const saving = operator.editor.getByRole('dialog', { name: '另存为' })
  await saving.getByRole('button', { name: '另存为' }).click()
  await saving.waitFor({ state: 'hidden' })
  await app.dispose()

  await sitsDown(at('带走.qz'))
  // Only the ending is checked, as the picture may bear another name after its journey.
  await hallShows(/\.jpg$/)
})
