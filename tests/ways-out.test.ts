/*
 * Plays out unsaved work against the running program: something is typed into a programme, the
 * programme is left, and the list of set-aside programmes shows whether it is offered back. The
 * first test crosses the rows with the ways out; the later ones add restarts, kills, saves and a
 * change of account. Folder, app and editor are shared, and the tests build on one another: the
 * second needs what the first left set aside, and the fourth expects that list to have been
 * emptied. They must run in the order written.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { PHONE_PATHS } from '../bridge/phones/requests'
import type { Slide } from '../bridge/records'
import { DEFAULT_STYLE } from '../renderer/program/style'
import { CloudView } from './support/cloud-view'
import { EditorPage } from './support/editor-page'
import { writeProgram } from './support/sample-program'
import { Selvane } from './support/selvane'
import { SermonPage } from './support/sermon-page'

// What somebody has typed × how it is left × what is offered afterwards. The rules:
// - Words are in a file, or offered back by the name of their programme, until somebody gives them up.
// - Nobody is asked about what is as it was: undone, empty, or laid out and never touched.
// - How a programme is left makes no difference to that.

const UNTITLED = '未命名'
const TEAM = '敬拜团队'

let folder: string
let app: Selvane
/**
 * Has to be replaced together with the app. The helpers read both variables when they are called,
 * so they follow a restart by themselves.
 */
let editor: EditorPage

/**
 * The title doubles as the id, so two sermons in one programme need different titles.
 */
const sermon = (title: string, manuscript: string): Slide => ({
  type: 'sermon',
  id: title,
  title,
  manuscript,
  projectionSlides: [],
  currentProjectionIndex: 0,
})
const at = (name: string) => join(folder, name)
/**
 * The first title tells programmes apart: 周报 is the one being worked on, 祷告会 the one that takes
 * its place. The two sermons, one with words and one an empty placeholder, serve different rows.
 */
const write = (name: string, title = '周报') =>
  writeProgram(at(name), {
    program: [
      { type: 'announcement', id: 'notice', title, content: '主日早上九点' },
      sermon('信息', '---\ntitle: 信息\n---\n\n神就是光'),
      { ...sermon('见证', ''), placeholder: true },
    ],
    defaultStyle: DEFAULT_STYLE,
    profiles: [],
    displayAssignments: {},
  })

const field = (label: string) => editor.page.getByLabel(label, { exact: true })
/**
 * Goes to whatever has the focus, so a field must be open for typing first.
 */
const types = (text: string) => editor.page.keyboard.insertText(text)
/** Below the title: on it a double click changes the name. */
const opensForm = (title: string) =>
  editor.rows.filter({ hasText: title }).dblclick({ position: { x: 60, y: 48 } })
/**
 * Leaves the form open with nothing confirmed; the rows differ in what they do next.
 */
const changesNotice = async () => {
  await opensForm('周报')
  await field('公告内容').fill('改到十点')
}
const opensSermon = async (title: string) => {
  await opensForm(title)
  return SermonPage.of(app)
}

interface Row {
  readonly what: string
  /**
   * Expected twice over: before leaving, as unsaved work the app reports, and after leaving, as a
   * new entry in the list.
   */
  readonly isOffered: boolean
  /**
   * Such a programme has no file yet, so it is looked for under the untitled name.
   */
  readonly isFromTemplate?: boolean
  does(): Promise<unknown>
}

/**
 * The order counts. A row's position picks its way out, and later tests take the first row by
 * index.
 */
const rows: readonly Row[] = [
  {
    what: 'a title that is being typed',
    isOffered: true,
    // No Enter follows: the title is still in its input when the programme is left.
    async does() {
      await editor.rows.first().press('F2')
      await types('新的周报')
    },
  },
  { what: 'an open form', isOffered: true, does: changesNotice },
  {
    what: 'a correction left with Escape',
    isOffered: true,
    async does() {
      await changesNotice()
      await editor.press('Escape')
      // The button for adding shows that the form for changing has closed, so the programme isn't
      // left halfway through the Escape.
      await editor.page.getByRole('button', { name: '添加到流程单' }).waitFor()
    },
  },
  {
    what: 'a new item laid aside',
    isOffered: true,
    async does() {
      await editor.page.getByRole('tab', { name: '公告', exact: true }).click()
      await field('公告标题').fill('野餐')
      await editor.press('Escape')
    },
  },
  {
    what: 'a template with a renamed place',
    isOffered: true,
    isFromTemplate: true,
    does: () => editor.renames('敬拜赞美 1', '奇异恩典'),
  },
  { what: 'a template untouched', isOffered: false, isFromTemplate: true, does: async () => {} },
  {
    what: 'an undone change',
    isOffered: false,
    // Without the exact match, 新的周报 would also satisfy the wait, and the row could go on before
    // the undo had taken effect.
    async does() {
      await editor.renames('周报', '新的周报')
      await editor.page.keyboard.press('ControlOrMeta+z')
      await editor.rows.getByText('周报', { exact: true }).waitFor()
    },
  },
  {
    what: 'words of a sermon',
    isOffered: true,
    does: async () => (await opensSermon('信息')).continues('在他毫无黑暗'),
  },
  {
    what: 'words of a sermon after a save',
    isOffered: false,
    // The same words as in the row above, with a save before them, which turns the expected answer
    // round. That row is found by its text, so rewording it there means rewording it here.
    async does() {
      await editor.pressForFile('ControlOrMeta+s')
      await editor.hears('保存成功')
      await rows.find(({ what }) => what === 'words of a sermon')!.does()
    },
  },
  { what: 'an empty sermon', isOffered: false, does: () => opensSermon('见证') },
  {
    what: 'a blank sheet for a new sermon',
    isOffered: false,
    async does() {
      await editor.page.getByRole('tab', { name: '讲章', exact: true }).click()
      await editor.page.getByRole('button', { name: '写讲章' }).click()
      const writer = await SermonPage.of(app)
      await writer.beginsWith('空白讲章')
      await writer.isSaved()
    },
  },
]

let phones: string

/**
 * The cloud copy was made from 别的.qz during setup, so it too begins with 祷告会.
 */
async function opensFromCloud(): Promise<void> {
  const cloud = await CloudView.of(app)
  await cloud.opensWhenFree(TEAM, '云端.qz')
  await cloud.badge.waitFor()
}

/** Each puts another programme in the place of the one at hand. */
const waysOut: Readonly<Record<string, () => Promise<unknown>>> = {
  'a new one': () => editor.page.keyboard.press('ControlOrMeta+n'),
  'another file': () => editor.opens(at('别的.qz')),
  'the list of recent files': () => editor.choosesInFileMenu('最近打开的文件', '别的.qz'),
  'the cloud': () => opensFromCloud(),
  // The upload comes from the test process, not from the editor's page. It has a name of its own
  // but the content of 别的.qz, so the check on the first title holds here as well.
  async 'a phone'() {
    const sent = await fetch(`${phones}${PHONE_PATHS.upload}?filename=phone.qz`, {
      method: 'POST',
      body: await readFile(at('别的.qz')),
    })
    expect(await sent.json()).toMatchObject({ success: true })
  },
}

/**
 * Waits until the new programme is on screen; otherwise the row's typing could land in the one
 * before.
 */
async function begins(file: string, { isFromTemplate }: Row): Promise<void> {
  if (isFromTemplate) {
    await editor.page.keyboard.press('ControlOrMeta+n')
    await editor.startsFromTemplate('主日崇拜')
    await editor.rows.getByText('敬拜赞美 1', { exact: true }).waitFor()
  } else {
    await editor.opens(await write(file))
    await editor.page.getByRole('banner').getByText(file).waitFor()
  }
}

/** By the names of their files. */
const listOffered = () =>
  editor.page.evaluate(async (untitled) => {
    // This function runs inside the page, where the constants of the test don't exist; that is why
    // the untitled name is handed over as an argument.
    const programmes = await workingCopy.listSetAside()
    return programmes.map(({ filePath, cloudName }) => filePath?.split('/').at(-1) ?? cloudName ?? untitled)
  }, UNTITLED)

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-ways-'))
  // Must be written before the start, which opens it by its path. The cloud copy is then saved
  // from it.
  await write('别的.qz', '祷告会')
  app = await Selvane.startSignedIn({ userData: at('user-data'), args: [at('别的.qz')] })
  editor = await EditorPage.of(app)
  const cloud = await CloudView.of(app)
  await cloud.ask('POST', '/api/teams', { name: TEAM })
  await cloud.savesAsNew(TEAM, '云端')
  await editor.hears('已保存到云端')
  phones = await editor.page.evaluate(async () => (await sync.start(0, '')).serverUrl!)
})
afterAll(async () => {
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

/** What a power cut would leave now. */
async function isSafeFromPowerCut(): Promise<boolean> {
  // An empty answer becomes '{}', both flags fall back to false, and nothing counts as unsaved.
  // Either flag alone is enough for true.
  const { isDirty = false, hasLooseWords = false } = JSON.parse((await app.unsavedWork()) || '{}')
  return isDirty || hasLooseWords
}

/** Each row is left in one way, which takes turns. With ALL_CELLS=1 each is left in every way, for some minutes. */
const ways = Object.entries(waysOut)
/**
 * With five ways, row 0 leaves by 'a new one', row 4 by 'a phone', and row 5 by 'a new one' again.
 * Any non-empty ALL_CELLS, even '0', turns on the full crossing.
 */
const cells = rows.flatMap((row, nth) =>
  (process.env.ALL_CELLS ? ways : [ways[nth % ways.length]]).map(([way, leaves]) => ({
    ...row,
    way,
    leaves,
  })),
)

test('a programme that makes room is offered back for what somebody has done in it, and for nothing else', async () => {
  // Results are gathered and compared at the end, so one wrong answer in the list doesn't hide
  // those of the cells after it.
  const played: [cell: string, isOffered: boolean][] = []
  for (const cell of cells) {
    const file = `${cell.what}, ${cell.way}.qz`
    await begins(file, cell)
    await cell.does()
    await expect.poll(isSafeFromPowerCut, { message: file }).toBe(cell.isOffered)
    const before = await listOffered()
    await cell.leaves()
    // The list is read only once the other programme is there. A new one has no items, hence
    // undefined; the other ways bring 祷告会.
    await expect
      .poll(async () => (await editor.titles())[0])
      .toBe(cell.way === 'a new one' ? undefined : '祷告会')
    const [last, ...others] = await listOffered()
    const name = cell.isFromTemplate ? UNTITLED : file
    // The name alone would not do. After the renamed template, 未命名 heads a list of five; the
    // untouched one finds it there again, but the other four are fewer than the five before, so it
    // counts as not offered.
    played.push([file, last === name && others.length === before.length])
  }
  expect(played).toEqual(cells.map(({ what, way, isOffered }) => [`${what}, ${way}.qz`, isOffered]))
})

const question = () => editor.page.getByRole('dialog', { name: '找回未保存的流程单' })
const answers = (name: RegExp) => question().getByRole('button', { name }).click()
/** Without their number of items and their time. */
const listAsked = async () => {
  // Cuts from the first full-width bracket on, so '早堂.qz（…' becomes '早堂.qz'.
  const texts = await question().getByRole('radiogroup').locator('label').allTextContents()
  return texts.map((text) => text.replace(/（.*/, ''))
}

async function startsAgain(args?: readonly string[]): Promise<void> {
  app = await app.restart(args)
  editor = await EditorPage.of(app)
}

const opensListOfAll = async () => {
  await editor.choosesInFileMenu('最近打开的文件', /^全部未保存的流程单/)
  await question().waitFor()
}

test('the next start names all that was left since the last one, and the menu keeps it until somebody gives it up', async () => {
  const aside = await listOffered()
  await begins('最后.qz', rows[0])
  await rows[0].does()
  await app.closesEditor()
  await startsAgain()
  await question().waitFor()
  // The latest one left stands first, in the question as in the list.
  const all = ['最后.qz', ...aside]
  expect(await listAsked()).toEqual(all)

  // Whoever sits here today may not have typed any of it.
  await answers(/稍\s?后/)
  await editor.page.getByText('流程单为空').waitFor()
  await expect.poll(listOffered).toEqual(all)
  // Killed, not closed: putting the question off must hold even after a sudden end, so the next
  // start shows an empty programme and leaves the rest to the menu.
  await app.isKilled()
  await startsAgain()
  await editor.page.getByText('流程单为空').waitFor()
  await opensListOfAll()
  expect(await listAsked()).toEqual(all)

  // The way is part of the name, so only its beginning is matched. The index also serves for the
  // radio buttons, since the question was just found to show the same order.
  const left = all.findIndex((name) => name.startsWith('a correction left with Escape'))
  await question().getByRole('radio').nth(left).click()
  await answers(/恢\s?复/)
  await editor.rows.first().waitFor()
  await opensForm('周报')
  // What comes back is the unconfirmed text of the form, not only the programme around it.
  await expect.poll(() => field('公告内容').inputValue()).toBe('改到十点')

  await startsAgain()
  await question().getByText(all[left]).waitFor()
  await answers(/稍\s?后/)
  await opensListOfAll()
  // Sorted on both sides: restoring one must lose none, whatever order they stand in now.
  expect((await listAsked()).toSorted()).toEqual(all.toSorted())
  await answers(/^放弃其余/)
  await editor.page
    .getByRole('tooltip')
    .getByRole('button', { name: /放\s?弃/ })
    .click()
  await question().getByText(all[left]).waitFor()
  await expect.poll(listOffered).toEqual([all[left]])
  // The anchors keep this from matching the button that gives up the others.
  await answers(/^放\s?弃$/)
  await question().waitFor({ state: 'hidden' })
  await startsAgain()
  await editor.page.getByText('流程单为空').waitFor()
  expect(await question().count()).toBe(0)
})

test('a save takes a half-typed title along, and says what it leaves out until somebody gives that up', async () => {
  await begins('周二.qz', rows[0])
  await rows[0].does()
  await editor.pressForFile('ControlOrMeta+s')
  await editor.hears('保存成功')
  // The title was never confirmed, yet the save includes it and leaves nothing unsaved.
  await expect
    .poll(() => editor.state())
    .toEqual({ titles: ['新的周报', '信息', '见证'], file: '周二.qz', hasUnsavedChanges: false })

  const left = rows.find(({ what }) => what === 'a correction left with Escape')!
  await begins('周三.qz', left)
  await left.does()
  await editor.pressForFile('ControlOrMeta+s')
  await editor.hears('“周报”还有没完成的修改')
  // The save went through, but the words in the form are not in the file, so they still count
  // until the form is cancelled.
  await expect.poll(isSafeFromPowerCut).toBe(true)
  await opensForm('周报')
  await editor.page
    .getByRole('button', { name: /取\s?消/ })
    .first()
    .click()
  await expect.poll(isSafeFromPowerCut).toBe(false)
})

test('whoever opens a file keeps it, and what was left waits in the menu', async () => {
  await begins('早堂.qz', rows[0])
  await rows[0].does()
  // Of the last second something may be missed.
  await expect.poll(isSafeFromPowerCut).toBe(true)
  await app.losesEditorPage()
  editor = await EditorPage.of(app)
  await expect.poll(() => editor.titles()).toEqual(['新的周报', '信息', '见证'])
  await app.isKilled()

  await startsAgain([at('别的.qz')])
  await editor.hears('“早堂.qz”上次有修改没有保存')
  // Had a question been waiting for an answer, Enter could have restored the old programme over
  // the file just opened.
  await editor.press('Enter')
  expect(await question().count()).toBe(0)
  expect((await editor.titles())[0]).toBe('祷告会')
  await app.isKilled()

  // The file may also come while the question stands.
  await startsAgain()
  await editor.choosesInFileMenu('最近打开的文件', '早堂.qz（未保存）')
  await expect.poll(async () => (await editor.titles())[0]).toBe('新的周报')
  // Taken up from the menu, the programme is still unsaved, so killing the app must bring the
  // question back.
  await expect.poll(isSafeFromPowerCut).toBe(true)
  await app.isKilled()
  await startsAgain()
  await question().getByText('早堂.qz').waitFor()
  await editor.opens(at('别的.qz'))
  await question().waitFor({ state: 'hidden' })
  await editor.press('Enter')
  expect((await editor.titles())[0]).toBe('祷告会')
  // Opening a file closes the question without answering it: the programme is neither restored nor
  // given up.
  expect(await listOffered()).toEqual(['早堂.qz'])
})

test('whoever signs in next reads nothing of the one before, who finds it again', async () => {
  // Signs out first, so that one account follows the other in the same running program.
  const signsInAs = async (email: string, name: string) => {
    await editor.page.evaluate(() => church.authLogout())
    await app.signIn(email, name)
  }
  await opensFromCloud()
  await editor.renames('祷告会', '为陈家祷告')
  await editor.press('ControlOrMeta+n')
  await expect.poll(listOffered).toContain('云端.qz')

  await signsInAs('ben@example.org', 'Ben')
  // Checked in the running program and again after a restart, since a start is when leftovers are
  // asked about.
  expect(await listOffered()).not.toContain('云端.qz')
  await startsAgain()
  await editor.page.getByText('流程单为空').waitFor()
  expect(await editor.page.getByText('云端.qz').count()).toBe(0)

  await signsInAs('lydia@example.org', 'Lydia')
  // Signing in is enough to bring the question up; there is no restart in between.
  await question().getByText('云端.qz').waitFor()
  await answers(/恢\s?复/)
  await editor.rows.getByText('为陈家祷告').waitFor()
})
