/*
 * Ends the program by force or in order and checks what its next start offers: unsaved edits, or a
 * service that was cut off. Each restart gives a new program, which takes the place of the old one
 * in the shared variable, while the data on the disk stays. The tests therefore build on each
 * other: the second one renames the item by the name that the first one gave it.
 */
import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { EditorPage } from './support/editor-page'
import { chooseFromMenu } from './support/menu'
import { hearNotice } from './support/notices'
import { Operator } from './support/operator'
import { openPhoneBrowser, Phone } from './support/phone'
import { STAGE, writeSampleProgram } from './support/sample-program'
import { Selvane, until } from './support/selvane'

let folder: string
let file: string
let app: Selvane
let browser: Browser

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-unsaved-'))
  file = (await writeSampleProgram(folder)).file
  browser = await openPhoneBrowser()
  // The user data lies inside the test's own folder and so goes away with it at the end.
  app = await Selvane.startSignedIn({ userData: join(folder, 'user-data'), args: [file] })
})
afterAll(async () => {
  await browser?.close()
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

/**
 * Asks for the editor anew at every call, because a page from before a restart is gone.
 */
const question = async () => (await app.editor()).getByRole('dialog', { name: '找回未保存的流程单' })
/**
 * Callers allow a blank inside the name, since Ant Design puts one between the two characters of a
 * short Chinese button.
 */
const answers = async (name: RegExp) => {
  await (await question()).getByRole('button', { name }).click()
  await (await question()).waitFor({ state: 'hidden' })
}

test('an edit that no file holds is offered after a power cut, where the service stood', async () => {
  let operator = await Operator.sitsDownAt(app)
  await operator.choosesItem('脚前的灯')
  await operator.renames('周报', '本周周报')
  // A killed program can't write anything more, so the new name has to be on the disk before.
  await expect.poll(() => app.unsavedWork()).toContain('本周周报')
  await app.isKilled()

  app = await app.restart()
  await (await question()).getByText('主日崇拜.qz').waitFor()
  await answers(/恢\s?复/)
  operator = await Operator.sitsDownAt(app)
  await operator.item('本周周报').waitFor()
  // Besides the edit, the item that was chosen before the cut comes back.
  expect(await operator.currentItem.textContent()).toContain('脚前的灯')
})

test('what was typed just before the end of the program is offered too, and can be dropped', async () => {
  let operator = await Operator.sitsDownAt(app)
  await operator.renames('本周周报', '下周周报')
  // Nothing waits for the copy here: the orderly end itself has to keep the last words.
  app = await app.restart()
  await answers(/恢\s?复/)
  operator = await Operator.sitsDownAt(app)
  await operator.item('下周周报').waitFor()
  // Recovered work is still in no file, so another restart without a new edit offers it again.
  // Once it is dropped, the start after that asks nothing.
  app = await app.restart()
  await answers(/放\s?弃/)
  app = await app.restart()
  const editor = await app.editor()
  await editor.getByText('流程单为空').waitFor()
  // A count doesn't wait. It proves something only because the empty programme was seen first.
  expect(await (await question()).count()).toBe(0)
})

test('a service in which the program dies goes on with every screen and phone on its page', async () => {
  app = await app.restart([file])
  let operator = await Operator.sitsDownAt(app)
  await operator.choosesItem('脚前的灯')
  await operator.editor.evaluate(async (stage) => {
    // Needs three displays; the first one gets no output.
    const [, hallDisplay, stageDisplay] = await church.getDisplays()
    await church.openProjectorWithOptions({ displayId: hallDisplay.id })
    await church.openProjectorOnDisplay(stage, stageDisplay.id)
  }, STAGE)
  // Looks the windows up at each call, through the operator of that moment, so it also serves
  // after the restart.
  const screens = async () => [await operator.output(), await operator.output(STAGE)]
  await screens()
  const { serverUrl } = await operator.editor.evaluate(() => sync.start(0, 'lamp'))
  const phone = await Phone.scans(browser, serverUrl!)
  await phone.entersPassword('lamp')
  await operator.press('F6', 'ArrowDown')
  for (const screen of [...(await screens()), phone]) await screen.shows({ header: '脚前的灯 2 / 3' })
  // The editor's place and the screens' page: the first comes a moment later.
  await expect.poll(() => app.unsavedWork()).toMatch(/"currentSection":1.*"slideIndex"/s)
  await app.isKilled()

  app = await app.restart()
  const editor = await app.editor()
  // Another dialog than the one the helpers above know, hence a local name that hides theirs.
  const question = editor.getByRole('dialog', { name: '继续上次中断的流程单' })
  await question.getByRole('button', { name: /恢\s?复/ }).click()
  operator = await Operator.sitsDownAt(app)
  // The phone is still the page from before the kill. It has to find the new program by itself,
  // without a second scan or password.
  for (const screen of [...(await screens()), phone]) await screen.shows({ header: '脚前的灯 2 / 3' })
  await operator.press('ArrowDown')
  for (const screen of [...(await screens()), phone]) await screen.shows({ header: '脚前的灯 3 / 3' })

  // An end in order leaves nothing to go on with.
  app = await app.restart()
  await (await app.editor()).getByText('流程单为空').waitFor()
  expect(await (await app.editor()).getByRole('dialog').count()).toBe(0)
})

test('the tour plays beside the file that was opened with it', async () => {
  const page = await app.editor()
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await press('帮助')
  await chooseFromMenu(page, '重新开始新手引导')
  await press('下次启动时开始')
  app = await app.restart([file])
  const editor = new EditorPage(app, await app.editor())
  // Yields false until the file's song is listed, then the titles themselves, which are compared
  // again after the tour.
  const own = await until('the file', async () => {
    const titles = await editor.titles()
    return titles.includes('脚前的灯') && titles
  })
  await editor.page.getByRole('button', { name: '空白开始' }).click()
  for (const name of ['下一步', '下一步', '开始引导', '下一步']) {
    await editor.page.getByRole('button', { name }).click()
  }
  // The tour shows a programme of its own. Leaving it has to bring back the file's items, with
  // nothing marked as unsaved.
  await expect.poll(() => editor.titles()).toContain('奇异恩典')
  await editor.press('Escape')
  await expect
    .poll(() => editor.state())
    .toEqual({ titles: own, file: '主日崇拜.qz', hasUnsavedChanges: false })
})

test('the operator hears it when the disk takes no copy', async () => {
  app = await app.restart([file])
  const operator = await Operator.sitsDownAt(app)
  // A folder in the place of the copy makes writing it fail. Creating it works only while no copy
  // is there, so it comes before the edit.
  await mkdir(join(app.userData, 'unsaved-work.json'))
  await operator.renames('欢迎', '欢迎你')
  await hearNotice(operator.editor, /^未保存的内容无法备份，请尽快保存: /)
})
