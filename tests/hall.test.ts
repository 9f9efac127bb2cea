/*
 * Plays a service on one signed-in app that has two output windows open, and checks what the
 * people in front of them get. Both output pages count the slides that church.onShowSlide hands
 * them. Many checks compare that count before and after an act that must not reach the wall,
 * others wait until a screen shows given words or a given header. App, program and wall are shared
 * and the tests lean on their order: the announcement corrected in the first one is read with its
 * new words in the second. A test that deletes or renames something therefore brings it back
 * before it ends.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Dice } from '../scripts/torture/dice'
import { EditorPage } from './support/editor-page'
import { chooseFromMenu } from './support/menu'
import { Operator } from './support/operator'
import type { OutputPage } from './support/output-page'
import { HALL, STAGE, writeSampleProgram } from './support/sample-program'
import { ScripturePicker } from './support/scripture-picker'
import { Selvane } from './support/selvane'
import { StylePanel } from './support/style-panel'

/** What operators do on a Sunday while people are looking at the wall. */

let folder: string
/**
 * Set once in beforeAll and used by all tests. Whatever a test leaves on the wall or selected in
 * the list is where the next one starts, which is why they begin by choosing an item or opening a
 * form.
 */
let app: Selvane
let editor: EditorPage
let operator: Operator
let hall: OutputPage
let stage: OutputPage

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-hall-'))
  const { file } = await writeSampleProgram(folder)
  app = await Selvane.startSignedIn({ args: [file] })
  editor = await EditorPage.of(app)
  operator = await Operator.sitsDownAt(app)
  await operator.opensOutput('主堂', 'Hall')
  await operator.opensOutput('领唱返送', 'Stage')
  hall = await operator.output(HALL)
  stage = await operator.output(STAGE)
  // The counters can be set up only now that both windows exist. A page that arrived before this
  // is not counted, which does no harm, because counts are compared with each other and not with a
  // fixed number.
  await Promise.all([hall, stage].map(({ page }) => page.evaluate(countPages)))
})
afterAll(async () => {
  // The app is missing here if starting it failed, and the folder must go even then. It is removed
  // after the app has ended, since the app has the program in it open.
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

/**
 * These names exist in the pages of the outputs, not in the process of the tests. The declaration
 * lets functions that are sent there by evaluate pass the type check, and var is what makes them
 * properties of globalThis.
 */
declare global {
  /** how many pages a screen was sent */
  var pagesShown: number
  /** and what stood on them */
  var wordsShown: string[]
}

/** Runs in the page of an output. */
function countPages(): void {
  // The function travels to the page as its source text, so it can use globals of that page but
  // nothing from the scope of this module.
  globalThis.pagesShown = 0
  church.onShowSlide(() => {
    pagesShown++
  })
}

/**
 * Gives the counts of hall and stage as one string such as "4,3", so that a single comparison
 * notices a page on either screen.
 */
const countShown = async () =>
  (await Promise.all([hall, stage].map(({ page }) => page.evaluate(() => pagesShown)))).join()

/** Long enough for a page that nobody meant to be seen. */
const GLANCE_MS = 80
const glance = () => new Promise((resolve) => setTimeout(resolve, GLANCE_MS))

/** One screen may still wait for the page that the other shows already. */
async function countAtRest(): Promise<string> {
  // Two readings that lie a glance apart must agree. If the first is "4,3" and the second "4,4",
  // the stage was still waiting, and the search for a quiet moment starts again. It has no limit
  // of its own; screens that never come to rest run into the time limit of the test.
  const count = await countShown()
  await glance()
  return count === (await countShown()) ? count : countAtRest()
}

/** Whatever the operator does there, no screen gets anything. */
async function nobodySees(what: string, act: () => Promise<unknown>): Promise<void> {
  // Taken at rest, because a page that is still on its way from an earlier step would otherwise be
  // blamed on this act.
  const before = await countAtRest()
  await act()
  // Pages reach the outputs some time after the act has returned. Without this pause the count
  // would be read before an unwanted page could raise it.
  await glance()
  expect(await countShown(), what).toBe(before)
}

/**
 * The titles of the items that the running order marks as being on the wall. It is a locator, so
 * it is looked up afresh at each use and can also match nothing.
 */
const onAir = () =>
  operator.runningOrder.getByRole('listitem').filter({ hasText: '投影中' }).locator('span[title]')

test('a corrected announcement leaves the service at its song, and the list tells where that is', async () => {
  await operator.choosesItem('脚前的灯')
  await operator.press('2', 'Enter')
  await hall.shows({ header: '脚前的灯 2 / 3' })
  // The song is on the wall while another item is edited. That the count stays the same is half of
  // the proof; the step from 2 / 3 to 3 / 3 below shows that the place in the song was kept too.
  await nobodySees('a corrected word', () => editor.fills('欢迎', { 公告内容: '崇拜十点半开始' }))
  expect(await onAir().allTextContents()).toEqual(['脚前的灯'])
  await operator.press('ArrowDown')
  await hall.shows({ header: '脚前的灯 3 / 3' })
})

test('a song that was looked up begins with its first verse, also when the one on the wall was left out', async () => {
  await operator.choosesItem('圣餐礼文')
  await hall.shows({ header: '圣餐礼文 1 / 2' })
  // The click selects the song in the list and leaves the wall with the item before it. The digit
  // and Enter that follow then count for the selected song.
  await nobodySees('a look at the next song', () => operator.item('脚前的灯').click())
  await operator.press('1', 'Enter')
  await hall.shows({ header: '脚前的灯 1 / 3' })

  await operator.choosesItem('欢迎')
  await hall.shows({ text: '欢迎\n崇拜十点半开始' })
  // The item on the wall is deleted, and its page stays there until the operator moves on. The
  // next ArrowDown must land on page 1 of the song that follows, not on page 2 as if the song had
  // been on the wall already.
  await nobodySees('the item that is left out', () => editor.deletes('欢迎'))
  await operator.press('ArrowDown')
  await hall.shows({ header: '脚前的灯 1 / 3' })
  await operator.press('ArrowDown')
  await hall.shows({ header: '脚前的灯 2 / 3' })
  // Later tests choose this announcement again, so the deletion is undone and the list is watched
  // until the title is back.
  await editor.press('ControlOrMeta+z')
  await expect.poll(() => editor.titles()).toContain('欢迎')
})

test('a remote control turns the page on the wall, whatever the operator looks at', async () => {
  await operator.choosesItem('脚前的灯')
  await operator.press('1', 'Enter')
  // Now the wall and the selection differ. PageDown and PageUp have to go by the wall, so the song
  // moves from 1 to 2 and back, though another item is selected.
  await nobodySees('a look at the next item', () => operator.item('圣餐礼文').click())
  await operator.press('PageDown')
  await hall.shows({ header: '脚前的灯 2 / 3' })
  await operator.press('PageUp')
  await hall.shows({ header: '脚前的灯 1 / 3' })
})

test('half a line that is saved stays with the operator until the edit is finished', async () => {
  await operator.startsEditing('脚前的灯')
  const lyrics = editor.page.getByLabel('歌词内容')
  const before = await lyrics.inputValue()
  await nobodySees('a save in the middle of a word', async () => {
    // One character is taken out of the lyrics, which needs the sample song to contain this
    // phrase. The save is reported as done, and still neither screen may get a page while the form
    // is open.
    await lyrics.fill(before.replace('使我看见', '使我看'))
    await editor.press('ControlOrMeta+s')
    await editor.hears('保存成功')
  })
  // The name of the button may have a space between its two characters, hence the optional one in
  // the pattern.
  await nobodySees('an edit that is given up', () =>
    editor.page
      .getByRole('button', { name: /取\s?消/ })
      .first()
      .click(),
  )
  // Opened once more to see that the half line is gone from the form as well, not merely from the
  // wall.
  await operator.startsEditing('脚前的灯')
  expect(await lyrics.inputValue()).toBe(before)
  await operator.press('Escape')
})

test('looks that are chosen beside a form are for its item, and a click in its strip leaves the wall alone', async () => {
  const panel = new StylePanel(editor.page)
  const screens = editor.page.getByRole('article', { name: '预览' }).getByTitle('诗 23:')
  // Opens the reading from its menu and waits until the style panel names it. Before that the
  // strip may still belong to another item, and the click on the last screen would miss the
  // reading.
  const looksAtLastScreen = async () => {
    await operator.item('诗篇 23:1-6').getByRole('button', { name: '操作' }).click()
    await chooseFromMenu(editor.page, /^编辑/)
    await expect.poll(() => panel.subject.textContent()).toContain('诗篇 23:1-6')
    await screens.last().click()
  }
  await operator.choosesItem('脚前的灯')
  await operator.press('1', 'Enter')
  await hall.shows({ header: '脚前的灯 1 / 3' })
  await operator.item('欢迎').click()
  await editor.looksAt('主堂')
  await nobodySees('the second screen of a reading', async () => {
    await looksAtLastScreen()
  })
  // The reading is the current item of the list while the song is still on the wall. ArrowDown
  // turns the song to 2 / 3 and must not move the list away from the reading.
  expect(await operator.currentItem.textContent()).toContain('诗篇 23:1-6')
  await operator.press('ArrowDown')
  await hall.shows({ header: '脚前的灯 2 / 3' })
  expect(await operator.currentItem.textContent()).toContain('诗篇 23:1-6')
  // F6 brings the screen that was looked at to the wall, here the last one. From then on the
  // reading is on the wall, and a click in the same strip, which changed nothing before, turns the
  // page there.
  await operator.press('F6')
  await hall.shows({ text: expect.stringContaining('直到永远') })
  await screens.first().click()
  const first = { text: expect.stringContaining('我必不至缺乏') }
  await hall.shows(first)
  await operator.press('Escape')
  // What was looked at in the form isn't where the reading begins.
  await operator.choosesItem('欢迎')
  await looksAtLastScreen()
  await operator.press('Escape')
  await operator.choosesItem('诗篇 23:1-6')
  await hall.shows(first)
  // Sets the preview back from the hall to the default look, because the editor is shared with the
  // tests below.
  await editor.looksAt('默认')
})

test('a countdown that is deleted leaves every wall at once', async () => {
  await operator.startsCountdown()
  const clock = hall.page.locator('.widget-countdown-time')
  // Waiting for the clock to appear comes first, since one that was never there would pass as
  // detached too.
  await clock.waitFor()
  const widgets = editor.page.getByRole('region', { name: '全局小组件' })
  await widgets.getByRole('button', { name: '删除' }).first().click()
  await editor.page
    .getByRole('tooltip')
    .getByRole('button', { name: /^删\s?除$/ })
    .click()
  await clock.waitFor({ state: 'detached' })
  await stage.page.locator('.widget-countdown-time').waitFor({ state: 'detached' })
})

test('looks, edits, tabs and styles at random never change the wall; only keys and buttons that are meant to do', async () => {
  // The seed can be given in SELVANE_SEED, so that a run can be asked for again by its number;
  // without it the seed is 7.
  const dice = new Dice(Number(process.env.SELVANE_SEED ?? 7))
  const titles = ['欢迎', '脚前的灯', '诗篇 23:1-6', '在光中行走', '圣餐礼文', '周报', '短宣照片']
  const isShown = async (title: string) => (await onAir().allTextContents()).includes(title)
  // Picks an item that is not on the wall at this moment. The title stands in the header of a song
  // that is shown, so renaming that one would rightly change the screens.
  const someOther = async () => {
    const others = []
    for (const title of titles) if (!(await isShown(title))) others.push(title)
    return dice.pick(others)
  }
  const { page } = editor
  const panel = new StylePanel(page)
  // Acts that must not send a page to any screen. The keys of this record are put together to the
  // message of a failed check. Acts that change a title or open a form also undo that, so that the
  // list of titles above holds for the next step.
  const looks: Record<string, () => Promise<unknown>> = {
    'a click on an item': async () => operator.item(dice.pick(titles)).click(),
    'a look at an output': () => editor.looksAt(dice.pick(['默认', '主堂', '领唱返送'])),
    'an edit that is left': async () => {
      const title = dice.pick(titles.slice(0, 2))
      await operator.startsEditing(title)
      await operator.press('Escape')
      await expect.poll(() => operator.isEditing()).toBe(false)
    },
    'another name for another item': async () => {
      const title = await someOther()
      await operator.renames(title, `${title}。`)
      await operator.renames(`${title}。`, title)
    },
    'the overview': async () => {
      await page.getByRole('button', { name: '全览流程单' }).click()
      await operator.press('Escape')
    },
    'an undone edit': async () => {
      await operator.renames(await someOther(), '改')
      await operator.press('ControlOrMeta+z')
    },
    'the look of an item': async () => {
      // This song may be on the wall at the time. Even then a new letter spacing must not arrive
      // there as another page.
      await operator.item('脚前的灯').click()
      await panel.opens('文字')
      await panel.drags('字间距', dice.pick([-20, 20]))
    },
    'the look of a section': async () => {
      await operator.item('脚前的灯').click()
      await panel.designsSection('你是灯')
      await panel.opens('文字')
      await panel.types('字间距', String(dice.below(20)))
      await panel.finishesSection()
    },
    'a form for something new': () =>
      page.getByRole('tab', { name: dice.pick(['诗歌', '圣经', 'PDF']) }).click(),
  }
  // Acts that may change the wall. ArrowDown stands twice in its list, so it has two chances in
  // four and the run tends to move forward.
  const turns: Record<string, () => Promise<unknown>> = {
    'a key': () => operator.press(dice.pick(['ArrowDown', 'ArrowDown', 'ArrowUp', 'ArrowRight'])),
    'the button of an item': () => operator.choosesItem(dice.pick(titles)),
  }
  const played: string[] = []
  for (let step = 0; step < 40; step++) {
    const isLook = dice.below(4) > 0
    const [what, act] = dice.pick(Object.entries(isLook ? looks : turns))
    played.push(what)
    if (isLook) {
      // A failure names up to six steps with the guilty one last, because the step is noted before
      // it is played.
      await nobodySees(played.slice(-6).join(', then '), act)
    } else {
      await act()
      // A passage has to be measured before it can be seen.
      await operator.currentItem.filter({ hasText: '投影中' }).waitFor()
      // Both outputs have to finish this turn before the next step. A page that came late would be
      // counted against a look that had nothing to do with it.
      await hall.settled()
      await stage.settled()
    }
  }
})

/** Runs in the page of an output. */
function noteWords(): void {
  // Keeps the words of the pages in the order of their arrival, without tags, so that "<p>光</p>"
  // is noted as "光" and can be searched for plain text.
  globalThis.wordsShown = []
  church.onShowSlide((page) => wordsShown.push(page.content.replace(/<[^>]*>/g, '')))
}

test('what takes the place of last week’s items is seen from its beginning on every screen, and gives way to them again', async () => {
  await Promise.all([hall, stage].map(({ page }) => page.evaluate(noteWords)))
  /** What the screens get until they have come to rest at these words. */
  const seesFirst = async (words: string, replace: () => Promise<unknown>) => {
    // Empties the lists before the act, so that they hold nothing but what came because of it.
    // Waiting for the final words alone would miss a wrong page that was seen for a moment before
    // them; the filter below finds it and shows its text.
    for (const output of [hall, stage]) await output.page.evaluate(() => wordsShown.splice(0))
    await replace()
    for (const output of [hall, stage]) {
      await output.shows({ text: expect.stringContaining(words) })
      const shown = await output.page.evaluate(() => wordsShown)
      expect(shown.filter((page) => !page.includes(words))).toEqual([])
    }
  }
  await operator.choosesItem('脚前的灯')
  await operator.press('3', 'Enter')
  await stage.shows({ header: '脚前的灯 3 / 3' })
  // Joined with blank lines this gives a song of three parts, as long as the old one. The wall
  // stands at part 3 of the old song, and that place must not carry over: the new song starts at
  // part 1, so ArrowDown leads to 2 / 3.
  const newSong = ['耶稣爱我我知道\n因有圣书告诉我', '凡小孩子主牧养\n我虽软弱主强壮', '主耶稣爱我']
  await seesFirst('耶稣爱我我知道', () =>
    editor.fills('脚前的灯', { 歌曲名称: '耶稣爱我', 歌词内容: newSong.join('\n\n') }),
  )
  await operator.press('ArrowDown')
  await hall.shows({ header: '耶稣爱我 2 / 3' })
  await seesFirst('你是灯 你是光', () => operator.press('ControlOrMeta+z'))

  await operator.choosesItem('诗篇 23:1-6')
  await hall.shows({ text: expect.stringContaining('我必不至缺乏') })
  await operator.press('ArrowRight', 'ArrowRight')
  // Both screens must have left the first verses before the passage is replaced. Otherwise a new
  // reading that starts at its beginning would prove nothing about the old place being dropped.
  for (const output of [hall, stage]) {
    await output.shows({ text: expect.stringContaining('直到永远') })
    await output.shows({ text: expect.not.stringContaining('我必不至缺乏') })
  }
  const picker = new ScripturePicker(editor.page)
  await seesFirst('那些在基督耶稣里的就不定罪了', async () => {
    await operator.startsEditing('诗篇 23:1-6')
    await picker.removes('诗篇 23:1-6')
    await picker.choosesVersion('和合本（简体）')
    await picker.typesReferences('罗马书 8:1-17')
    await picker.saves()
  })
})
