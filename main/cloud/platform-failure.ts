import { codeOf, type RequestFailure } from '../../bridge/platform/failures'
import { KnownFailure, type Said, say } from '../../bridge/say'
import { parseAnswer } from './parse-answer'

/** Turned down by the platform or its storage, or never answered. Judge by `code`; the message is for people. */
export class PlatformFailure extends KnownFailure {
  constructor(
    told: Said,
    readonly code: RequestFailure,
    readonly status?: number,
    options?: ErrorOptions,
  ) {
    super(told, options)
    this.name = 'PlatformFailure'
  }
}

/** What a refusal says, as far as it says anything, and its code. */
export async function readRefusal(response: Response): Promise<PlatformFailure> {
  const text = await response.text().catch(() => '')
  const body = parseAnswer(text)
  const said = body?.error || body?.message || text || `HTTP ${response.status}`
  return new PlatformFailure({ message: String(said) }, codeOf(response.status, body), response.status)
}

export const noAnswer = (cause: unknown, hasWaited: boolean) =>
  new PlatformFailure(say(hasWaited ? 'answer-too-late' : 'server-unreachable'), 'no-answer', undefined, {
    cause,
  })

/** The code of the platform's failure that an error comes from, however often it was wrapped on its way. */
export function failureCodeOf(error: unknown): RequestFailure | undefined {
  for (let found = error; found instanceof Error; found = found.cause)
    if (found instanceof PlatformFailure) return found.code
  return undefined
}
