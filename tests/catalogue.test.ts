/*
 * Exercises the editor's library of backgrounds against the platform's services: fetching,
 * describing, deleting, clearing and fetching again, with a Bible version fetched along the way.
 * One program serves all the tests, which run in order and leave their traces, so several put back
 * what a later one relies on, such as the default name of a picture or an empty search field.
 * Failures are arranged at the services, while the outcome is mostly read from the editor.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BackgroundLibrary } from './support/background-library'
import { chooseFromMenu } from './support/menu'
import { hearNotice } from './support/notices'
import { Selvane, until } from './support/selvane'

let app: Selvane
let editor: Page
let library: BackgroundLibrary

beforeAll(async () => {
  app = await Selvane.startSignedIn()
  editor = await app.editor()
  library = new BackgroundLibrary(editor)
})
afterAll(() => app?.dispose())

const isChosen = (name: string) =>
  until(`${name} behind the words`, async () =>
    (await library.background(name).getAttribute('aria-pressed')) === 'true' ? true : null,
  )

test('published backgrounds are there by themselves, and a click fetches a video over a bad line', async () => {
  const services = await app.services()
  const requests = async (path: string) =>
    (await services.requests()).filter((request) => request.path === path)
  // Asked for after the backgrounds: their addresses are those of this start then.
  await until('the catalogue', async () => (await requests('/api/resource-manifest')).length > 0)
  const path = '/published-backgrounds/video/candle-flames.webm'
  // Arranged before the first click, so that the fetch it starts is cut off. The tile then still
  // reads 云端, and the second click has to try again.
  await services.fail({ path, drop: true })
  await library.shows('视频')
  await library.background('烛火摇曳').click()
  await library.tile('烛火摇曳').getByText('云端', { exact: true }).waitFor()
  await library.background('烛火摇曳').click()
  await isChosen('烛火摇曳')
  expect((await requests(path)).length).toBeGreaterThan(1)
})

test('how words stand on a picture is drawn by hand, kept, and given back', async () => {
  await library.shows('图片')
  await library.tile('各各他').getByText('云端', { exact: true }).waitFor()
  const dialog = await library.describes('各各他')
  const top = dialog.getByRole('group', { name: '安全区' }).getByRole('spinbutton').first()
  const before = Number(await top.inputValue())
  const edge = dialog.locator('[data-edge="top"]')
  // The dialog is still growing when it can be read already.
  await edge.hover()
  // `hover` has waited until the handle stands still, so the box is measured where the handle will
  // be gripped.
  const handle = await edge.boundingBox()
  if (!handle) throw new Error('The safe zone has no handle')
  await editor.mouse.move(handle.x + handle.width / 2, handle.y + handle.height / 2)
  await editor.mouse.down()
  // Ends 40 pixels below the handle's top edge: a handle 10 pixels high, gripped in its middle,
  // travels 35 down. The three steps give the page moves in between, as a drag by hand would.
  await editor.mouse.move(handle.x, handle.y + 40, { steps: 3 })
  await editor.mouse.up()
  await expect.poll(async () => Number(await top.inputValue())).toBeGreaterThan(before)
  await dialog.getByRole('textbox', { name: '中文名称' }).fill('三个十字架')
  await dialog.getByRole('button', { name: '保存当前样式为预设' }).click()
  await dialog.getByRole('button', { name: '1920×1080 样式 ★' }).waitFor()
  // The new preset has come with a new list, and what was typed is still there.
  expect(await dialog.getByRole('textbox', { name: '中文名称' }).inputValue()).toBe('三个十字架')
  await library.savesMetadata()

  // From here on the picture answers to its new name, until restoring the defaults brings back the
  // old one, which the next test looks for.
  await library.background('三个十字架').click()
  await editor.getByRole('combobox', { name: '选择样式预设' }).waitFor()
  const again = await library.describes('三个十字架')
  await again.getByRole('button', { name: '恢复默认' }).click()
  await editor.getByRole('tooltip').getByRole('button', { name: '恢复默认' }).click()
  // The dialog gives the focus back when it has gone.
  await library.metadata().waitFor({ state: 'hidden' })
  await library.background('各各他').waitFor()
})

test('in the dialog an undo is that of the field with the cursor, and a click beside it costs no word', async () => {
  const search = editor.getByPlaceholder('按名称/关键词搜索')
  // Typed text in a third field, outside the dialog: an undo that strayed would take this
  // character away.
  await search.pressSequentially('各')
  const dialog = await library.describes('各各他')
  const [chinese, english] = ['中文名称', '英文名称'].map((name) => dialog.getByRole('textbox', { name }))
  const before = await english.inputValue()
  await chinese.press('End')
  await chinese.pressSequentially('山')
  await english.press('End')
  await english.pressSequentially('!')
  // Four undos for a single typed `!`: the three left over find nothing to undo in this field and
  // must reach neither 山 nor the search.
  for (let presses = 0; presses < 4; presses++) await editor.keyboard.press('ControlOrMeta+z')
  await editor.keyboard.press('Enter')
  expect(await Promise.all([chinese, english, search].map((field) => field.inputValue()))).toEqual([
    '各各他山',
    before,
    '各',
  ])
  await editor.mouse.click(5, 500)
  // The redo works only if the click beside the dialog has neither closed it nor emptied the
  // field's history.
  await english.press('ControlOrMeta+Shift+z')
  expect(await english.inputValue()).toBe(`${before}!`)
  // Ant Design may put a space between the two characters of a button, hence the `\s?`.
  await dialog.getByRole('button', { name: /取\s?消/ }).click()
  await dialog.waitFor({ state: 'hidden' })
  await search.clear()
})

test('an own picture can be deleted where it is described', async () => {
  // The dialog answers with an absolute path built from the working directory, so the tests have
  // to be started in the folder that contains `resources`.
  await app.answerDialogs({
    filePaths: ['resources/image/still-water.jpg'].map((path) => `${process.cwd()}/${path}`),
  })
  await library.importsChosenFile()
  await library.metadata().getByRole('button', { name: 'AI 智能分析' }).click()
  await hearNotice(editor, 'AI 分析完成')
  await library.savesMetadata()
  await library.describes(/^still-water_/)
  await library.metadata().getByRole('button', { name: '删除', exact: true }).click()
  await editor.getByRole('tooltip').getByRole('button', { name: '删除', exact: true }).click()
  await library.background(/^still-water_/).waitFor({ state: 'detached' })
})

test('a Bible version is fetched when somebody chooses it', async () => {
  await editor.getByRole('combobox', { name: '圣经版本' }).click()
  await editor.getByText('World English Bible').click()
  await editor.getByRole('textbox', { name: /输入经文引用/ }).fill('John 3:16')
  const hasBooks = () => editor.evaluate(async () => (await church.getBibleBooks('WEB')).length > 0)
  await until('the books', hasBooks)
})

test('the settings clear all backgrounds and fetch them again, with true figures', async () => {
  await editor.getByRole('button', { name: '文件', exact: true }).click()
  await chooseFromMenu(editor, '设置')
  await editor.getByRole('tab', { name: '背景资源' }).click()
  const status = editor.getByRole('region', { name: '背景资源状态' })
  // The same 24 has to come up three times: here, in the notice of what was cleared, and as the
  // length of the list fetched again.
  await status.getByText('24 个').waitFor()
  await editor.getByRole('button', { name: '清除所有背景资源' }).click()
  await editor.getByRole('button', { name: '清除', exact: true }).click()
  await hearNotice(editor, '已清除 24 个背景资源')
  await editor.getByRole('button', { name: '同步云端背景资源' }).click()
  const statuses = () =>
    editor.evaluate(async () => {
      const images = await church.syncGetCloudResources('background-image')
      const videos = await church.syncGetCloudResources('background-video')
      return [...images, ...videos].map(({ downloadStatus }) => downloadStatus)
    })
  await until('all backgrounds', async () => {
    const all = await statuses()
    // The length is checked too because `every` is true for an empty list, which would end the
    // wait before anything was fetched.
    return all.length === 24 && all.every((one) => one === 'downloaded')
  })
  // Accepts 3.0 to 4.9 MB, so a figure left at 0 or given in another unit fails.
  await status.getByText(/^[34]\.\d MB$/).waitFor()
})
