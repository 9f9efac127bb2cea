/*
 * Opens damaged, oversized and deceitful files in one signed-in app and checks that the operator
 * is told the reason, that the open program survives and that the wall keeps going. Most tests
 * build a manifest, pack it into the shared folder with writePackage and open it by its path, then
 * wait for the editor to report the new file or a message. A mark on the editor page, set once at
 * the start, tells whether that page has lived through it all. Tests that open the projector with
 * F5 press F5 again at their end, because the next test uses the same app.
 */
import { once } from 'node:events'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { makeEndlessPdf } from '../main/programs/import/documents.fixture'
import { EditorPage } from './support/editor-page'
import { Selvane } from './support/selvane'
import { SermonPage } from './support/sermon-page'
import { writePackage } from './support/write-package'

let folder: string
let app: Selvane
let editor: EditorPage
const at = (name: string) => join(folder, name)

/**
 * The sound item that the tests vary by spreading it. Its two one-letter sections also serve as
 * the pages that are turned while a document is being imported.
 */
const song = { type: 'lyrics', id: 'song', title: '奇异恩典', sections: ['一', '二'], currentSection: 0 }
/**
 * One verse that has a number but no words, one empty record and one null.
 */
const passage = { reference: '诗篇 23', verses: [{ Verse: 1 }, {}, null] }
const reading = { type: 'bible', id: 'psalm', title: '诗篇', passages: [passage] }
/**
 * Makes the entries of a package with a single manifest. The good song is the program unless the
 * fields bring their own, because they are spread last.
 */
const manifest = (fields: object) => ({ 'manifest.json': JSON.stringify({ program: [song], ...fields }) })

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-hostile-'))
  await writePackage(at('good.qz'), manifest({}))
  app = await Selvane.startSignedIn({ args: [at('good.qz')] })
  editor = await EditorPage.of(app)
  await editor.rows.first().waitFor()
  // A page that is loaded again starts with a new globalThis and loses this mark. That is how
  // isTheSamePage tells an editor that survived from one that was restarted.
  await editor.page.evaluate(() => Object.assign(globalThis, { isTheSamePage: true }))
})
afterAll(async () => {
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

const isTheSamePage = () => editor.page.evaluate(() => 'isTheSamePage' in globalThis)

// The columns are the name, the fields of the manifest, the titles expected in the list and, where
// something is dropped, how the message names it. A title that is a record becomes an empty one
// and its item stays, while an item of unknown type keeps its place and its title.
test.each<[string, object, string[], string?]>([
  ['a default style with gaps', { defaultStyle: { text: { fontSize: 60 } } }, ['奇异恩典']],
  ['verses with gaps', { program: [reading] }, ['诗篇']],
  [
    'a font that is a list',
    { defaultStyle: { text: { fontFamily: 'Li, 2nd "Xu"' } }, program: [reading] },
    ['诗篇'],
  ],
  ['a title that is a record', { program: [{ ...song, title: {} }, song] }, ['', '奇异恩典'], '第 1 项'],
  ['widgets that are none', { globalWidgets: [null, 7, { type: 'clock' }] }, ['奇异恩典'], '样式与投影设置'],
  ['text without a bottom', { program: [{ ...song, sections: ['<b>'.repeat(9000)] }] }, ['奇异恩典']],
  ['an item of tomorrow', { program: [{ type: 'hologram', id: 'h', title: '全息' }] }, ['全息']],
])('%s is mended, and the operator hears what was lost', async (name, fields, titles, loss) => {
  // The name of the case becomes the name of the file, so the state that is polled below can't
  // come from an earlier case.
  await writePackage(at(`${name}.qz`), manifest(fields))
  await editor.opens(at(`${name}.qz`))
  if (loss) await editor.hears(new RegExp(`内容无法识别，已略过：${loss}`))
  // Mending must not count as a change by the operator, so nothing is reported as unsaved.
  await expect.poll(() => editor.state()).toEqual({ titles, file: `${name}.qz`, hasUnsavedChanges: false })
  // Being listed is not enough. The keys walk over the mended items so that they are drawn as
  // well, which is where gaps in the data would hurt the page.
  for (const key of ['ArrowDown', 'ArrowDown', 'Home']) await editor.page.keyboard.press(key)
  expect(await isTheSamePage()).toBe(true)
})

// These files can't be mended. The case with brackets nests five million lists in one another, and
// the last one carries an entry whose path climbs two folders up.
test.each<[string, Record<string, string>, string]>([
  [
    'a song without its lines',
    manifest({ program: [{ ...song, sections: 3 }] }),
    '第 1 项“奇异恩典”的歌词不完整',
  ],
  ['brackets without end', { 'manifest.json': '['.repeat(5e6) + ']'.repeat(5e6) }, '流程单内容嵌套过深'],
  ['no programme', { 'manifest.json': '7' }, '文件中没有流程单'],
  ['a way out of its folder', { ...manifest({}), '../../x': 'x' }, '无法读取ZIP条目'],
])('%s is refused with its reason, and what was open stays', async (name, entries, reason) => {
  // The good file is opened first and waited for, so that its name after the refusal shows that
  // the bad file did not take its place.
  await editor.opens(at('good.qz'))
  await expect.poll(async () => (await editor.state()).file).toBe('good.qz')
  await writePackage(at(`${name}.qz`), entries)
  await editor.opens(at(`${name}.qz`))
  await editor.hears(`加载失败: ${reason}`)
  expect((await editor.state()).file).toBe('good.qz')
  expect(await isTheSamePage()).toBe(true)
})

test('nobody elsewhere hears that his programme is shown', async () => {
  const calls: string[] = []
  const stranger = createServer((request, response) => {
    // Whatever is requested from this little server is noted. The test passes only if the list is
    // still empty at the end.
    calls.push(request.url ?? '')
    response.end()
  }).listen(0, '127.0.0.1')
  // Port 0 lets the system choose a free port, and the number is known only once the server
  // listens.
  await once(stranger, 'listening')
  const address = `http://127.0.0.1:${(stranger.address() as AddressInfo).port}/x.png`
  const shown = `<img src="${address}"><p style="background: url(${address})">光</p>`
  const background = (path: string) => ({ style: { background: { type: 'image', path } } })
  // "http" becomes "ht", a tab and "tp", and the other address starts with a control character.
  // Browsers drop both when they read an address, so these still lead to the server, although a
  // plain comparison with "http:" would not recognise them. The line break and the leading space
  // below work the same way.
  const page = { imageUrl: address.replace('tt', 't\tt'), thumbnailUrl: `\u0001${address}` }
  const pages = [
    { id: 'p', projectionType: 'image', imagePath: ` ${address.replace(':', '\n:')}`, content: shown },
  ]
  const program = [
    { ...song, sections: [shown], ...background(`\u0000${address}`) },
    { type: 'image', id: 'i', title: '图', pages: [page] },
    { type: 'sermon', id: 's', title: '讲章', manuscript: '光', projectionSlides: pages },
    { ...song, id: 'last', title: '终', style: { background: { type: 'color', color: `url(${address})` } } },
  ]
  await writePackage(at('spy.qz'), manifest({ program }))
  await editor.opens(at('spy.qz'))
  await editor.hears(/^有 \d 个图片或视频不在流程单文件里，为安全起见没有载入/)
  await editor.isDoneWithFile()
  // F6 starts at the first item, and three steps lead across the picture and the sermon to the
  // last song. All the places where an address was hidden have then been drawn, not just loaded.
  for (const key of ['F6', 'ArrowDown', 'ArrowDown', 'ArrowDown']) await editor.page.keyboard.press(key)
  await editor.page.locator('li[aria-current]').getByText('终').waitFor()
  // Whatever the page itself may show, it shows none of the web.
  const isRefused = editor.page.evaluate(async (src) => {
    const picture = Object.assign(new Image(), { src })
    // The promise of decode is turned round: a picture that loads gives false, one that is refused
    // gives true.
    return picture.decode().then(
      () => false,
      () => true,
    )
  }, address)
  expect(await isRefused).toBe(true)
  // Read last, after the editor has shown the items and after the page itself has tried to load
  // the picture.
  expect(calls).toEqual([])
  stranger.close()
})

test('what looks like markup is read, saved and opened again letter by letter', async () => {
  const notice = (title: string, content: string) => ({ type: 'announcement', id: title, title, content })
  const program = [
    notice('通讯录', '<ann@example.org>\n'.repeat(400)),
    notice('粗体', `${'<b>'.repeat(4000)}光`),
  ]
  await writePackage(at('letters.qz'), manifest({ program }))
  // The first round reads the file as the test wrote it, the second as the app saved it. Text that
  // was escaped twice or stripped of its brackets on the way would differ in the second.
  for (const _ of ['as it came', 'as it was saved']) {
    await editor.opens(at('letters.qz'))
    await expect.poll(async () => (await editor.state()).file).toBe('letters.qz')
    const page = editor.page.locator('.slide-text').first()
    await expect.poll(() => page.textContent()).toMatch(/^(<ann@example.org>){30}/)
    await editor.press('ArrowDown')
    // Anchored at both ends: all 4000 tags and the one character after them must be there as text,
    // with nothing added or lost.
    await expect.poll(() => page.textContent()).toMatch(/^(<b>){4000}光$/)
    await editor.pressForFile('ControlOrMeta+s')
    await editor.hears('保存成功')
  }
})

test('a file that was opened without a part of it outlives the preacher’s first save', async () => {
  const sermon = { type: 'sermon', id: 's', title: '讲章', manuscript: '光', projectionSlides: [] }
  // The content is a record where text is expected, so this item is left out on opening. A save
  // would then write a program without it, which is why the untouched original has to stay beside
  // the new file.
  const notice = { type: 'announcement', id: 'a', title: '报告', content: { zh: '周三祷告会' } }
  await writePackage(at('part.qz'), manifest({ program: [notice, sermon] }))
  // Read before the app opens the file, so that the copy kept beside it can be compared byte for
  // byte.
  const old = await readFile(at('part.qz'))
  await editor.opens(at('part.qz'))
  await editor.hears(/已略过：第 1 项“报告”/)
  await editor.rows.filter({ hasText: '讲章' }).dblclick()
  const writer = await SermonPage.of(app)
  await writer.writes('世上的盐')
  await writer.page.keyboard.press('ControlOrMeta+s')
  await writer.answersWhere('全部写入')
  await editor.hears('原来的文件保留在旁边：part (原文件).qz')
  expect(await readFile(at('part (原文件).qz'))).toEqual(old)
  await writer.closes()
})

test('a book on one page is drawn as far as a screen can hold it', async () => {
  // Seven characters repeated 50,000 times make 350,000 on a single page. The limit checked below
  // is 50,000, so less than a seventh of the book may be put into the page.
  const book = { type: 'announcement', id: 'book', title: '全书', content: '起初神创造天地'.repeat(50_000) }
  await writePackage(at('book.qz'), manifest({ program: [book] }))
  await editor.opens(at('book.qz'))
  await expect.poll(async () => (await editor.state()).titles).toEqual(['全书'])
  const page = editor.page.locator('.slide-text').first()
  await expect.poll(() => page.textContent()).toMatch(/^起初神创造天地/)
  expect((await page.textContent())?.length).toBeLessThan(50_000)
})

test('a drawing that nobody can wait for holds up neither the editor nor the wall', async () => {
  // Each step takes the one before it twice.
  const steps = Array.from({ length: 40 }, (_, step) => {
    // Step 0 is falsy and takes the source graphic; step 1 takes the result named "1", and so on.
    const before = `in="${step || 'SourceGraphic'}"`
    // Only the first "in" is replaced, which is the name of the attribute, so both inputs are the
    // same earlier result. Drawn naively, the work doubles with every step: 40 steps make 2 to the
    // 40th, about a million million.
    return `<feComposite ${before} ${before.replace('in', 'in2')} result="${step + 1}"/>`
  })
  const box = '<rect width="9" height="9" filter="url(#maze)"/>'
  const svgContent = `<svg viewBox="0 0 9 9"><filter id="maze">${steps.join('')}</filter>${box}</svg>`
  const globalWidgets = [{ type: 'svg-animation', id: 'maze', svgContent, width: 800, height: 800 }]
  await writePackage(at('maze.qz'), manifest({ globalWidgets }))
  await editor.opens(at('maze.qz'))
  await expect.poll(async () => (await editor.state()).file).toBe('maze.qz')
  await editor.press('F5')
  const wall = await app.window('projector')
  for (const page of [editor.page, wall]) {
    await page.locator('.widget-svg iframe').waitFor()
    // Measures inside the page, for three seconds, the longest gap between two frames. A page that
    // is busy drawing gives no frames, so a standstill shows up as one long gap. It is measured in
    // the editor and on the wall, since both hold the widget.
    const longestPause = await page.evaluate(async () => {
      let longest = 0
      for (let [end, last] = [performance.now() + 3000, performance.now()]; last < end; ) {
        const now = await new Promise<number>(requestAnimationFrame)
        longest = Math.max(longest, now - last)
        last = now
      }
      return longest
    })
    expect(longestPause).toBeLessThan(1000)
  }
  await editor.hears('有一个 SVG 动画画不出来')
  await editor.press('F5')
  // A window that stands still answers nothing that is waited for here.
}, 90_000)

test('a document that nobody can draw is given up with its reason, and the wall goes on meanwhile', async () => {
  await writeFile(at('endless.pdf'), await makeEndlessPdf())
  await editor.opens(at('good.qz'))
  await expect.poll(async () => (await editor.state()).file).toBe('good.qz')
  await editor.press('F5')
  const wall = await app.window('projector')
  // Not awaited, because the keys below have to be pressed while the import is still running.
  const importing = editor.page.evaluate((path) => church.importPDF(path), at('endless.pdf'))
  let isOver = false
  // Success and failure both become text. A refusal can then not surface as an unhandled rejection
  // during the loop, and its reason is checked afterwards.
  const outcome = importing.then(String, String).finally(() => {
    isOver = true
  })
  let slowest = 0
  while (!isOver) {
    // Down to the second section and up to the first again, so each round ends where it began and
    // the next can wait for the same words.
    for (const [key, words] of [
      ['ArrowDown', '二'],
      ['ArrowUp', '一'],
    ]) {
      const pressed = performance.now()
      await editor.page.keyboard.press(key)
      await wall.getByText(words, { exact: true }).first().waitFor()
      // The time from the key to the words on the wall, which is what the people in the hall would
      // notice. The worst of all rounds counts.
      slowest = Math.max(slowest, performance.now() - pressed)
    }
  }
  expect(await outcome).toContain('这个文件打不开：读取它需要太多内存')
  expect(slowest).toBeLessThan(3000)
  await editor.press('F5')
})

test('a picture is no manuscript', async () => {
  await writeFile(at('picture.md'), Buffer.from('89504e470d0a1a0a0000000d', 'hex'))
  // The answer has to be ready before the dialog is asked for. The name ends like a manuscript, so
  // the refusal must come from the bytes.
  await app.answerDialogs({ filePaths: [at('picture.md')] })
  const opening = editor.page.evaluate(() => church.openSermonMarkdown())
  await expect(opening).rejects.toThrow('这不是文本文件')
})

test('a stranger’s programme can’t take a file of this computer along', async () => {
  // The file really exists at the path that the program names, so it can't be left out merely
  // because there is nothing to read. What keeps it out of the saved package is that the operator
  // never chose it.
  await writeFile(at('private.png'), 'a private picture')
  const style = { background: { type: 'image', path: at('private.png') } }
  await writePackage(at('thief.qz'), manifest({ program: [{ ...song, style }] }))
  await editor.opens(at('thief.qz'))
  await expect.poll(async () => (await editor.state()).file).toBe('thief.qz')
  await editor.pressForFile('ControlOrMeta+s')
  await editor.hears('有 1 个文件找不到或不是你选择的，没有存入流程单：private.png')
  await editor.hears('保存成功')
  expect(await readFile(at('thief.qz'), 'utf8')).not.toContain('a private picture')
})
