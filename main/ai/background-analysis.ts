/*
 * Describes a picture by sending it with a fixed prompt to the configured service, or fills in
 * general values when there is none. analyzeBackground loads the settings, and `analyze` checks
 * them and picks the provider. Each service function builds its own request, `ask` posts it, and
 * the text found in the answer goes through `read` to parseAIResponse. Failures along that path
 * are thrown and become a result in one place, where the key is also masked.
 */
import { readFile } from 'node:fs/promises'
import { parse } from 'node:path'
import { lookup } from 'mime-types'
import { joinAddress } from '../../bridge/join-address'
import type { BackgroundAnalysisResult, ImageAnalysisConfig, ResourceMetadata } from '../../bridge/records'
import { asAnswer, KnownFailure, say } from '../../bridge/say'
import { getDefaultTextColors } from '../resources/records'
import { toAbsolutePath } from '../resources/resource-paths'
import { parseAIResponse } from './analysis-answer'
import { ANALYZE_PROMPT } from './analysis-prompt'
import { getAIConfig } from './image-analysis-config'
import { describeFailure } from './provider-call'

/**
 * Counted in tokens. An answer that reaches the limit stops in the middle and leaves incomplete
 * JSON to parse.
 */
const LONGEST_ANSWER = 1500

/** What a service, or without one the program itself, says of a picture. Nothing is stored. */
export async function analyzeBackground(imagePath: string): Promise<BackgroundAnalysisResult> {
  // Stands outside the try because the catch needs the key for masking. A failure to read the
  // settings therefore rejects instead of becoming a result.
  const config = await getAIConfig()
  try {
    // The await has to be inside the try, or a rejected promise would get past the catch. An empty
    // path is passed on unresolved.
    return { success: true, metadata: await analyze(imagePath && toAbsolutePath(imagePath), config) }
  } catch (error) {
    const { said } = error as Partial<KnownFailure>
    // Error texts can contain the key, since `ask` copies the service's reply into them. Log and
    // result both use this masked message.
    const message = describeFailure(error, config.apiKey ?? '')
    console.error('AI analyze error:', message)
    // An error without any text still gets a general message. `said` is present only when the
    // error carries it, as a KnownFailure can.
    return { success: false, ...asAnswer(message ? { message, said } : say('analysis-failed')) }
  }
}

/**
 * May throw at once, return a value or return a promise; the caller's awaited call inside a try
 * covers all three. Missing settings are found before the picture is read or anything is sent.
 */
function analyze(path: string, config: ImageAnalysisConfig): Promise<ResourceMetadata> | ResourceMetadata {
  const { provider, apiKey, azureEndpoint, azureDeployment } = config
  switch (provider) {
    case 'openai':
      if (!apiKey) throw new KnownFailure(say('ai-key-missing', { provider: 'OpenAI' }))
      return analyzeWithOpenAI(path, apiKey)
    case 'azure':
      if (!apiKey || !azureEndpoint || !azureDeployment) throw new KnownFailure(say('azure-incomplete'))
      return analyzeWithAzure(path, apiKey, azureEndpoint, azureDeployment)
    case 'gemini':
      if (!apiKey) throw new KnownFailure(say('ai-key-missing', { provider: 'Gemini' }))
      return analyzeWithGemini(path, apiKey)
    default:
      return analyzeWithBuiltin(path)
  }
}

async function analyzeWithOpenAI(path: string, apiKey: string): Promise<ResourceMetadata> {
  // `||` makes an empty variable count as unset.
  const base = process.env.SELVANE_OPENAI_URL || 'https://api.openai.com'
  const answer = await ask(
    'OpenAI',
    joinAddress(base, '/v1/chat/completions'),
    { Authorization: `Bearer ${apiKey}` },
    { model: 'gpt-4o', ...(await openAIRequest(path)) },
  )
  return readChoice('OpenAI', answer)
}

async function analyzeWithAzure(
  path: string,
  apiKey: string,
  endpoint: string,
  deployment: string,
): Promise<ResourceMetadata> {
  // Encoding keeps the deployment name a single path segment: 'eyes 1' becomes 'eyes%201', and a
  // slash would not split it.
  const place = `/openai/deployments/${encodeURIComponent(deployment)}/chat/completions`
  // The query is added after joining, so joinAddress handles only the path. The deployment in the
  // address selects the model, which is why the body names none.
  const address = `${joinAddress(endpoint, place)}?api-version=2024-02-15-preview`
  return readChoice(
    'Azure OpenAI',
    await ask('Azure OpenAI', address, { 'api-key': apiKey }, await openAIRequest(path)),
  )
}

async function openAIRequest(path: string) {
  const { mimeType, data } = await readImage(path)
  // The picture travels inside the request as a data URL, so the service need not fetch it from
  // anywhere. Detail 'low' asks it to work from a reduced version.
  const image_url = { url: `data:${mimeType};base64,${data}`, detail: 'low' }
  const content = [
    { type: 'text', text: ANALYZE_PROMPT },
    { type: 'image_url', image_url },
  ]
  return { messages: [{ role: 'user', content }], max_tokens: LONGEST_ANSWER }
}

function readChoice(service: string, answer: unknown): ResourceMetadata {
  // The cast checks nothing. If a level is missing, the optional chain gives undefined, and `read`
  // reports an empty response.
  const { choices } = answer as { choices?: readonly { message?: { content?: string } }[] }
  return read(service, choices?.[0]?.message?.content)
}

async function analyzeWithGemini(path: string, apiKey: string): Promise<ResourceMetadata> {
  const base = process.env.SELVANE_GEMINI_URL || 'https://generativelanguage.googleapis.com'
  const place = '/v1beta/models/gemini-1.5-flash:generateContent'
  const { mimeType, data } = await readImage(path)
  // Gemini gets the key in the query and no extra header, so the key is encoded to keep characters
  // such as & from ending it early.
  const answer = await ask(
    'Gemini',
    `${joinAddress(base, place)}?key=${encodeURIComponent(apiKey)}`,
    {},
    {
      contents: [{ parts: [{ text: ANALYZE_PROMPT }, { inline_data: { mime_type: mimeType, data } }] }],
      generationConfig: { maxOutputTokens: LONGEST_ANSWER },
    },
  )
  const { candidates } = answer as {
    candidates?: readonly { content?: { parts?: readonly { text?: string }[] } }[]
  }
  return read('Gemini', candidates?.[0]?.content?.parts?.[0]?.text)
}

async function ask(
  service: string,
  address: string,
  headers: Readonly<Record<string, string>>,
  body: object,
): Promise<unknown> {
  const response = await fetch(address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...headers },
    body: JSON.stringify(body),
  })
  // fetch doesn't reject on an error status, so it is checked here. The reply is added word for
  // word and may repeat the key, which analyzeBackground masks.
  if (!response.ok) throw new Error(`${service} API error: ${response.status} - ${await response.text()}`)
  return response.json()
}

/**
 * Takes undefined and an empty text alike as no answer. Text that parseAIResponse can't use throws
 * as well.
 */
function read(service: string, content: string | undefined): ResourceMetadata {
  if (!content) throw new Error(`Empty response from ${service}`)
  return parseAIResponse(content)
}

async function readImage(path: string) {
  // The type comes from the file's extension, not its content: lake.png gives image/png. An
  // unknown extension makes lookup return false, and JPEG is assumed.
  const mimeType = lookup(path) || 'image/jpeg'
  return { mimeType, data: await readFile(path, 'base64') }
}

/** Without a service the program can't see the picture; what it says holds for most of them. */
function analyzeWithBuiltin(path: string): ResourceMetadata {
  // Drops the folder and the last extension, so image/sunrise_0a1b.jpg is named sunrise_0a1b. The
  // file is never opened and need not exist.
  const { name } = parse(path)
  return {
    nameZh: name,
    nameEn: name,
    keywordsZh: ['背景', '教会', '投影'],
    keywordsEn: ['background', 'church', 'projection'],
    textColors: getDefaultTextColors(),
    overlayConfig: {
      recommended: true,
      color: '#000000',
      opacity: 0.3,
      brightnessAdjust: 0,
      reasoning: '建议添加轻微遮罩以提高文字可读性',
    },
    contentArea: {
      safeZone: { top: '15%', right: '10%', bottom: '15%', left: '10%' },
      recommendedPlacement: '建议将文字放置在图片中央或下方',
      reasoning: '这是默认的安全区设置',
    },
    overallScore: 5,
    usageNotes: '这是一个基础分析结果，建议使用 AI 服务获取更精确的分析。',
    metadataSource: 'ai',
  }
}
