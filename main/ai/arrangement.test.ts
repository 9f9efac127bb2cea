/*
 * Checks whole arrangement runs against a chat service and a song catalogue whose answers are set
 * here. Before each test the catalogue gets its answers and a new chat service starts, which
 * replies with whatever the variable answer gives. A test changes the model's behaviour by
 * assigning that variable. The last two tests call the ranking and the excerpt directly, with data
 * of their own.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ArrangementProgress, SongInfo } from '../../bridge/records'
import { type ChatCall, type Reply, startChatService } from '../../tests/support/chat-service'
import { setUpSongCatalogue } from '../library/song-catalogue.fixture'
import { setSongMode } from '../library/song-db'
import { cancelArrangement, multiQuerySearch, startArrangement } from './arrangement'
import { formatCandidatesExcerpt } from './arrangement-prompts'

const catalogue = setUpSongCatalogue()
/**
 * The second song has no artist and a single verse, which brings out the '未知' and an excerpt
 * without a separator.
 */
const songs = [
  { hymn_id: 101, title: '奇异恩典', artist_name: '牛顿', lyrics: '一\n\n二\n\n三' },
  { hymn_id: 102, title: '圣哉', lyrics: '圣哉圣哉' },
]
/**
 * The code knows nothing of the field more; it has to reach intentJson unchanged.
 */
const intent = { scripture: '约 3:16', search_queries: ['神的爱', '救赎'], more: '照样保留' }
/**
 * Strays from the form in several ways: an id as a string, an object as title, a word as
 * confidence, a null among the songs and a place that the template lacks.
 */
const plan = {
  worship_plan: [
    { slot_id: 'praise', songs: [{ song_id: 101, title: '奇异恩典', reason: '感恩', confidence: 0.9 }] },
    { slot_id: 'response', songs: [{ song_id: '101', title: { made: 'up' }, confidence: 'high' }, null] },
    { slot_id: 'nowhere', songs: [{ song_id: 102, title: '圣哉' }] },
  ],
  overall_narrative: '从赞美到差遣',
  alternatives: [{ slot_id: 'sending', song_id: 102, title: '圣哉', reason: '庄严' }],
}

let answer: (call: ChatCall) => Reply | Promise<Reply>
let chat: Awaited<ReturnType<typeof startChatService>>

/**
 * Both questions go to the same service, so the beginning of the user message tells them apart.
 */
const isAboutIntent = ({ body }: ChatCall) => body.messages[1].content.startsWith('用户输入: ')
const fenced = (value: object) => ['好的：\n```json\n', JSON.stringify(value), '\n```']

beforeEach(async () => {
  setSongMode('online')
  // A search finds both songs whatever it asks; other paths are read as a song's detail by the id
  // at their end.
  catalogue.answerWith(({ path }) =>
    path === '/api/hymns/search'
      ? { results: songs }
      : (songs.find(({ hymn_id }) => path.endsWith(`/${hymn_id}`)) ?? 404),
  )
  answer = (call) => fenced(isAboutIntent(call) ? intent : plan)
  // The arrow function looks answer up at each call, so a later assignment still takes effect.
  chat = await startChatService((call) => answer(call))
})
afterEach(() => chat.stop())

/**
 * Returns the promise inside an object, so that a test can act while the run is under way.
 */
function arrange(templateId = 'traditional_worship', answerIn?: 'en') {
  const progress: ArrangementProgress[] = []
  const config = { providerId: 'openai', apiKey: 'sk-secret', baseUrl: chat.url, model: 'm' }
  const request = { inputText: '神爱世人', templateId, stylePreference: 'blended', answerIn } as const
  return { progress, result: startArrangement(request, config, (step) => progress.push(step)) }
}

test('the model reads the request, the catalogue is searched, the model chooses', async () => {
  const { progress, result } = arrange()
  const { slots, ...rest } = await result
  // The counts differ only because each report of a beginning step has its own copy of the list.
  // 'assemble' comes twice, before its work and after it.
  expect(progress.map(({ currentStep, completedSteps }) => [currentStep, completedSteps.length])).toEqual([
    ['intent', 0],
    ['search', 1],
    ['arrange', 2],
    ['assemble', 3],
    ['assemble', 4],
  ])
  expect(rest).toMatchObject({
    templateName: '传统礼拜',
    overallNarrative: '从赞美到差遣',
    intentJson: intent,
  })
  // The null beside the made-up song is dropped, and so is the place 'nowhere'.
  expect(slots.map(({ slotName, songs }) => [slotName, songs.length])).toEqual([
    ['宣召/序乐', 0],
    ['赞美', 1],
    ['认罪/静默', 0],
    ['回应诗歌', 1],
    ['差遣/祝福', 0],
  ])
  expect(slots[1].songs[0]).toMatchObject({
    authorName: '牛顿',
    lyricsContent: '一\n\n二\n\n三',
    confidence: 0.9,
  })
  // Made up: it stands there with whatever can be shown of it.
  expect(slots[3].songs[0]).toEqual({ songId: '101', title: '', reason: '', confidence: 0 })
  expect(slots[4].alternatives).toMatchObject([{ title: '圣哉', confidence: 0.7, lyricsContent: '圣哉圣哉' }])
  // The request is part of the result; the config with its key must not be.
  expect(JSON.stringify(rest)).not.toContain('sk-secret')

  const [first, second] = chat.calls.map(({ body }) => body.messages[1].content)
  expect(first).toContain('2. 赞美 (2首): 积极向上')
  expect(first).toContain('风格偏好: blended\n语言偏好: \n节期类型: ')
  expect(second).toContain(
    '候选歌曲列表 (共2首):\n[1] 101 | 奇异恩典 | 牛顿\n一 / 二\n---\n[2] 102 | 圣哉 | 未知',
  )
})

test('whoever reads English gets the places and the reasons in it', async () => {
  const { templateName, slots } = await arrange('traditional_worship', 'en').result
  expect([templateName, slots[1].slotName]).toEqual(['Traditional service', 'Praise'])
  expect(chat.calls[1].body.messages[0].content).toContain('请用英文书写 reason')
})

test.each<[string, Reply, string]>([
  ['no JSON', ['当然可以！'], '没有按要求的格式回复'],
  ['something else', ['{}'], '没有检索内容'],
  ['nothing', [], 'AI 返回了空回复'],
  ['a refusal', { status: 500, body: 'x' }, '请求失败: HTTP 500'],
])('a model that answers %s ends the run with a message', async (_name, reply, error) => {
  // All four fail at the first question, so one reply for every call is enough.
  answer = () => reply
  await expect(arrange().result).rejects.toThrow(error)
})

test('an unknown template ends the run before it has begun', async () => {
  const { progress, result } = arrange('evening')
  await expect(result).rejects.toThrow('崇拜模板不存在: evening')
  expect(progress).toEqual([])
})

test('a run ends when it is cancelled or when another begins', async () => {
  // Another run cancels the earlier one before it looks up its template, so the unknown 'evening'
  // will do. Its own failure is swallowed.
  for (const end of [cancelArrangement, () => arrange('evening').result.catch(() => {})]) {
    let goOn = () => {}
    const asked = new Promise<void>((resolve) => {
      answer = () => {
        resolve()
        // The inner promise runs its function at once, so goOn is set before the waiting test
        // continues. The reply is held back until then.
        return [{ wait: new Promise<void>((letGo) => (goOn = letGo)) }, JSON.stringify(intent)]
      }
    })
    const { progress, result } = arrange()
    await asked
    await end()
    goOn()
    await expect(result).rejects.toThrow('编排已取消')
    // The check after the first step throws before 'search' is announced.
    expect(progress).toHaveLength(1)
  }
})

test('songs that several questions find come first, and forty are enough', async () => {
  const song = (id: number) => ({ id }) as SongInfo
  const answers = [
    [1, 2, 3].map(song),
    [2, 4].map(song),
    Array.from({ length: 45 }, (_, id) => song(id + 10)),
  ]
  const search = async (query: string) => answers[Number(query)]
  // Song 2 is second once and first once: 1/2 + 1 = 1.5. Song 1 has 1, song 4 has 1/2 and song 3
  // has 1/3.
  expect((await multiQuerySearch(['0', '1'], 40, search)).map(({ id }) => id)).toEqual([2, 1, 4, 3])
  expect(await multiQuerySearch(['2'], 40, search)).toHaveLength(40)
})

test('an excerpt ends after two hundred characters', () => {
  const lyrics = '长'.repeat(300)
  const detail = { id: 1, title: '长', artistName: '', lyrics } as Parameters<
    typeof formatCandidatesExcerpt
  >[0][0]
  expect(formatCandidatesExcerpt([detail]).split('\n')[1]).toHaveLength(200)
})
