/*
 * Checks the streamed chat against a local service that plays back a scripted reply. `ask` starts
 * the service, sends one request, collects the chunks and compares the last one with the returned
 * result, so tests that use it check both ways of reporting. The remaining tests cover an
 * unreachable service, the parameters for each model, the completion of addresses and the list of
 * models.
 */
import { afterEach, expect, test } from 'vitest'
import type { ReasoningLevel, SermonChatChunk } from '../../bridge/records'
import { event, type Reply, startChatService } from '../../tests/support/chat-service'
import { sermonAIChat } from './chat'
import { getChatParameters } from './chat-parameters'
import { fetchAIModels } from './models'
import { completeBaseUrl } from './provider-call'

const KEY = 'sk-very-secret'
let service: Awaited<ReturnType<typeof startChatService>> | undefined

afterEach(() => service?.stop())

/**
 * The service expects KEY whatever is passed here, so another `apiKey` plays a user with a wrong
 * key. The slash after the address checks that one typed at the end does no harm.
 */
async function ask(reply: Reply, apiKey = KEY) {
  service = await startChatService(() => reply, KEY)
  const chunks: SermonChatChunk[] = []
  const request = {
    messages: [{ role: 'user', content: '你好' }] as const,
    providerId: 'openai',
    apiKey,
    baseUrl: `${service.url}/`,
    model: 'o3-mini',
    reasoningLevel: 'low' as const,
  }
  const result = await sermonAIChat(request, (chunk) => chunks.push(chunk))
  const { success, ...told } = result
  // The closing chunk must carry the same fields as the result, with `success` turned into the
  // type 'done' or 'error'. A caller may thus rely on either.
  expect(chunks.at(-1)).toEqual({ type: success ? 'done' : 'error', ...told })
  return { result, deltas: chunks.slice(0, -1).map(({ type: _type, ...delta }) => delta) }
}

// The third piece holds an answer and reasoning in one event and must give two deltas, the answer
// first. Its reasoning is a list of parts, whose texts are joined.
test('the reply arrives piece by piece, the answer before the reasoning that came with it', async () => {
  const { result, deltas } = await ask([
    { reasoning: '先看上下文' },
    '神爱',
    { bytes: event({ content: '世人', reasoning: [{ text: '核对' }] }) },
  ])
  expect(deltas).toEqual([
    { reasoning: '先看上下文' },
    { content: '神爱' },
    { content: '世人' },
    { reasoning: '核对' },
  ])
  expect(result).toEqual({ success: true, content: '神爱世人', reasoning: '先看上下文核对' })
  expect(service?.calls[0]).toMatchObject({
    path: '/v1/chat/completions',
    body: { model: 'o3-mini', stream: true, reasoning_effort: 'low', max_completion_tokens: 8000 },
  })
})

test('characters and lines that are cut in two come out whole', async () => {
  // With \r\n as line ending, a \r is left on each line after splitting at \n, and trimming has to
  // remove it.
  const bytes = Buffer.from(event({ content: '恩典' }).replaceAll('\n', '\r\n'))
  // In UTF-8 this character takes three bytes, so the cut falls after its first one. Decoding each
  // piece on its own would give replacement characters.
  const cut = bytes.indexOf('恩') + 1
  // The note and the empty data line come first because they must be skipped; parsing the empty
  // one as JSON would fail the whole reply.
  const { result } = await ask([
    { bytes: ': a note\n\ndata:\n\n' },
    { bytes: bytes.subarray(0, cut) },
    { bytes: bytes.subarray(cut, -3) },
    { bytes: bytes.subarray(-3) },
  ])
  expect(result).toEqual({ success: true, content: '恩典' })
})

// Each row completes the test's name and gives the reply and the error expected from it. Reasoning
// without an answer counts as empty, and a reply that breaks off fails even though a piece of it
// was already delivered. An HTML page is told by its status when that is 503, but as a wrong
// address when it is 200.
test.each<[string, Reply, string | RegExp]>([
  ['only reasons', [{ reasoning: '想一想' }], 'AI 返回了空回复'],
  ['breaks off', ['神爱', 'break off'], '请求失败: 连接中断，请检查网络后重试'],
  [
    'breaks down while it answers',
    [{ bytes: 'data: {"error":{"message":"overloaded"}}\n\n' }],
    /overloaded$/,
  ],
  ['is overloaded', { status: 429, body: { error: { message: 'Slow down' } } }, '请求失败: Slow down'],
  ['refuses politely', { status: 200, body: { error: { message: 'No credit' } } }, '请求失败: No credit'],
  ['refuses in a list', { status: 400, body: [{ error: { message: 'Old model' } }] }, '请求失败: Old model'],
  ['shows a page of a server in between', { status: 503, body: '<h1>Sorry</h1>' }, '请求失败: HTTP 503'],
  ['is a web site', { status: 200, body: '<h1>Hi</h1>' }, '请求失败: 该地址返回的是网页，请检查 Base URL'],
])('a service that %s is told as a failure', async (_name, reply, error) => {
  const { result } = await ask(reply)
  expect(result).toMatchObject({ success: false, error: expect.stringMatching(error) })
})

// The service names the key it refuses, here sk-mistyped, and the message must hide it. The
// scripted reply is not reached.
test('a refused key is not repeated', async () => {
  const { result } = await ask(['never'], 'sk-mistyped')
  expect(result).toMatchObject({ success: false, error: '请求失败: Incorrect API key provided: ***' })
})

// The full-width brackets can't go into a header, so fetch throws a TypeError. explainFailure has
// to look at the key first, or its rule for TypeError would blame the address.
test('a key that was copied with the words beside it is told from a wrong address', async () => {
  const { result } = await ask(['never'], 'sk-right（请勿外传）')
  expect(result).toMatchObject({ error: '请求失败: API Key 里有中文、全角或看不见的字符，请删去' })
})

test('a service that is not there is told in words that lead somewhere', async () => {
  const gone = await startChatService(() => [])
  // Stopping the service first leaves an address that is well formed but has nobody listening.
  await gone.stop()
  const request = { messages: [], providerId: 'ollama', apiKey: '', baseUrl: gone.url }
  const result = await sermonAIChat(request, () => {})
  expect(result).toMatchObject({ error: '请求失败: 无法连接到该地址，请检查 Base URL 和网络' })
})

// The level is adapted to the model first. For gpt-4o-mini and llama3, 'high' ends as no
// reasoning, while gpt-oss reasons even at 'off'. The qwen3 model knows only on and off, so 'low'
// becomes 'medium' and a missing level 'none'. deepseek-reasoner gets the same limit whatever the
// level.
test.each<[string, string, ReasoningLevel | undefined, object]>([
  ['openai', 'gpt-4o-mini', 'high', { temperature: 0.7, max_tokens: 1500 }],
  ['anthropic', 'claude-sonnet-4', 'off', { temperature: 0.7, max_tokens: 1500 }],
  [
    'anthropic',
    'claude-sonnet-4',
    'high',
    { temperature: 1, max_tokens: 12000, thinking: { type: 'enabled', budget_tokens: 10000 } },
  ],
  ['gemini', 'gemini-2.5-flash', 'medium', { reasoning_effort: 'medium', max_tokens: 4000 }],
  ['deepseek', 'deepseek-reasoner', 'off', { max_tokens: 4000 }],
  ['ollama', 'qwen3:8b', undefined, { reasoning_effort: 'none', max_tokens: 4000 }],
  ['ollama', 'qwen3:8b', 'low', { reasoning_effort: 'medium', max_tokens: 4000 }],
  ['sglang', 'gpt-oss:20b', 'off', { reasoning_effort: 'medium', max_tokens: 4000 }],
  ['ollama', 'llama3', 'high', { temperature: 0.7, max_tokens: 1500 }],
])('%s with %s at level %s gets its own parameters', (provider, model, level, parameters) => {
  // toEqual also fails on an extra parameter, such as a temperature sent along with a reasoning
  // effort.
  expect(getChatParameters(provider, model, level)).toEqual(parameters)
})

// Spaces and closing slashes go first, then the path is judged: a bare Anthropic address gains
// /v1, while one for sglang that already ends in /v1/ only loses its slash.
test.each([
  ['anthropic', 'https://example.org', 'https://example.org/v1'],
  ['sglang', '', 'http://127.0.0.1:30000/v1'],
  ['sglang', 'http://box:30000/v1/', 'http://box:30000/v1'],
  ['gemini', 'https://example.org/v1beta', 'https://example.org/v1beta/openai'],
  ['openai', ' https://example.org/v1/ ', 'https://example.org/v1'],
])('the address of %s "%s" is completed', (provider, typed, complete) => {
  expect(completeBaseUrl(provider, typed)).toBe(complete)
})

test('models are listed for whoever has the key', async () => {
  service = await startChatService(() => [], KEY)
  const listFor = (providerId: string, apiKey: string) =>
    fetchAIModels({ providerId, apiKey, baseUrl: service!.url })
  expect(await listFor('anthropic', KEY)).toEqual({ success: true, models: ['small', 'large'] })
  // The message has no prefix here, unlike in the chat, because fetchAIModels passes the
  // explanation on directly.
  expect(await listFor('openai', 'wrong')).toEqual({
    success: false,
    error: 'Incorrect API key provided: ***',
  })
  // The first address parses with 'localhost:' as its scheme, the second doesn't parse, and the
  // third uses a port that fetch blocks. All three must lead to the same advice.
  for (const baseUrl of ['localhost:11434', 'no address', 'http://127.0.0.1:9']) {
    const answer = await fetchAIModels({ providerId: 'ollama', apiKey: '', baseUrl })
    expect(answer).toMatchObject({ success: false, error: '无法连接到该地址，请检查 Base URL 和网络' })
  }
})
