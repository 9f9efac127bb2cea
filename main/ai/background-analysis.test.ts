/*
 * Runs picture analysis from end to end against one local HTTP server that stands in for OpenAI,
 * Azure and Gemini. The server records each request in `calls` and answers from `reply`; both are
 * reset before each test, while the settings stay in the database from one test to the next. A
 * test therefore sets the provider and key it depends on, and the Azure endpoint from the setup
 * remains in force. The last tests hand text straight to parseAIResponse and need no server.
 */
import { cpSync, mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import { json } from 'node:stream/consumers'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ResourceMetadata } from '../../bridge/records'
import { closeAllDbs } from '../db/gateway'
import { resourcesFolder } from '../page-locations'
import { setUpTestFolder } from '../programs/programme.fixture'
import { getDefaultTextColors } from '../resources/records'
import { readUserDb } from '../resources/user-db'
import { parseAIResponse } from './analysis-answer'
import { analyzeBackground } from './background-analysis'
import { getAIConfig, setAIConfig } from './image-analysis-config'

const { at } = setUpTestFolder()
const KEY = 'sk-very-secret'

/** Speaks as all three services do. */
let reply: { status: number; text: string }
let calls: { address: string; key: unknown; body: ReturnType<typeof JSON.parse> }[]
const service = createServer(async (request, response) => {
  const { authorization, 'api-key': azureKey } = request.headers
  // Gemini sends neither header, so its `key` is undefined and the key has to be looked for in the
  // address.
  calls.push({ address: request.url ?? '', key: authorization ?? azureKey, body: await json(request) })
  const { status, text } = reply
  // Only Gemini addresses contain this word. OpenAI and Azure share the `choices` form.
  const answer = request.url?.includes('generateContent')
    ? { candidates: [{ content: { parts: [{ text }] } }] }
    : { choices: [{ message: { content: text } }] }
  // A refusal sends the bare text, which the caller puts into its error message as it is.
  response.writeHead(status).end(status === 200 ? JSON.stringify(answer) : text)
})

beforeAll(async () => {
  // Port 0 lets the system pick a free one, so the address can be read only once the server
  // listens.
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  vi.stubEnv('SELVANE_OPENAI_URL', url)
  // The slash at the end, here and on the Azure endpoint below, must not show up twice in the
  // addresses that the tests expect.
  vi.stubEnv('SELVANE_GEMINI_URL', `${url}/`)
  vi.stubEnv('SELVANE_SECRET_KEY', '0f'.repeat(32))
  const script = 'init-user-resources-db.sql'
  cpSync(join(resourcesFolder, script), at('resources', script))
  const picture = at('user-data', 'user-resources', 'image', 'lake.png')
  mkdirSync(dirname(picture), { recursive: true })
  writeFileSync(picture, 'pixels')
  await setAIConfig({ azureEndpoint: `${url}/`, azureDeployment: 'eyes 1' })
})
beforeEach(() => {
  calls = []
  // The code fence around the JSON is part of the check: parseAIResponse has to accept it.
  reply = { status: 200, text: '```json\n{"nameZh":"湖"}\n```' }
})
afterAll(() => {
  vi.unstubAllEnvs()
  closeAllDbs()
  service.close()
})

/**
 * The same text that the setup writes into lake.png, so a match proves that the file's content was
 * sent.
 */
const bytes = Buffer.from('pixels').toString('base64')

test.each([
  ['openai', '/v1/chat/completions', `Bearer ${KEY}`],
  ['azure', '/openai/deployments/eyes%201/chat/completions?api-version=2024-02-15-preview', KEY],
  ['gemini', `/v1beta/models/gemini-1.5-flash:generateContent?key=${KEY}`, undefined],
] as const)('%s sees the picture and describes it', async (provider, address, key) => {
  await setAIConfig({ provider, apiKey: KEY })
  expect(await analyzeBackground('user:image/lake.png')).toMatchObject({
    success: true,
    metadata: { nameZh: '湖', metadataSource: 'ai' },
  })
  // An array in toMatchObject must also agree in length, so this proves that exactly one request
  // went out.
  expect(calls).toMatchObject([{ address, key }])
  const { messages, contents } = calls[0].body
  if (provider === 'gemini') {
    expect(contents[0].parts[1]).toEqual({ inline_data: { mime_type: 'image/png', data: bytes } })
  } else expect(messages[0].content[1].image_url.url).toBe(`data:image/png;base64,${bytes}`)

  // The service repeats the key in its refusal, and the result must show three stars instead.
  reply = { status: 401, text: `wrong key ${KEY}` }
  const refused = await analyzeBackground('user:image/lake.png')
  expect(refused).toEqual({
    success: false,
    error: expect.stringMatching(/API error: 401 - wrong key \*\*\*$/),
  })
  // Status 200 with an empty text gets past the status check and is caught in `read`.
  reply = { status: 200, text: '' }
  expect(await analyzeBackground('user:image/lake.png')).toMatchObject({
    error: expect.stringContaining('Empty response from'),
  })
  // The picture is read before the request is sent, so a missing file fails with the error of the
  // file system.
  expect(await analyzeBackground('user:image/gone.png')).toMatchObject({
    error: expect.stringContaining('ENOENT'),
  })
})

test('without a service the picture is named after its file, and missing settings are told', async () => {
  // An empty string is stored, unlike undefined, which would leave the old deployment in place.
  // The settings are checked before the picture is read, so image/a.jpg need not exist.
  await setAIConfig({ provider: 'azure', azureDeployment: '' })
  expect(await analyzeBackground('image/a.jpg')).toMatchObject({
    success: false,
    error: 'Azure OpenAI 配置不完整',
  })
  await setAIConfig({ provider: 'openai', apiKey: '' })
  expect(await analyzeBackground('image/a.jpg')).toMatchObject({
    success: false,
    error: 'OpenAI API Key 未配置',
  })
  await setAIConfig({ provider: 'builtin' })
  expect(await analyzeBackground('image/sunrise_0a1b.jpg')).toMatchObject({
    metadata: { nameZh: 'sunrise_0a1b', overallScore: 5, contentArea: { safeZone: { top: '15%' } } },
  })
  // An empty path stays empty instead of being resolved to a folder, whose name would otherwise
  // become the picture's name.
  expect(await analyzeBackground('')).toMatchObject({ metadata: { nameZh: '' } })
  expect(calls).toEqual([])
})

test('the key lies in the database only in a form that nobody else can read', async () => {
  await setAIConfig({ apiKey: KEY })
  const stored = readUserDb().prepare('SELECT api_key FROM ai_config').pluck().get()
  expect(stored).not.toContain(KEY)
  // The stored value is base64, so a key that was merely encoded would slip past the check above.
  // Decoding it first closes that gap.
  expect(Buffer.from(String(stored), 'base64').toString()).not.toContain(KEY)
  expect(await getAIConfig()).toMatchObject({ apiKey: KEY })
})

const colours = getDefaultTextColors()

// Each row holds a name, an answer and the fields expected from it; fields that are left out are
// not compared. Scores are held between 1 and 10, so 11 becomes 10 and -3 becomes 1. Three colours
// are replaced by the whole default set, whereas in a list of four each entry is completed from
// the default at the same position, and null or 'red' gives way to it entirely.
test.each<[string, object, Partial<ResourceMetadata>]>([
  ['a score above ten', { overallScore: 11 }, { overallScore: 10 }],
  ['a score below one', { overallScore: -3 }, { overallScore: 1 }],
  ['a score with a word', { overallScore: '8 分' }, { overallScore: 8 }],
  ['no score', {}, { overallScore: 5 }],
  ['three colours', { textColors: colours.slice(1) }, { textColors: colours }],
  [
    'a colour without its hex',
    { textColors: [{ label: 'Title' }, { hex: '#000001' }, null, 'red'] },
    {
      textColors: [
        { ...colours[0], label: 'Title' },
        { ...colours[1], hex: '#000001' },
        colours[2],
        colours[3],
      ],
    },
  ],
  [
    'an overlay with values out of range',
    { overlayConfig: { opacity: 1.4, brightnessAdjust: -80, recommended: 'yes' } },
    { overlayConfig: { recommended: true, color: '#000000', opacity: 1, brightnessAdjust: -80 } },
  ],
  [
    'a safe zone without one side',
    { contentArea: { safeZone: { top: '5%', right: '6%', bottom: '7%' } } },
    {
      contentArea: {
        safeZone: { top: '5%', right: '6%', bottom: '7%', left: '10%' },
        recommendedPlacement: '',
      },
    },
  ],
])('an answer with %s is completed', (_case, answer, expected) => {
  expect(parseAIResponse(JSON.stringify(answer))).toMatchObject(expected)
})

// Unlike a code fence, a sentence before the JSON makes parsing throw, which analyzeBackground
// would report as a failure.
test('an answer with words around it is no answer', () => {
  expect(() => parseAIResponse('Sure: {"nameZh":"湖"}')).toThrow()
})
