import type { ReplyOf, Route, Sending } from '../../bridge/platform/route'
import { parseAnswer } from './parse-answer'
import { buildUrl, programHeaders } from './platform'
import { noAnswer } from './platform-failure'

const ANSWER_TIMEOUT = 15_000

/** What the platform said to a call of the sign-in. Somebody on the way may have answered in its place. */
type SignInAnswer<Reply> =
  | { readonly accepted: true; readonly body: Partial<Reply> }
  /** `error` is absent when the answer wasn't the platform's own, for example a proxy's HTML page. */
  | { readonly accepted: false; readonly error?: string }

/** Sends one of the sign-in calls, which carry no bearer token. Fails only when no answer comes. */
export async function callPlatform<R extends Route>(
  route: R,
  ...[body]: Sending<R>
): Promise<SignInAnswer<ReplyOf<R>>> {
  const signal = AbortSignal.timeout(ANSWER_TIMEOUT)
  try {
    const response = await fetch(buildUrl(route.path), {
      method: route.method,
      headers: { 'Content-Type': 'application/json', ...programHeaders() },
      body: JSON.stringify(body),
      signal,
    })
    const answer = parseAnswer(await response.text())
    if (!answer) return { accepted: false }
    if (response.ok) return { accepted: true, body: answer as Partial<ReplyOf<R>> }
    return { accepted: false, error: typeof answer.error === 'string' ? answer.error : '' }
  } catch (cause) {
    throw noAnswer(cause, signal.aborted)
  }
}
