import type { DetailedError } from 'tus-js-client'
import { containsAny, NETWORK_ERRORS, RECORDED_TWICE } from '../../../bridge/upload-errors'

/** Refused by the platform. */
export class PlatformFailure extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message)
  }
}

export interface RetryDecision {
  readonly kind: 'retry' | 'fail'
  readonly delayMs: number
  /** for the user */
  readonly message: string
}

export const MAX_RETRY_ATTEMPTS = 6

export const getErrorMessage = (error: unknown): string =>
  (error as Partial<Error> | null)?.message || String(error)

/** The status that the failure came with; none when nothing was refused. */
export function getErrorStatus(error: unknown): number | undefined {
  const { originalResponse, causingError, status } = (error ?? {}) as Partial<
    DetailedError & PlatformFailure & { causingError: Partial<PlatformFailure> }
  >
  const found = originalResponse?.getStatus() ?? causingError?.status ?? status
  // A guest network's log-in page says that all is well.
  return typeof found === 'number' && found >= 400 ? found : undefined
}

/** Whether the resumable way was refused for its signature, so that the direct one is worth a try. */
export const isSignedResumableAuthError = (error: unknown) =>
  containsAny(getErrorMessage(error), [
    'jwt must be provided',
    'jwt expired',
    'x-signature',
    'unexpected response while creating upload',
    'AccessDenied',
    'Unauthorized',
  ])

/** Whether the storage has this object already. */
export const isAlreadyStored = (error: unknown) =>
  containsAny(getErrorMessage(error), ['resource already exists'])

export const isLikelyNetworkError = (message: string) => containsAny(message, NETWORK_ERRORS)

/** 3, 6, 12, 24, 48, 48 seconds. */
export const getRetryDelay = (retryCount: number) =>
  Math.min(60_000, Math.max(3000, 3000 * 2 ** Math.min(retryCount, 4)))

const fail = (message: string): RetryDecision => ({ kind: 'fail', delayMs: 0, message })

/** Whether new credentials may help. */
export function needsNewCredentials(error: unknown): boolean {
  const status = getErrorStatus(error)
  if (status === 400) return containsAny(getErrorMessage(error), ['jwt expired'])
  return status === 401 || status === 403 || status === 404
}

/** What to do after a failure that new credentials don't mend. The first rule that fits counts. */
export function judgeFailure(error: unknown, retryCount: number): RetryDecision {
  const message = getErrorMessage(error)
  const status = getErrorStatus(error)
  if (containsAny(message, RECORDED_TWICE)) {
    return fail('版本记录似乎已经存在，请刷新云端文件列表确认结果')
  }
  const cause = passingCause(status, message)
  if (cause) {
    if (retryCount >= MAX_RETRY_ATTEMPTS) {
      return fail(`${cause.limit}自动重试已达上限（${MAX_RETRY_ATTEMPTS} 次），${cause.ending}`)
    }
    const delayMs = getRetryDelay(retryCount)
    return { kind: 'retry', delayMs, message: `${cause.retry}${Math.round(delayMs / 1000)} 秒后重试` }
  }
  if (isLikelyNetworkError(message)) return fail('网络连接异常，请检查网络后手动重试')
  if (containsAny(message, ['token', 'auth', 'unauthorized', 'forbidden'])) {
    return fail('登录状态已失效或上传凭证无效，请重新登录后重试')
  }
  return fail(message)
}

interface PassingCause {
  readonly retry: string
  readonly limit: string
  readonly ending: string
}

/** What may pass by itself. */
function passingCause(status: number | undefined, message: string): PassingCause | undefined {
  if (status === undefined) {
    const offline = '网络连接异常，'
    const ending = '请检查网络或稍后手动重试'
    return { retry: isLikelyNetworkError(message) ? offline : '上传中断，', limit: offline, ending }
  }
  const ending = '请稍后手动重试'
  if (status === 409 || status === 423) {
    return { retry: '云端文件当前被占用，', limit: '云端文件当前被占用，', ending }
  }
  if (status >= 500) return { retry: '云端服务暂时不可用，', limit: '云端服务暂时不可用，', ending }
  return undefined
}
