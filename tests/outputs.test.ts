/*
 * Follows two projector windows, one for the hall and one for the stage, while they are closed,
 * opened again, deleted, moved to another display and replaced by the single window of F5. The
 * tests share one app and run in order, each starting from the windows and the page that the one
 * before has left. So the step to page 2 / 3 in the deletion test is what the later tests expect
 * to see. Whenever a window may have been replaced, hall and stage are looked up again, since a
 * closed page can't be read any more.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { pauseBetweenPresses } from './support/keys'
import { chooseFromMenu } from './support/menu'
import { Operator } from './support/operator'
import type { OutputPage } from './support/output-page'
import { HALL, STAGE, writeSampleProgram } from './support/sample-program'
import { Selvane } from './support/selvane'

/** What a screen shows that opens, moves or comes back while people look at the others. */

let folder: string
let app: Selvane
let operator: Operator
let hall: OutputPage
let stage: OutputPage

const FIRST = { header: '脚前的灯 1 / 3' }

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-outputs-'))
  const { file } = await writeSampleProgram(folder)
  app = await Selvane.startSignedIn({ args: [file] })
  operator = await Operator.sitsDownAt(app)
  await operator.opensOutput('主堂', 'Hall')
  await operator.opensOutput('领唱返送', 'Stage')
  hall = await operator.output(HALL)
  stage = await operator.output(STAGE)
  await operator.choosesItem('脚前的灯')
})
afterAll(async () => {
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

/**
 * Leaves the list of outputs open. A caller that goes on with keys or clicks in the editor has to
 * close it first.
 */
async function closesStage(): Promise<void> {
  const panel = await operator.opensOutputPanel()
  await panel.getByRole('button', { name: '领唱返送: 关闭' }).click()
  await expect.poll(() => stage.page.isClosed()).toBe(true)
}

/**
 * Only the stage is looked up again, as both callers have closed just that window and the hall's
 * stayed open.
 */
async function opensAll(): Promise<void> {
  const panel = await operator.opensOutputPanel()
  await panel.getByRole('button', { name: '打开所有投影' }).click()
  stage = await operator.output(STAGE, stage)
  await operator.closesOutputPanel()
}

test('all screens open on the page of the one that is open, whatever the operator looks at', async () => {
  await closesStage()
  await operator.closesOutputPanel()
  // A click only selects the item for the operator and puts nothing on the wall. Both screens must
  // therefore show the song, and not the item that is selected when the stage opens.
  await operator.item('圣餐礼文').click()
  await opensAll()
  await stage.shows(FIRST)
  await hall.shows(FIRST)
})

test('a screen that opens beside black ones is black', async () => {
  await closesStage()
  await operator.closesOutputPanel()
  await operator.press('F7')
  await expect.poll(() => hall.isEmpty()).toBe(true)
  await opensAll()
  // A window that has just opened may be empty because no page has reached it yet, so this alone
  // doesn't prove that it stays black. It is asked once more after the wait.
  await expect.poll(() => stage.isEmpty()).toBe(true)
  // Longer than a new window takes to its first page.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  expect([await hall.isEmpty(), await stage.isEmpty()]).toEqual([true, true])
  await operator.choosesItem('脚前的灯')
  await stage.shows(FIRST)
})

test('an output that was deleted by mistake has its window again', async () => {
  const { editor } = operator
  await editor.getByRole('tab', { name: /^领唱返送/ }).click()
  await editor.getByRole('tablist').getByRole('button', { name: '操作' }).last().click()
  await chooseFromMenu(editor, '删除')
  await editor
    .getByRole('button', { name: /^(确\s?定|删\s?除|确\s?认)$/ })
    .last()
    .click()
  await expect.poll(() => editor.getByRole('tab', { name: /^领唱返送/ }).count()).toBe(0)
  // The undo below is meant for the editor, so the question has to be gone before the keys are
  // pressed.
  await editor.getByRole('dialog').waitFor({ state: 'hidden' })
  await operator.press('ControlOrMeta+z')
  await editor.getByRole('tab', { name: /^领唱返送/ }).waitFor()
  const panel = await operator.opensOutputPanel()
  await panel.getByRole('button', { name: '领唱返送: 关闭' }).waitFor()
  await operator.closesOutputPanel()
  await operator.press('ArrowDown')
  // The stage was on 1 / 3 before it was deleted, and one step takes it to 2 / 3. The variable was
  // not set anew, so this reads the window through the object from before the deletion.
  await stage.shows({ header: '脚前的灯 2 / 3', background: 'rgb(16, 20, 28)' })
})

/** In the open list of outputs. */
async function puts(output: string, display: string): Promise<void> {
  const panel = await operator.opensOutputPanel()
  await panel.getByRole('combobox', { name: output }).click()
  // The choices are looked for in the whole editor, as Ant Design draws an open list outside the
  // field it belongs to. The space after the name keeps a display from matching a longer name that
  // begins alike: "Hall" finds "Hall (1920×1080)".
  await operator.editor
    .locator('.ant-select-dropdown:visible')
    .getByTitle(new RegExp(`^${display} `))
    .click()
}

test('an output that is put where another one is covers it, and the panel says so', async () => {
  await puts('主堂', 'Stage')
  const panel = await operator.opensOutputPanel()
  await panel.getByText('显示器已让出').waitFor()
  hall = await operator.output(HALL)
  await operator.closesOutputPanel()
  await hall.shows({ header: '脚前的灯 2 / 3' })
  // This is the size of the display called Stage. The words alone would look the same on either
  // display, so the size tells where the window stands.
  await expect.poll(() => hall.size()).toEqual({ width: 1024, height: 768 })
})

test('an output that was put there by mistake gives the display back', async () => {
  await puts('主堂', 'Hall')
  hall = await operator.output(HALL)
  // The stage had given way to the hall, so its window is looked up anew as well.
  stage = await operator.output(STAGE)
  await operator.closesOutputPanel()
  for (const screen of [hall, stage]) await screen.shows({ header: '脚前的灯 2 / 3' })
  await expect.poll(() => hall.size()).toEqual({ width: 1920, height: 1080 })
})

async function pressesF5(): Promise<void> {
  // The second half of a double press closes no screen.
  await new Promise((resolve) => setTimeout(resolve, 600))
  await operator.press('F5')
}

test('what was lit by F5 stays lit when the programme’s own outputs open', async () => {
  await pressesF5()
  // The outputs of the programme are open, so this first F5 closes both. With none of them open,
  // the next one lights a single projector.
  await expect.poll(() => hall.page.isClosed() && stage.page.isClosed()).toBe(true)
  await operator.press('F5')
  const single = await operator.output()
  await single.shows({ header: '脚前的灯 2 / 3' })
  await expect.poll(() => single.size()).toEqual({ width: 1920, height: 1080 })
  await operator.editor.getByRole('button', { name: '打开所有投影' }).click()
  hall = await operator.output(HALL)
  stage = await operator.output(STAGE)
  // It has to be the very same page: the window lit by F5 becomes the hall's output, and people
  // see no window close and another open.
  expect(hall.page).toBe(single.page)
  for (const screen of [hall, stage]) await screen.shows({ header: '脚前的灯 2 / 3' })
})

test('Escape in a window that covers the editor takes back a digit, then closes that window, and nothing behind it', async () => {
  await operator.press('F5')
  await expect.poll(() => hall.page.isClosed() && stage.page.isClosed()).toBe(true)
  // With both other displays gone, the window that F5 opens has only the editor's display left and
  // lies over the editor.
  for (const label of ['Hall', 'Stage']) await app.unplugs(label)
  await operator.startsEditing('欢迎')
  await operator.press('F5')
  const cover = await operator.output()
  await expect.poll(() => cover.isEmpty()).toBe(false)
  for (const key of ['7', 'Escape']) await cover.page.keyboard.press(key)
  // The second half of a double press closes no screen, so the next Escape has to come as a press
  // of its own. The first one has only dropped the 7.
  await pauseBetweenPresses()
  expect(cover.page.isClosed()).toBe(false)
  // The window may have gone before the key is up.
  await cover.page.keyboard.press('Escape').catch(() => {})
  await expect.poll(() => cover.page.isClosed()).toBe(true)
  // Had the last Escape reached the editor as well, it would have ended the editing there.
  expect(await operator.isEditing()).toBe(true)
})
