/*
 * Checks that what the main process says reaches people in the language of the page. A message
 * carries its finished Chinese sentence and, beside it, a code with values, from which
 * `putIntoWords` builds the sentence anew. `inPageLanguage` does the same for whatever a bridge
 * operation rejects with, returns or tells a listener. The language belongs to the one shared i18n
 * instance, so a test that changes it has to put English back for those after it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { KnownFailure, say, says } from '../../bridge/say'
import { SENTENCES } from '../../bridge/sentences'
import { inPageLanguage } from '../system/in-page-language'
import i18n, { changeLanguage } from '.'
import { putIntoWords } from './from-main'
import { listNames } from './list-names'

beforeAll(() => changeLanguage('en'))
afterAll(() => changeLanguage('zh-CN'))

/**
 * Used as a value inside other messages below, which shows that nested messages are put into words
 * too.
 */
const song = say('item-with-title', { number: 2, title: '国度' })

// The last case has no code, as with words from a server, and must come out unchanged.
test.each([
  [
    say('open-failed', { reason: say('item-incomplete', { place: song, what: say('verses') }) }),
    '加载失败: 第 2 项“国度”的经文不完整',
    'Could not open the file: item 2 "国度" is incomplete (verses)',
  ],
  [
    say('parts-dropped', {
      count: 4,
      places: say('names-and-more', { names: [song, say('item-number', { number: 3 }), say('the-styles')] }),
    }),
    '有 4 处内容无法识别，已略过：第 2 项“国度”、第 3 项、样式与投影设置等',
    'Left out, because it couldn’t be read (4): item 2 "国度", item 3, styles and outputs and others',
  ],
  [{ message: '服务器说的' }, '服务器说的', '服务器说的'],
])('%o', (said, chinese, english) => {
  expect(said.message).toBe(chinese)
  expect(putIntoWords(said)).toBe(english)
})

test('Traditional changes the sentence, and no letter of what people wrote', async () => {
  await changeLanguage('zh-TW')
  // The sentence turns from 加载 to 加載, but the title 国度 keeps its simplified letters, because it is
  // a value and not part of the sentence.
  expect(putIntoWords(say('open-failed', { reason: say('item-unreadable', { place: song }) }))).toBe(
    '加載失敗: 第 2 項“国度”無法識別',
  )
  await i18n.changeLanguage('en')
})

test('English fills in nothing that Chinese doesn’t have', () => {
  const fieldsOf = (text: string) => text.match(/\{\w+\}/g) ?? []
  for (const [chinese, english] of Object.values(SENTENCES)) {
    // Goes one way only: English may leave out a field that Chinese has, but a field of its own
    // would have no counterpart in the Chinese sentence.
    expect(fieldsOf(chinese)).toEqual(expect.arrayContaining(fieldsOf(english)))
  }
})

test('English calls things what the buttons call them', () => {
  const english = Object.values(SENTENCES).map(([, english]) => english)
  expect(english.filter((text) => /programme|favourite|colour/i.test(text))).toEqual([])
})

test('names stand in a row as each language parts them', async () => {
  expect(listNames(['John 99:1', 'John 3:99'])).toBe('John 99:1, John 3:99')
  await changeLanguage('zh-TW')
  expect(listNames(['甲', '乙'])).toBe('甲、乙')
  await changeLanguage('en')
})

test('whatever comes over the bridge speaks the page’s language, and keeps its code', async () => {
  const failure = new KnownFailure(say('disk-full'))
  // Turns the rejection into a value, so that both its new message and its code can be looked at.
  const caught = await inPageLanguage(() => Promise.reject(failure))().catch((error) => error)
  expect(caught.message).toBe('The disk is full')
  expect(says(caught, 'disk-full')).toBe(true)

  // Some operations report failure in their result instead of rejecting; there the sentence stands
  // under `error`, with `said` beside it.
  const { message: error, said } = say('ai-said-nothing')
  const answer = await inPageLanguage(async () => ({ success: false, error, said }))()
  expect(answer.error).toBe('The AI service gave an empty answer')

  const heard: string[] = []
  // Here the message travels the other way, as an argument to the listener that the page handed
  // in.
  const listen = inPageLanguage((listener: (progress: { message: string }) => void) => listener(say('saved')))
  listen(({ message }) => heard.push(message))
  expect(heard).toEqual(['Saved'])
})
