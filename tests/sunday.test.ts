/*
 * Follows one user from the first sign-in through preparing and running a service to the next
 * start. The tests are chapters of one story and must run in order: `app`, `editor` and the
 * programme pass from one to the next, and the restart replaces the first two. The pages expected
 * on the screens are worked out from the same texts that were put into the editor.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { approveInBrowser } from './support/approve-in-browser'
import { EditorPage } from './support/editor-page'
import { chooseFromMenu } from './support/menu'
import { Operator } from './support/operator'
import { OutputPage } from './support/output-page'
import { writeDeck, writeLeaflet } from './support/sample-documents'
import { Selvane, until } from './support/selvane'

let folder: string
let app: Selvane
let editor: EditorPage

/**
 * An empty line parts two sections, and each section is a page of its own. The first two songs
 * have two, the last has three.
 */
const SONGS = [
  ['脚前的灯', '你的话是我脚前的灯\n照亮我今天要走的路\n\n你是灯 你是光\n你是我回家的路'],
  ['清晨的恩典', '天还未亮 我来到你面前\n\n求你使我清晨得听慈爱\n因我倚靠 唯独你的信实'],
  ['山上的平安', '群山围绕 你的百姓\n\n从今时直到永远\n\n我的心不再惧怕'],
] as const

/**
 * Holds one of each kind of content. The title and author make the first page, the bold mark
 * disappears from the heading, the plain paragraph is on no page, the reference is shown with its
 * verse, and the list grows by one point per page.
 */
const SERMON = `---
title: 在光中行走
author: 吕底亚
---

# 一、欢喜**事奉**

这一段只有讲员自己看。

> 诗篇 100:2

- 承认黑暗
- 与光同行
`

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-sunday-'))
  // Starts without a user, as signing in is the first chapter.
  app = await Selvane.start()
})
afterAll(async () => {
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

test('a new user signs in with a code in the browser', async () => {
  const { code, address } = await app.startSignIn()
  const closeBrowser = await approveInBrowser(address, {
    code,
    email: 'lydia@example.org',
    name: '吕底亚',
  })
  await closeBrowser()
  // The later tests work through this page, so none of them can run without the sign-in.
  editor = await EditorPage.of(app)
})

test('the first steps lead to a first page, and can be taken again', async () => {
  const { page } = editor
  const press = (name: string | RegExp) => page.getByRole('button', { name }).click()
  await press('祷告会')
  for (const name of ['下一步', '下一步', '开始引导']) await press(name)
  await page.getByText('请在「开始诗歌」（第 1 项）那一行').waitFor()
  await press('下一步')
  await page.getByText('歌词已填好了，你可以修改。').waitFor()
  await expect.poll(() => page.getByLabel('歌词内容').inputValue()).toMatch(/^奇异恩典 何其甘甜\n/)
  // Four presses, for the steps 2 to 5.
  for (let step = 2; step < 6; step++) await press('下一步')
  await page.getByText('用方向键切换幻灯片').waitFor()
  // The arrows turn the pages of the service, as the step says, and not those of the tour.
  await page.keyboard.press('ArrowRight')
  await press('下一步')
  await press('结束导览')
  await expect.poll(() => editor.titles()).toContain('奇异恩典')

  await press('帮助')
  await chooseFromMenu(page, '重新开始新手引导')
  await press('立即开始')
  await app.skipsWelcome()
  // The second tour begins with an empty programme, so the song of the first must be gone.
  expect(await editor.titles()).toEqual([])
})

test('the service is prepared from a template, pasted songs and files that people sent', async () => {
  await editor.startsFromTemplate('主日崇拜')
  await editor.fillsReading('宣召经文', '诗 100:1-2')
  for (const [index, [title, lyrics]] of SONGS.entries()) {
    await editor.fills(`敬拜赞美 ${index + 1}`, { 歌曲名称: title, 歌词内容: lyrics })
  }
  // Template items that stay unfilled would add pages that the list of expected ones doesn't have.
  for (const title of ['启应经文', '主旨经文', '回应诗歌', '三一颂']) await editor.deletes(title)
  const manuscript = join(folder, '讲章.md')
  await writeFile(manuscript, SERMON)
  await editor.fillsSermon('证道信息', manuscript)
  await editor.fills('公告事项', { 公告标题: '本周公告', 公告内容: '周三晚上七点\n祷告会' })
  await editor.imports(
    'PPT',
    await writeDeck(folder, '圣餐礼文', ['Take and eat', 'Drink from it, all of you']),
  )
  await editor.imports('PDF', await writeLeaflet(folder, '周报', ['This week', 'Next week']))
  // The short `诗 100:1-2` has become the full name of the book. The order is the one in which the
  // service runs below.
  await expect
    .poll(() => editor.titles())
    .toEqual(['诗篇 100:1-2', ...SONGS.map(([title]) => title), '在光中行走', '本周公告', '圣餐礼文', '周报'])

  await editor.addsCountdown('5分钟')
  await editor.addsOutput('主堂')
  await editor.addsOutput('领唱返送', { teleprompter: true })
})

test('the service runs to its end with one key, on two screens, and once more after this rehearsal', async () => {
  const operator = await Operator.sitsDownAt(app)
  await operator.choosesItem('诗篇 100:1-2')
  await operator.opensOutput('主堂', 'Hall')
  await operator.opensOutput('领唱返送', 'Stage')
  // Both are assigned again later, because a page object belongs to its window and the windows are
  // closed in between.
  let hall = await outputOfWidth(1920)
  let stage = await outputOfWidth(1024)
  // Whatever was clicked last, the keys belong to the service.
  await editor.looksAt('领唱返送')

  // The stage also sees the first two lines of the section that follows. For `清晨的恩典 1 / 2` these
  // are both lines of its second section, and a song's last section has nothing next.
  const songs = SONGS.flatMap(([title, lyrics]) => {
    const sections = lyrics.split('\n\n')
    return sections.map((text, index) => ({
      picture: { text, header: `${title} ${index + 1} / ${sections.length}` },
      next: sections[index + 1]?.split('\n').slice(0, 2).join('\n'),
    }))
  })
  // A plain string has to occur somewhere in the text, so `''` accepts anything, as for the
  // imported pages with their pictures. A truly empty page needs `/^$/`.
  const service = [
    { picture: { text: /普天下当向耶和华欢呼/ } },
    ...songs,
    { picture: { text: /^在光中行走\n吕底亚$/ } },
    { picture: { text: '一、欢喜事奉' } },
    { picture: { text: /^2你们当乐意事奉耶和华.*\n诗篇 100:2$/ } },
    { picture: { text: /^$/ } },
    { picture: { text: /^承认黑暗$/ } },
    { picture: { text: /^承认黑暗\n与光同行$/ } },
    { picture: { text: '本周公告\n周三晚上七点\n祷告会' } },
    { picture: { text: '', header: '圣餐礼文 1 / 2' } },
    { picture: { text: '', header: '圣餐礼文 2 / 2' } },
    { picture: { text: '', header: '周报 1 / 2' } },
    { picture: { text: '', header: '周报 2 / 2' } },
  ]
  const runs = async () => {
    for (const [index, { picture, ...page }] of service.entries()) {
      // The chosen item already shows the first page, so a press before it would skip that page.
      if (index > 0) await operator.press('ArrowDown')
      const expected = { ...picture, text: expect.stringMatching(picture.text) }
      await hall.shows(expected)
      await stage.shows({ ...expected, next: 'next' in page ? page.next : undefined })
      expect(await hall.hasBrokenPictures()).toBe(false)
    }
    // The countdown still stands at its full five minutes after the last page.
    expect(await hall.page.textContent('.widget-countdown-time')).toBe('05:00')
  }
  await runs()

  const outputs = await operator.opensOutputPanel()
  for (const output of ['主堂', '领唱返送'])
    await outputs.getByRole('button', { name: `${output}: 关闭` }).click()
  await until('the end of both windows', () => hall.page.isClosed() && stage.page.isClosed())
  await operator.closesOutputPanel()
  // Back to the first page, where the second run has to begin.
  await operator.press('Home')
  await operator.opensOutputPanel()
  await outputs.getByRole('button', { name: '打开所有投影' }).click()
  hall = await outputOfWidth(1920)
  stage = await outputOfWidth(1024)
  await operator.closesOutputPanel()
  await runs()
})

test('the next start knows the user, the file and where the service stopped', async () => {
  const prepared = await editor.titles()
  const stopping = await Operator.sitsDownAt(app)
  await stopping.choosesItem('山上的平安')
  // Jumps to the second section by its number. This is the place that the next start has to offer.
  await stopping.press('2', 'Enter')
  const file = join(folder, '主日.qz')
  // The answer has to be ready before saving opens the system's dialog.
  await app.answerDialogs({ filePath: file })
  await editor.saves()
  expect((await app.askedDialogs()).at(-1)?.defaultPath).toMatch(/\d{4}-\d\d-\d\d\.qz$/)
  expect(await editor.hasUnsavedChanges()).toBe(false)

  app = await app.restart()
  // The restart gives a new program with new windows, so the old editor page is of no use.
  editor = await EditorPage.of(app)
  await editor.choosesInFileMenu('最近打开的文件', '主日.qz')
  const question = editor.page.getByRole('dialog', { name: '检测到上次播放进度' })
  await question.getByText('上次进度：山上的平安（第 2 段）').waitFor()
  await question.getByRole('button', { name: '继续上次播放' }).click()
  await expect.poll(() => editor.titles()).toEqual(prepared)
  expect(await editor.hasUnsavedChanges()).toBe(false)

  const operator = await Operator.sitsDownAt(app)
  const outputs = await operator.opensOutputPanel()
  await outputs.getByRole('button', { name: '打开所有投影' }).click()
  const hall = await outputOfWidth(1920)
  const stage = await outputOfWidth(1024)
  // The middle one of three sections, so that a start from the beginning or the end of the song
  // would be noticed.
  const left = { text: '从今时直到永远', header: '山上的平安 2 / 3' }
  await hall.shows(left)
  await stage.shows(left)
  expect(await hall.page.textContent('.widget-countdown-time')).toBe('05:00')
  await operator.closesOutputPanel()
  await operator.press('ArrowUp')
  await stage.shows({ text: '群山围绕 你的百姓', next: '从今时直到永远' })
})

/** The programme's own outputs have ids that only the program knows; their displays tell them apart. */
async function outputOfWidth(width: number): Promise<OutputPage> {
  return until(`an output ${width} pixels wide`, async () => {
    // A window may not be there yet or not have its size, so the list is read anew in each round.
    // A round without a match gives nothing and leads to the next. The first match wins, so the
    // displays must differ in width.
    const outputs = app.pages.filter((page) => page.url().includes('/projector.html'))
    for (const output of outputs.map((page) => new OutputPage(page))) {
      if ((await output.size()).width === width) return output
    }
  })
}
