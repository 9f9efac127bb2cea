/*
 * Plays the finding of songs and the AI helpers in one running program, against a scripted chat
 * service. `app`, `library` and `chat` are made once and shared, while `answer` is replaced by the
 * tests that talk to the model. The tests build on each other and have to run in this order: the
 * search test leaves one song in the running order, and the advisor test enters the address and
 * key of the chat service. The last test needs both, as its plan comes from that service and its
 * counts start from that one song.
 */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ChatCall, type Reply, startChatService } from './support/chat-service'
import { EditorPage } from './support/editor-page'
import { pressKeys } from './support/keys'
import { hearNotice } from './support/notices'
import { Selvane, until } from './support/selvane'
import { SongLibrary } from './support/song-library'

/**
 * The chat service refuses every other key with a 401. The advisor test also looks for this text
 * in the program's files, so it has to be one that nothing else would write there.
 */
const KEY = 'sk-only-for-this-story'

let app: Selvane
let library: SongLibrary
let chat: Awaited<ReturnType<typeof startChatService>>
/**
 * Has no value until a test sets it. The service gets a small function that reads this variable at
 * each call, so a reply assigned later counts from the next request on.
 */
let answer: (call: ChatCall) => Reply | Promise<Reply>

beforeAll(async () => {
  chat = await startChatService((call) => answer(call), KEY)
  app = await Selvane.startSignedIn()
  library = await SongLibrary.of(app)
})
afterAll(async () => {
  // The program is missing here if its start failed, and the chat service still has to be stopped
  // then.
  await app?.dispose()
  // Also cuts the connections of replies that are still waiting, such as the one in the advisor
  // test that has no end.
  await chat.stop()
})

test('lyrics and titles copied out of slides and web pages keep their lines, and no boxes stand between', async () => {
  const lyrics = library.editor.getByLabel('歌词内容')
  const title = library.editor.getByLabel('歌曲名称')
  // A paste event made by a script inserts nothing by itself, so whatever arrives in the field was
  // put there by the program's own handler. The clipboard data is built inside the page because
  // only plain values can be handed over to it.
  const pastes = (field: Locator, text: string) =>
    field.evaluate((field: HTMLElement, text) => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/plain', text)
      field.focus()
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    }, text)
  await lyrics.fill('第一段\n')
  await pastes(lyrics, '你是灯\v你是光\r\n\u200b\r\n\uf0b7\t求你引导我\u2028直到\u0002永远')
  expect(await lyrics.inputValue()).toBe('第一段\n你是灯\n你是光\n\n•\t求你引导我\n直到永远')
  await lyrics.fill('')
  await title.fill('新歌：')
  // A title has one line: the `\v` inside turns into a space, and the break at the end is dropped.
  await pastes(title, '奇异恩典\vAmazing Grace\r\n')
  expect(await title.inputValue()).toBe('新歌：奇异恩典 Amazing Grace')
  await title.fill('')
})

test('whoever types faster than the window is drawn loses no letter', async () => {
  await library.opens()
  const { editor, dialog } = library
  const field = dialog.getByRole('textbox').first()
  await field.focus()
  const words = 'amazing grace how sweet the sound that saved a wretch like me'
  // All presses are sent before the first is answered, so letters arrive while the field is still
  // busy with earlier ones. Awaiting each press would give it time to catch up and prove nothing.
  await Promise.all([...words].map((letter) => editor.keyboard.press(letter === ' ' ? 'Space' : letter)))
  expect(await field.inputValue()).toBe(words)
  await pressKeys(editor, 'Escape')
})

test('half a line is enough to find a song, in other characters too, and so are other words', async () => {
  const { dialog, editor } = library
  await library.opens()
  // Starts with words that no song has, so the songs found next can't be left over from an earlier
  // list.
  await library.searches('没有这样的一句')
  await dialog.getByText('未找到相关歌曲').waitFor()
  await library.searches('盲眼重见')
  await library.looksAt('奇异恩典')

  // Typed in traditional characters, while the title is kept in simplified ones.
  await library.searches('普世歡騰')
  await library.looksAt('普世欢腾')
  await library.searches('何等恩友')
  // Whoever ticks one song means that one, whatever they have looked at before.
  await library.ticks('有友如耶稣')
  // The song looked at before was another one, so this heading can come only from the tick.
  await dialog.getByRole('heading', { name: '有友如耶稣' }).waitFor()
  await library.ticks('有友如耶稣')
  // An author alone brings all of theirs.
  await library.searches('')
  await dialog.getByLabel('按音乐人筛选').fill('约翰·牛顿')
  // The list hangs outside the dialog and is therefore looked up in the whole window. Enter has to
  // wait for the entry, or there would be nothing to choose yet.
  await editor.locator('.ant-select-dropdown:visible').getByTitle('约翰·牛顿').waitFor()
  await pressKeys(editor, 'Enter')
  await library.song('耶稣之名何等甘甜').waitFor()
  await dialog.getByRole('button', { name: '清除' }).last().click()
  // A filter that is still set would narrow the search that follows.
  await dialog.getByText('已选 1 位音乐人').waitFor({ state: 'detached' })

  await library.searches('心里焦虑，担子太重', 'AI搜索')
  await library.looksAt('有友如耶稣')
  await dialog.getByRole('region', { name: '相似歌曲' }).getByRole('button').first().click()
  const comparison = editor.getByRole('dialog', { name: '歌词对比' })
  await comparison.getByRole('region', { name: '有友如耶稣' }).waitFor()
  // One region for the song and one for the song it is compared with. Their lyrics may arrive one
  // after the other, hence the poll.
  await expect.poll(() => comparison.getByRole('region').count()).toBe(2)
  await pressKeys(editor, 'Escape')
  await comparison.waitFor({ state: 'hidden' })
  // Escape closes the upper dialog alone. The library beneath has to stay, as the song is taken
  // from it next.
  expect(await dialog.isVisible()).toBe(true)

  await library.takesSong()
  expect(await editor.getByLabel('歌曲名称').inputValue()).toBe('有友如耶稣')
  await editor.getByRole('button', { name: '添加到流程单' }).click()
  const page = await EditorPage.of(app)
  // This one song stays in the running order, and the last test counts on it.
  await expect.poll(() => page.titles()).toEqual(['有友如耶稣'])
})

test('the online catalogue answers too, and a bad day of the service is told in plain words', async () => {
  const { dialog, settings, editor } = library
  const services = await app.services()
  await library.opens()
  await library.searches('圣哉')
  await library.song('圣哉 圣哉 圣哉').waitFor()
  // The switch comes while an answer is under way: only that of the other catalogue counts.
  const search = '/api/hymns/search'
  // The online search is held back, so the switch falls into the time when no answer from there
  // has come.
  await services.fail({ path: search, isHeld: true })
  await dialog.getByRole('switch', { name: '在线' }).click()
  await dialog.getByText('云端检索', { exact: false }).waitFor()
  // Lifting the hold before the question has arrived would let it pass without any wait.
  await until('the question to the online catalogue', async () =>
    (await services.requests()).some(({ path }) => path === search),
  )
  await services.reset()
  await library.song('圣哉 圣哉 圣哉').waitFor()
  // The page in the body must not reach the user, who reads a sentence of the program's own
  // instead.
  await services.fail({ path: search, status: 503, body: '<h1>Maintenance</h1>' })
  await library.searches('奇异恩典')
  await dialog.getByText('无法搜索：服务暂时不可用，请稍后重试').waitFor()
  // Nothing is reset before this second try, and yet it succeeds: a fault set with a status is
  // used up by the request it meets.
  await dialog.getByRole('button', { name: '重试' }).click()
  await library.song('奇异恩典').waitFor()
  await library.searches('圣哉')

  // Now the other way round: the online question is held, the switch goes back to the local
  // catalogue, and the late online answer must not replace the local songs.
  await services.fail({ path: search, isHeld: true })
  await library.searches('圣哉圣哉')
  await dialog.getByRole('switch', { name: '在线' }).click()
  await dialog.getByText('本地检索', { exact: false }).waitFor()
  await services.reset()
  await library.looksAt('圣哉 圣哉 圣哉')
  await pressKeys(editor, 'Escape')

  await library.opensSettings('数据同步')
  // An error status, a page where data was expected and a lost connection each have words of their
  // own. Every fault meets one request, so the sync after the loop goes through without a reset.
  for (const [fault, words] of [
    [{ status: 503, body: '<h1>Maintenance</h1>' }, '服务暂时不可用，请稍后重试'],
    [{ status: 200, body: '<h1>Welcome</h1>' }, '服务返回了无效数据，请稍后重试'],
    [{ drop: true }, '无法连接到服务器，请检查网络连接'],
  ] as const) {
    await services.fail({ path: '/sync/songs', ...fault })
    await settings.getByRole('button', { name: '同步曲库' }).click()
    await hearNotice(editor, words)
  }
  await settings.getByRole('button', { name: '同步曲库' }).click()
  await hearNotice(editor, '歌曲曲库同步完成')
  // The notice about the songs comes before the search data is complete. The download waits until
  // the program itself says that it no longer syncs.
  await until('the search data that comes along', () =>
    editor.evaluate(async () => !(await church.getSongSyncStatus()).syncing),
  )
  await settings.getByRole('button', { name: '下载离线 AI 搜索' }).click()
  await hearNotice(editor, '离线 AI 搜索数据下载完成')
  await pressKeys(editor, 'Escape')
})

test('the advisor writes while one reads, and its key stays a secret', async () => {
  const { dialog, settings, editor } = library
  await library.setsUpChat(chat.url, 'sk-mistyped')
  await settings.getByRole('button', { name: '获取' }).click()
  // The service repeats the given key in its refusal, here `sk-mistyped`. The notice has to show
  // stars in its place.
  await hearNotice(editor, 'Incorrect API key provided: ***')
  // Copied out of a web page, with blanks around it.
  await settings.getByLabel('API Key').fill(` ${KEY} `)
  await pressKeys(editor, 'Escape')

  // Two songs are ticked, which is why the button counts 2.
  const asksForAdvice = async () => {
    await library.opens()
    await library.searches('圣哉')
    await library.ticks('圣哉 圣哉 圣哉', '圣哉 圣哉 圣哉 昔在今在以后永在')
    await dialog.getByRole('button', { name: 'AI 推荐 (2)' }).click()
    await dialog.getByRole('button', { name: '开始推荐' }).click()
  }
  // Who gives up a service that says nothing can ask again at once.
  answer = () => [{ wait: new Promise(() => {}) }]
  await asksForAdvice()
  // A call is recorded before its reply is asked for, so it counts although the reply hangs. The
  // request for the model list isn't recorded, so the count is still 0 before this question.
  await until('the question to the model', () => chat.calls.length > 0)
  await pressKeys(editor, 'Escape')

  // Hands the promise's `resolve` to the test, which decides when the rest of the reply is sent.
  let goOn = () => {}
  const held = new Promise<void>((resolve) => {
    goOn = resolve
  })
  // The first sentence has to be on the screen while the reply is held. If the program showed
  // advice only once it was complete, the first wait below would fail.
  answer = () => [{ reasoning: '想一想' }, '先唱《圣哉》', { wait: held }, '，再唱《恩典》。']
  await asksForAdvice()
  const advice = dialog.getByRole('region', { name: 'AI 选歌顾问' })
  await advice.getByText('先唱《圣哉》').waitFor()
  goOn()
  await advice.getByText('先唱《圣哉》，再唱《恩典》。').waitFor()
  expect(chat.calls.at(-1)?.body.messages[1].content).toContain('1. 《圣哉 圣哉 圣哉》')
  await pressKeys(editor, 'Escape')

  // Read as latin1, each byte is one character, so a plain key is found in binary files too. A
  // file that vanishes between listing and reading makes the whole round fail, and it is then
  // tried again.
  const readFolder = async () => {
    const files = await readdir(app.userData, { recursive: true, withFileTypes: true })
    return Promise.all(
      files
        .filter((file) => file.isFile())
        .map((file) => readFile(join(file.parentPath, file.name), 'latin1')),
    )
  }
  // The browser's own files come and go meanwhile.
  const texts = await until('all files of the program', () => readFolder().catch(() => null))
  expect([app.log, ...texts].some((text) => text.includes(KEY))).toBe(false)
})

test('a whole service is arranged from a passage, and one undo takes it back', async () => {
  const { editor } = library
  const intent = JSON.stringify({ search_queries: ['神爱世人', '光照在黑暗里'] })
  // An arrangement asks the model twice, first for search words and then for the plan. The
  // beginning of the user's message tells the two apart.
  const isAboutIntent = ({ body }: ChatCall) => body.messages[1].content.startsWith('用户输入')

  // Given up while the model is still writing: the lyrics are back at once, and its end disturbs nobody.
  let goOn = () => {}
  // `goOn` gets its meaning when the service asks for this reply, not when the line runs.
  answer = () => [{ wait: new Promise<void>((resolve) => (goOn = resolve)) }, intent]
  await library.asksForArrangement('约翰福音 3:16')
  await until('the question to the model', () => chat.calls.some(isAboutIntent))
  await editor
    .getByRole('region', { name: 'AI 诗歌编排' })
    .getByRole('button', { name: /取\s?消/ })
    .click()
  await editor.getByLabel('歌曲名称').waitFor()

  answer = (call) => {
    if (isAboutIntent(call)) return ['当然可以！']
    return []
  }
  await library.asksForArrangement('约翰福音 3:16')
  await editor.getByRole('alert').getByText('没有按要求的格式回复').waitFor()
  // The abandoned reply ends only now, after a later request has failed, and must change nothing
  // on the screen.
  goOn()

  answer = (call) => {
    if (isAboutIntent(call)) return [intent]
    // Picks the candidates out of the question: a line like `[1] 12 | 圣哉 |` gives the id `12` and
    // the title `圣哉`. The plan can thus name songs that the program really offered.
    const [first, second] = [...call.body.messages[1].content.matchAll(/^\[\d+\] (\d+) \| (.+?) \|/gm)]
    const song = ([, id, title]: RegExpExecArray) => ({
      song_id: Number(id),
      title,
      reason: '合适',
      confidence: 1,
    })
    // Two offered songs and one with the id 0 that was not among them make the three that the
    // button counts below.
    const worship_plan = [
      { slot_id: 'call_to_worship', songs: [song(first)] },
      { slot_id: 'sending', songs: [song(second), { song_id: 0, title: '编出来的歌' }] },
    ]
    // Arrives in three pieces and wrapped in a code fence, which has to come off before the plan
    // can be read.
    return ['```json\n', JSON.stringify({ worship_plan, overall_narrative: '从光到光' }), '\n```']
  }
  await editor.getByRole('button', { name: /重\s?试/ }).click()
  const result = editor.getByRole('region', { name: 'AI 编排 — 传统礼拜' })
  await result.getByText('从光到光').waitFor()
  await result.getByRole('region', { name: '差遣/祝福' }).getByText('编出来的歌').waitFor()
  await result.getByRole('button', { name: '添加 3 首到流程单' }).click()

  const page = await EditorPage.of(app)
  // One song from the search test and three from the plan. A single undo has to lead from 4 back
  // to 1.
  await expect.poll(() => page.titles()).toHaveLength(4)
  await editor.keyboard.press('ControlOrMeta+z')
  await until('the running order as it was', async () => (await page.titles()).length === 1)
})
