/*
 * Drives a conversation through its store methods and checks what it keeps and what it sends. The
 * stubbed church global records each request and leaves its promise open, so a test decides when
 * chunks arrive and when the answer or failure comes. The usual order is to send, wait for the
 * request by its number, stream, answer, and wait for loading to turn false. Requests and
 * listeners are shared by the helpers and renewed before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { SermonChatChunk, SermonChatRequest, SermonChatResult } from '../../../bridge/records'
import { type ChatSurroundings, createConversation } from './conversation'

/** The chat service's end of the line: each request waits here for its answer. */
let requests: { readonly asked: SermonChatRequest; answer(result: SermonChatResult): void; fail(): void }[]
let listeners: Set<(chunk: SermonChatChunk) => void>
/**
 * Speaks for the latest request unless a test passes an older one, to play a reply that was given
 * up. The id is put in here because the conversation ignores chunks that don't bear the id of its
 * own request.
 */
const streams = (chunk: SermonChatChunk, { asked } = requests.at(-1)!) => {
  for (const listener of [...listeners]) listener({ ...chunk, requestId: asked.requestId })
}

beforeEach(() => {
  requests = []
  listeners = new Set()
  vi.stubGlobal('church', {
    sermonAIChat: (asked: SermonChatRequest) =>
      new Promise<SermonChatResult>((answer, reject) => {
        // The promise's own resolve serves as answer, so the request stays pending until a test
        // calls it or fail.
        requests.push({ asked, answer, fail: () => reject(new Error('gone')) })
      }),
    onSermonAIChatStream(listener: (chunk: SermonChatChunk) => void) {
      listeners.add(listener)
      // Unsubscribing shrinks the set, which lets tests read from its size whether a finished
      // request still listens.
      return () => listeners.delete(listener)
    },
  })
})

/** `changes` may go on changing, as a sermon does. */
function begin(changes: Partial<ChatSurroundings> = {}) {
  const provider = { providerId: 'openai', apiKey: 'key', baseUrl: 'https://ai.example', model: 'm' }
  // Builds a new object at each look and spreads changes last, so an assignment to the object a
  // test passed in is seen the next time the conversation looks.
  const conversation = createConversation('advisor', () => ({
    meta: { title: '' },
    body: '',
    provider,
    ...changes,
  }))
  // Puts the greeting in as the first message; the counts and slices below reckon with it.
  conversation.getState().restart()
  return conversation
}

/**
 * Counts from 1: request(2) waits until exactly two requests were made and returns the one at
 * index 1.
 */
const request = async (number: number) => {
  await vi.waitFor(() => expect(requests).toHaveLength(number))
  return requests[number - 1]
}

test('a reply grows while it comes, and is kept with its reasoning', async () => {
  const conversation = begin()
  expect(conversation.getState().send('  光是什么？ ')).toBe(true)
  // Refused because send sets loading before it returns, not only when the request goes out.
  expect(conversation.getState().send('再问')).toBe(false)
  const { asked, answer } = await request(1)
  expect(asked.messages.map(({ role }) => role)).toEqual(['system', 'assistant', 'user'])
  expect(asked.messages.at(-1)?.content).toBe('光是什么？')
  streams({ type: 'delta', reasoning: '想' })
  streams({ type: 'delta', content: '神就' })
  streams({ type: 'delta', content: '是光' })
  expect(conversation.getState()).toMatchObject({ liveAnswer: '神就是光', liveReasoning: '想' })
  answer({ success: true, content: '神就是光。' })
  await vi.waitFor(() => expect(conversation.getState().loading).toBe(false))
  // The final content replaces the streamed text, here with its full stop. The result has no
  // reasoning, so that of the chunks is kept.
  expect(conversation.getState().messages.at(-1)).toMatchObject({ content: '神就是光。', reasoning: '想' })
  expect(listeners.size).toBe(0)
})

test('an answer that was given up never mixes with the next', async () => {
  const conversation = begin()
  conversation.getState().send('第一问')
  const first = await request(1)
  streams({ type: 'delta', content: '旧' })
  // Clears loading at once, so the next question is accepted while the first promise is still
  // open.
  conversation.getState().stop()
  conversation.getState().send('第二问')
  // Nobody waits for the first, which a slow service may go on with for minutes.
  const second = await request(2)
  // Both listeners get this chunk: the second refuses the foreign id, and the first refuses its
  // own because that is no longer wanted.
  streams({ type: 'delta', content: '还是旧的' }, first)
  expect(conversation.getState()).toMatchObject({ loading: true, liveAnswer: '' })
  streams({ type: 'delta', content: '新' })
  streams({ type: 'delta', content: '又是旧的' }, first)
  first.answer({ success: true, content: '旧的回答' })
  // The first listener leaves only when its request settles, so the fall from two to one shows
  // that the late answer has been dealt with.
  await vi.waitFor(() => expect(listeners.size).toBe(1))
  expect(conversation.getState()).toMatchObject({ loading: true, liveAnswer: '新' })
  second.answer({ success: true, content: '新的回答' })
  await vi.waitFor(() => expect(conversation.getState().loading).toBe(false))
  // Leaves the greeting out. Of the first reply nothing is kept, not even the part that had
  // arrived.
  const said = conversation.getState().messages.slice(1)
  expect(said.map(({ content }) => content)).toEqual(['第一问', '第二问', '新的回答'])
})

test.each([
  [
    'a refusal',
    '',
    { success: false, error: '请求失败: 401' } as const,
    /^抱歉，请求遇到了问题：请求失败: 401\n\n请检查/,
  ],
  ['a refusal after half an answer', '一半', { success: false, error: 'x' } as const, /^一半$/],
  ['a broken line', '', null, /^抱歉，网络请求失败。/],
])('%s is told in the talk', async (_name, arrived, result, expected) => {
  // What has arrived wins over the error text: with "一半" streamed, the refusal itself isn't told.
  const conversation = begin()
  conversation.getState().send('问')
  const { answer, fail } = await request(1)
  if (arrived) streams({ type: 'delta', content: arrived })
  if (result) answer(result)
  else fail()
  await vi.waitFor(() => expect(conversation.getState().loading).toBe(false))
  expect(conversation.getState().messages.at(-1)?.content).toMatch(expected)
})

test('with another sermon begins another talk, and what was said of the last one is only there to be read', async () => {
  // Nineteen characters six times make 114, above the 100 up to which describeManuscript returns
  // nothing. With a shorter body follow would return early and no new talk would begin.
  const sermon = {
    meta: { title: '', scripture: '约翰一书 1:5' },
    body: '上个月停电，整栋楼的人都走到走廊里来。'.repeat(6),
  }
  const conversation = begin(sermon)
  const { send, follow } = conversation.getState()
  const say = () => conversation.getState().messages.map(({ content }) => content)
  send('光是什么？')
  const { answer } = await request(1)
  // Corrected, and then put aside for the next one while the answer is still on its way.
  Object.assign(sermon, { body: `${sermon.body}有人带着蜡烛。` })
  follow()
  expect(say()).toHaveLength(2)
  // The passage moves from meta to oldPassage, so it counts as the same one, and the new body
  // alone has to begin the talk.
  Object.assign(sermon, {
    body: '医院的候诊室里，每个人都在等一个名字。',
    oldPassage: '约翰一书 1:5',
    meta: { title: '' },
  })
  // Does nothing yet, as a reply is loading. The conversation calls follow itself once the answer
  // is in, and then adds the new greeting.
  follow()
  answer({ success: true, content: '神就是光。' })
  await vi.waitFor(() =>
    expect(say().slice(1)).toEqual([
      '光是什么？',
      '神就是光。',
      expect.stringMatching(/还是 \*\*约翰一书 1:5/),
    ]),
  )
  send('等待是什么？')
  const { asked } = await request(2)
  // Just the new greeting and the new question follow the system prompt; the three messages before
  // them stay on the screen but aren't sent.
  expect(asked.messages.map(({ role }) => role)).toEqual(['system', 'assistant', 'user'])
  expect(asked.messages[0].content).toMatch(/\*\*约翰一书 1:5\*\*，但正文后来换了/)
})

test('a talk goes on while the first words of a sermon are written anew', async () => {
  // Too short for describeManuscript, so follow returns before it compares the two texts.
  const sermon = { body: '上个月停电，整栋楼的人都走到走廊里来。' }
  const conversation = begin(sermon)
  conversation.getState().send('这个开头好吗？')
  const { answer } = await request(1)
  answer({ success: true, content: '试试：你有没有在黑暗里等过一个人？' })
  await vi.waitFor(() => expect(conversation.getState().loading).toBe(false))
  sermon.body = '你有没有在黑暗里等过一个人？'
  conversation.getState().follow()
  expect(conversation.getState().messages).toHaveLength(3)
})

test('the model is told the last twenty messages, and the manuscript', async () => {
  const conversation = begin({ body: '道'.repeat(101) })
  const old = Array.from({ length: 24 }, (_, index) => ({
    id: `${index}`,
    role: 'user' as const,
    content: `${index + 1}`,
    timestamp: 0,
  }))
  // Takes the greeting's place. The talk still starts at index 0, so the limit of twenty alone
  // decides what is cut.
  conversation.setState({ messages: old })
  conversation.getState().send('25')
  const { asked } = await request(1)
  // 24 old messages and the new one make 25; the last twenty are 6 to 25.
  expect(asked.messages.slice(1).map(({ content }) => content)).toEqual(
    Array.from({ length: 20 }, (_, index) => `${index + 6}`),
  )
  expect(asked.messages[0].content).toContain('## 当前讲章草稿概要')
})
