import { codeOf, type RequestFailure } from '../../bridge/platform/failures'
import { parseAnswer } from './parse-answer'

/** Turned down by the platform or its storage, or never answered. Judge by `code`; the message is for people. */
export class PlatformFailure extends Error {
  constructor(
    message: string,
    readonly code: RequestFailure,
    readonly status?: number,
    options?: ErrorOptions,
  ) {
    super(message, options)
    this.name = 'PlatformFailure'
  }
}

/** What a refusal says, as far as it says anything, and its code. */
export async function readRefusal(response: Response): Promise<PlatformFailure> {
  const text = await response.text().catch(() => '')
  const body = parseAnswer(text)
  const said = body?.error || body?.message || text || `HTTP ${response.status}`
  return new PlatformFailure(String(said), codeOf(response.status, body), response.status)
}

export const noAnswer = (cause: unknown, hasWaited: boolean) =>
  new PlatformFailure(
    hasWaited ? '连接超时，请检查网络后重试' : '无法连接到服务器，请检查网络连接',
    'no-answer',
    undefined,
    { cause },
  )

/** The code of the platform's failure that an error comes from, however often it was wrapped on its way. */
export function failureCodeOf(error: unknown): RequestFailure | undefined {
  for (let found = error; found instanceof Error; found = found.cause)
    if (found instanceof PlatformFailure) return found.code
  return undefined
}
