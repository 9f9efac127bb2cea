import type { DetailedError } from 'tus-js-client'
import { failureCodeOf, PlatformFailure, parseAnswer } from '../../../bridge/platform/ask'
import { codeOf } from '../../../bridge/platform/failures'
import type { UploadFailure } from '../../../bridge/records'
import { describe, KnownFailure, readSentence, type Said, say } from '../../../bridge/say'

/** The file that is to be sent can't be read as it was. */
export class SourceLost extends KnownFailure {}

/** What happens next, and what the user is told. */
export interface RetryDecision extends Said {
  readonly kind: 'retry' | 'fail'
  readonly delayMs: number
  readonly code: UploadFailure | undefined
}

export const MAX_RETRY_ATTEMPTS = 6

export const getErrorMessage = (error: unknown): string =>
  (error as Partial<Error> | null)?.message || String(error)

/** What people are told: not how the transfer client wraps it. */
function getReason(error: unknown): Said {
  const { causingError, originalResponse } = (error ?? {}) as TransferError
  const answer = parseAnswer(originalResponse?.getBody())
  return answer?.error
    ? { message: String(answer.error), said: readSentence(answer.said) }
    : describe(causingError ?? error)
}

type TransferError = Partial<DetailedError> & { readonly causingError?: unknown }

/** The status that the failure came with; none when nothing was refused. */
export function getErrorStatus(error: unknown): number | undefined {
  const { originalResponse } = (error ?? {}) as TransferError
  const found = originalResponse?.getStatus() ?? (error instanceof PlatformFailure ? error.status : undefined)
  // A guest network's log-in page says that all is well.
  return found !== undefined && found >= 400 ? found : undefined
}

/** Why it failed, where that is known: by the platform's word, or by what became of the transfer. */
export function getFailureCode(error: unknown): UploadFailure | undefined {
  const { originalRequest, originalResponse, causingError } = (error ?? {}) as TransferError
  if (error instanceof SourceLost || causingError instanceof SourceLost) return 'source-lost'
  const status = getErrorStatus(error)
  if (originalResponse && status !== undefined) return codeOf(status, parseAnswer(originalResponse.getBody()))
  return originalRequest ? 'no-answer' : failureCodeOf(error)
}

/** Whether the storage turned the resumable way down before it took anything, so that the direct one is worth a try. */
export function isResumableRefused(error: unknown): boolean {
  const { originalRequest } = (error ?? {}) as TransferError
  const code = getFailureCode(error)
  const isAboutPermission = code === 'permission-ended' || code === 'signed-out' || code === 'no-right'
  return isAboutPermission || (getErrorStatus(error) !== undefined && originalRequest?.getMethod() === 'POST')
}

/** 3, 6, 12, 24, 48, 48 seconds. */
export const getRetryDelay = (retryCount: number) =>
  Math.min(60_000, Math.max(3000, 3000 * 2 ** Math.min(retryCount, 4)))

/** Whether new credentials, with a new place for the file, may help. */
export const needsNewCredentials = (code: UploadFailure | undefined) =>
  code === 'permission-ended' ||
  code === 'signed-out' ||
  code === 'no-right' ||
  code === 'not-found' ||
  code === 'not-uploaded'

export const giveUp = ({ message, said }: Said, code: UploadFailure | undefined): RetryDecision => ({
  kind: 'fail',
  delayMs: 0,
  message,
  said,
  code,
})

/** What to do after a failure that new credentials don't mend. */
export function judgeFailure(error: unknown, retryCount: number): RetryDecision {
  const code = getFailureCode(error)
  if (code === 'recorded-twice') return giveUp(say('upload-recorded-twice'), code)
  const cause = passingCause(code)
  if (!cause) return giveUp(getReason(error), code)
  if (retryCount >= MAX_RETRY_ATTEMPTS) {
    const { limit, advice } = cause
    const fillings = { reason: say(limit), count: MAX_RETRY_ATTEMPTS, advice: say(advice) }
    return giveUp(say('upload-given-up', fillings), code)
  }
  const delayMs = getRetryDelay(retryCount)
  const fillings = { reason: say(cause.retry), seconds: Math.round(delayMs / 1000) }
  return { kind: 'retry', delayMs, code, ...say('upload-tried-again', fillings) }
}

type Reason = 'cloud-file-busy' | 'cloud-not-working' | 'line-broken' | 'upload-interrupted'

interface PassingCause {
  readonly retry: Reason
  readonly limit: Reason
  readonly advice: 'try-again-later' | 'check-line-or-try-later'
}

/** What may pass by itself. */
function passingCause(code: UploadFailure | undefined): PassingCause | undefined {
  switch (code) {
    case 'locked':
    case 'conflict':
      return { retry: 'cloud-file-busy', limit: 'cloud-file-busy', advice: 'try-again-later' }
    case 'failed':
    case 'too-many':
      return { retry: 'cloud-not-working', limit: 'cloud-not-working', advice: 'try-again-later' }
    case 'no-answer':
    case undefined: {
      const retry = code ? 'line-broken' : 'upload-interrupted'
      return { retry, limit: 'line-broken', advice: 'check-line-or-try-later' }
    }
    default:
      return undefined
  }
}
