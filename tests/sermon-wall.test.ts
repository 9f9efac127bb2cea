/*
 * Types in the sermon window and reads the result on the hall's output, with the operator turning
 * the pages in between. The setup puts one titled sermon on one output and keeps the editor,
 * operator, writer and hall for the tests. A test usually types, waits until the sermon is saved
 * and then steps through the pages with the arrow keys. The tests share the app and run in order;
 * the last one even needs the picture that the one before it leaves on the wall.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { lookAt } from '../main/programs/import/documents.fixture'
import { EditorPage } from './support/editor-page'
import { hearNotice } from './support/notices'
import { Operator } from './support/operator'
import { OutputPage } from './support/output-page'
import { Selvane, until } from './support/selvane'
import { SermonPage } from './support/sermon-page'

/** What is typed in the preacher's window, as the people in the hall read it. */
let app: Selvane
let editor: EditorPage
let operator: Operator
let writer: SermonPage
let hall: OutputPage

beforeAll(async () => {
  app = await Selvane.startSignedIn()
  editor = await EditorPage.of(app)
  await editor.page.getByRole('tab', { name: '讲章', exact: true }).click()
  await editor.page.getByRole('button', { name: '写讲章' }).click()
  writer = await SermonPage.of(app)
  await writer.beginsWith('释经讲道')
  await writer.page.getByLabel('讲章标题').fill('在光中行走')
  // The operator picks the item by this title further down, so it has to be in the running order
  // by then.
  await writer.isSaved()
  operator = await Operator.sitsDownAt(app)
  await editor.addsOutput('主堂')
  await operator.opensOutput('主堂', 'Hall')
  await operator.choosesItem('在光中行走')
  hall = new OutputPage(
    await until('the hall’s screen', () => app.pages.find((page) => page.url().includes('profileId='))),
  )
})
afterAll(() => app?.dispose())

/** Leaves the title alone, where the hall then stands. */
async function beginsAnew(): Promise<void> {
  // A plain paragraph makes no page, so the title page is the only one left and the hall falls
  // back to it from wherever it stood.
  await writer.writes('安静')
  await writer.isSaved()
  await hall.shows({ text: expect.stringMatching(/^在光中行走/) })
  // The selection is left standing, so that the next thing typed replaces “安静”.
  await writer.text.press('ControlOrMeta+a')
}

/** Turns the pages as on Sunday. */
async function reads(...pages: (string | RegExp)[]): Promise<void> {
  // The key comes before the look, so the list begins with the page after the current one. A
  // string must match the whole page, a pattern only part of it, and an empty string stands for a
  // page without words.
  for (const page of pages) {
    await operator.press('ArrowRight')
    await hall.shows({ text: typeof page === 'string' ? page : expect.stringMatching(page) })
  }
}

test('the books of an English Bible have room for their names', async () => {
  const { page } = writer
  const chooses = async (version: string) => {
    await page.getByRole('combobox', { name: '圣经版本' }).click()
    await page.locator('.ant-select-dropdown:visible').getByTitle(version).click()
  }
  await page.getByRole('tab', { name: '圣经' }).click()
  await chooses('King James Version')
  // The books are measured only once the English names are there; otherwise the short Chinese ones
  // would be counted.
  await page.getByRole('button', { name: '1 Thess' }).waitFor()
  const books = page.getByRole('region', { name: '新约' }).getByRole('button')
  // A button whose content is wider than its visible width has its name cut off.
  const cut = await books.evaluateAll(
    (all) => all.filter((book) => book.scrollWidth > book.clientWidth).length,
  )
  expect(cut).toBe(0)
  // Back to the Chinese version, which the verses put in by later tests are expected in.
  await chooses('和合本（简体）')
  await page.getByRole('button', { name: '帖前' }).waitFor()
})

test('the hall sees nothing of the preparation until somebody shows it', async () => {
  await hall.shows({ text: expect.stringMatching(/^在光中行走/) })
  await reads('引言')
  await writer.page.getByRole('tab', { name: '投影' }).click()
  const note = writer.pages.filter({ hasText: '讲章预备' })
  await note.hover()
  await note.getByRole('button', { name: '显示此投影页' }).click()
  await writer.isSaved()
  // The step from the title to “引言” passed over the hidden page between them. Once shown, that
  // page is what one step back from “引言” reaches.
  await operator.press('ArrowLeft')
  await hall.shows({ text: '讲章预备' })
})

test('the wall has the words that were typed, and the Bible’s only for a reference alone', async () => {
  // The first line of each entry is the quote's opening line. A reference alone there moves below
  // the words that follow it, or fetches the Bible's text if none follow, in the script it was
  // typed in. With “上” behind it, words after it, a second reference or a dash before it, the
  // quote stays as typed.
  const written = [
    ['John 3:16', 'For God so loved you'],
    ['John 3:16'],
    ['約翰福音 3:16'],
    ['约翰福音 3:16', '神爱世人，甚至赐下他的独生子'],
    ['约翰福音 3:16上'],
    ['罗马书 8:28 告诉我们：万事', '都互相效力'],
    ['约 3:16；罗 8:28'],
    ['神爱世人', '——约 3:16'],
  ]
  // Each entry becomes a quote and two empty lines that end it: the first gives “> John 3:16”,
  // “For God so loved you”, “”, “”. Without the empty lines the next entry would run on in the
  // same quote.
  await writer.writes(...written.flatMap(([first, ...rest]) => [`> ${first}`, ...rest, '', '']))
  await writer.isSaved()
  await reads(
    'For God so loved you\nJohn 3:16',
    /^16For God so loved the world.*\nJohn 3:16$/,
    /^16神愛世人.*\n約翰福音 3:16$/,
    '神爱世人，甚至赐下他的独生子\n约翰福音 3:16',
    '约翰福音 3:16上',
    '罗马书 8:28 告诉我们：万事\n都互相效力',
    '约 3:16；罗 8:28',
    '神爱世人\n——约 3:16',
  )
})

test('Scripture has its page wherever the cursor stood when it was put in', async () => {
  await beginsAnew()
  await writer.continues('- 光是好的')
  await writer.insertsVerse('要有光')
  await writer.continues('> 神是灵')
  await writer.insertsVerse('神爱世人')
  await writer.continues('/表格')
  await writer.page.keyboard.press('Enter')
  await writer.page.getByRole('button', { name: '2 × 2' }).click()
  await writer.continues('光')
  await writer.insertsVerse('耶和华是我的牧者')
  await writer.continues('阿们')
  await writer.isSaved()
  // The empty page is the list before its first point appears. Each verse has a page of its own
  // behind the list, quote or table cell in which the cursor stood, while the plain “阿们” has none.
  await reads('', '光是好的', /要有光[\s\S]*创世记 1:3$/, '神是灵', /神爱世人/, /光/, /我的牧者/)
})

test('what a Chinese keyboard types makes the same pages', async () => {
  await beginsAnew()
  // The full-width marks work like their Latin counterparts: “》” or “＞” with a space opens a quote
  // as “>” does, and “、” opens the commands as “/” does.
  await writer.composes('》', '》')
  await writer.continues(' ')
  await writer.composes("yue'han", '约翰福音')
  await writer.continues(' 3:16', '', '＞ 罗马书 8:28', '', '')
  await writer.composes('、', '、')
  await writer.composes('yaodian', '要点')
  await writer.page.keyboard.press('Enter')
  await writer.composes('shen', '神')
  await writer.continues('**')
  await writer.composes('ai', '爱')
  await writer.continues('**')
  await writer.composes("shi'ren", '世人')
  await writer.isSaved()
  await reads(/^16.*\n约翰福音 3:16$/, /^28.*\n罗马书 8:28$/, '', '神爱世人')
  // The asterisks are gone from the text and have made only the word between them bold, although
  // that word came from a composition.
  expect(await writer.text.locator('strong').allTextContents()).toEqual(['爱'])
})

test('letters that are no word yet stay off the wall, also when the operator saves', async () => {
  await beginsAnew()
  await writer.continues('# 直到永')
  await writer.isSaved()
  await reads('直到永')
  // The answer has to be ready before the save, which asks where the new file should go.
  await app.answerDialogs({ filePath: join(app.userData, '主日.qz') })
  // The callback runs while “yuan” is still being composed. The save goes through, yet the hall
  // keeps “直到永” until the composition ends in “远”.
  await writer.composes('yuan', '远', async () => {
    await operator.press('Control+s')
    await hearNotice(operator.editor, /已保存|保存成功/)
    await hall.shows({ text: '直到永' })
  })
  await hall.shows({ text: '直到永远' })
})

test('a pinned paragraph stays on the wall while it is corrected', async () => {
  await beginsAnew()
  await writer.writes('神爱示人', '阿们')
  await writer.text.getByText('神爱示人').hover()
  await writer.page.getByRole('button', { name: '生成投影页' }).click()
  await writer.isSaved()
  await reads('在光中行走\n神爱示人')
  // The keys put the cursor between 示 and 人. Backspace leaves 神爱人 and the new letter makes 神爱世人,
  // so the page has to survive two changes of its words.
  await writer.text.press('ControlOrMeta+Home')
  await writer.text.press('End')
  await writer.text.press('ArrowLeft')
  await writer.text.press('Backspace')
  await writer.continues('世')
  await hall.shows({ text: '在光中行走\n神爱世人' })
})

test('next week’s sermon is seen from its first page, and after an undo the last one where it was', async () => {
  // Both sermons have the same build, and both end with a heading “结论”. The hall stands on that
  // page when the text is exchanged, so a page found again by its words alone would show the end
  // of the new sermon.
  const [light, hope] = [
    ['神就是光', '上个月停电，整栋楼的人都走到走廊里来。', '光显出真相', '愿光照着你们回家的路。'],
    [
      '盼望不至于羞耻',
      '医院的候诊室里，每个人都在等一个名字。',
      '患难生忍耐',
      '愿赐盼望的神使你们大有盼望。',
    ],
  ].map(([heading, story, point, end]) => `# ${heading}\n\n${story}\n\n- ${point}\n\n# 结论\n\n${end}`)
  const puts = async (text: string) => {
    await writer.text.press('ControlOrMeta+a')
    // A paste event made in the page brings the whole text in as one step, so that a single undo
    // takes it back, and leaves the system's clipboard alone.
    await writer.text.evaluate((element, text) => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/plain', text)
      element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    }, text)
    await writer.isSaved()
  }
  await puts(light)
  await reads('神就是光', '', '光显出真相', '结论')
  await puts(hope)
  await hall.shows({ text: expect.stringMatching(/^在光中行走/) })
  // Undo brings back the old sermon with the hall on its last page; redo brings the new one with
  // the hall at the title.
  await writer.text.press('ControlOrMeta+z')
  await writer.isSaved()
  await hall.shows({ text: '结论' })
  await writer.text.press('ControlOrMeta+Shift+z')
  await writer.isSaved()
  await hall.shows({ text: expect.stringMatching(/^在光中行走/) })
  await reads('盼望不至于羞耻', '', '患难生忍耐', '结论')
})

test('a manuscript that goes to another folder leaves its pictures on the wall', async () => {
  const [home, stick] = ['讲章', 'U盘'].map((name) => join(app.userData, name))
  await Promise.all([home, stick].map((folder) => mkdir(folder)))
  await writeFile(join(home, '灯 1.svg'), '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')
  // As Windows saves "Unicode".
  await writeFile(join(home, '光.md'), '\uFEFF![](灯%201.svg)\n', 'utf16le')
  // The answers are used in this order: the first for opening the file, the second for the export.
  await app.answerDialogs({ filePaths: [join(home, '光.md')] }, { filePath: join(stick, '光.md') })
  await writer.opensFile()
  await writer.isSaved()
  // The file has no title, so the picture is the first page and shows without a key.
  await hall.shows({ page: '灯 1.svg' })
  await writer.page.getByRole('button', { name: '导出' }).click()
  await hearNotice(writer.page, '讲章已导出')
  await writer.text.press('ControlOrMeta+End')
  await writer.continues('', '阿们')
  await writer.isSaved()
  await hall.shows({ page: '灯 1.svg' })

  // The file on the stick finds them, too.
  await writer.writes('安静')
  await writer.isSaved()
  await hall.shows({ page: undefined })
  await app.answerDialogs({ filePaths: [join(stick, '光.md')] })
  await writer.opensFile()
  await writer.isSaved()
  await hall.shows({ page: '灯 1.svg' })
  expect(await hall.page.evaluate(showsPicture)).toBe(true)
})

test('a picture that was corrected after the rehearsal is the one that the service sees', async () => {
  // Writes over the same path each time, so the sermon's link to the picture stays the same and
  // only the content changes. The sermon opened from “U盘” still uses the picture in “讲章”.
  const paint = (colour: string) =>
    writeFile(
      join(app.userData, '讲章', '灯 1.svg'),
      `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><path fill="${colour}" d="M0 0h9v9H0z"/></svg>`,
    )
  // The order is hall, then preview, and the colour pairs below follow it.
  const pictures = [hall.page.locator('.current'), editor.page.getByRole('article', { name: '预览' })].map(
    (place) => place.locator('.sermon-image-bg').first(),
  )
  const look = () =>
    Promise.all(
      pictures.map(async (picture) => (await lookAt(await picture.screenshot(), [0.5, 0.5])).colours[0]),
    )
  const [red, blue] = ['255,0,0/255', '0,0,255/255']
  await paint('red')
  await operator.press('F6')
  await expect.poll(look).toEqual([red, red])
  await paint('blue')
  // Coming back to the editor renews only its preview, giving red and blue. The hall keeps the
  // rehearsed picture until F6 is pressed, so nothing changes on the wall unasked.
  await operator.comesBack()
  await expect.poll(look).toEqual([red, blue])
  await operator.press('F6')
  await expect.poll(look).toEqual([blue, blue])
})

/** Runs in the page: whether the picture behind the page is there. */
async function showsPicture(): Promise<boolean> {
  // The function is sent to the page as source, so it can use only what the page itself has and
  // nothing from this module.
  const { backgroundImage } = document.querySelector<HTMLElement>('.sermon-image-bg')!.style
  const picture = new Image()
  picture.src = /url\("(.*)"\)/.exec(backgroundImage)![1]
  // Decoding fails for a picture that can not be loaded, so a link that is merely present does not
  // count.
  return picture.decode().then(
    () => true,
    () => false,
  )
}
