import type { DetailedError } from 'tus-js-client'
import { failureCodeOf, PlatformFailure, parseAnswer } from '../../../bridge/platform/ask'
import { codeOf } from '../../../bridge/platform/failures'
import type { UploadFailure } from '../../../bridge/records'

/** The file that is to be sent can't be read as it was. */
export class SourceLost extends Error {}

export interface RetryDecision {
  readonly kind: 'retry' | 'fail'
  readonly delayMs: number
  /** for the user */
  readonly message: string
  readonly code: UploadFailure | undefined
}

export const MAX_RETRY_ATTEMPTS = 6

export const getErrorMessage = (error: unknown): string =>
  (error as Partial<Error> | null)?.message || String(error)

/** What people are told: not how the transfer client wraps it. */
function getReason(error: unknown): string {
  const { causingError, originalResponse } = (error ?? {}) as TransferError
  const said = parseAnswer(originalResponse?.getBody())
  return said?.error ? String(said.error) : getErrorMessage(causingError ?? error)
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

export const giveUp = (message: string, code: UploadFailure | undefined): RetryDecision => ({
  kind: 'fail',
  delayMs: 0,
  message,
  code,
})

/** What to do after a failure that new credentials don't mend. */
export function judgeFailure(error: unknown, retryCount: number): RetryDecision {
  const code = getFailureCode(error)
  if (code === 'recorded-twice') return giveUp('版本记录似乎已经存在，请刷新云端文件列表确认结果', code)
  const cause = passingCause(code)
  if (!cause) return giveUp(getReason(error), code)
  if (retryCount >= MAX_RETRY_ATTEMPTS) {
    return giveUp(`${cause.limit}自动重试已达上限（${MAX_RETRY_ATTEMPTS} 次），${cause.ending}`, code)
  }
  const delayMs = getRetryDelay(retryCount)
  const message = `${cause.retry}${Math.round(delayMs / 1000)} 秒后重试`
  return { kind: 'retry', delayMs, message, code }
}

interface PassingCause {
  readonly retry: string
  readonly limit: string
  readonly ending: string
}

/** What may pass by itself. */
function passingCause(code: UploadFailure | undefined): PassingCause | undefined {
  const ending = '请稍后手动重试'
  switch (code) {
    case 'locked':
    case 'conflict':
      return { retry: '云端文件当前被占用，', limit: '云端文件当前被占用，', ending }
    case 'failed':
    case 'too-many':
      return { retry: '云端服务暂时不可用，', limit: '云端服务暂时不可用，', ending }
    case 'no-answer':
    case undefined: {
      const offline = '网络连接异常，'
      const retry = code ? offline : '上传中断，'
      return { retry, limit: offline, ending: '请检查网络或稍后手动重试' }
    }
    default:
      return undefined
  }
}
