import { buildUrl, programHeaders } from './platform'

const ANSWER_TIMEOUT = 15_000

/** What the platform said to a call of the sign-in. */
export type PlatformAnswer =
  | { readonly accepted: true; readonly body: unknown }
  /** `error` is absent when the answer wasn't the platform's own, for example a proxy's HTML page. */
  | { readonly accepted: false; readonly error?: string }

/** Sends one of the sign-in calls, which carry no bearer token. Fails only when no answer comes. */
export async function callPlatform(
  path: string,
  body: Readonly<Record<string, string>>,
): Promise<PlatformAnswer> {
  const signal = AbortSignal.timeout(ANSWER_TIMEOUT)
  try {
    const response = await fetch(buildUrl(path), {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...programHeaders() },
      body: JSON.stringify(body),
      signal,
    })
    const answer = parseJson(await response.text())
    if (!isRecord(answer)) return { accepted: false }
    if (response.ok) return { accepted: true, body: answer }
    return { accepted: false, error: typeof answer.error === 'string' ? answer.error : '' }
  } catch (cause) {
    const message = signal.aborted ? '连接超时，请检查网络后重试' : '无法连接到服务器，请检查网络连接'
    throw new Error(message, { cause })
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null
