import { failureCodeOf } from '../../../../bridge/platform/ask'
import type { UploadFailure } from '../../../../bridge/records'

/** What went wrong with an upload or a save. The code is absent when nobody knows more than the text says. */
export interface UploadProblem {
  readonly text?: string
  readonly code?: UploadFailure
}

/** A problem that was found on this computer, or was reported as a value. */
export class UploadError extends Error {
  constructor(
    message: string,
    readonly code?: UploadFailure,
  ) {
    super(message)
    this.name = 'UploadError'
  }
}

export const problemOf = (error: unknown): UploadProblem => ({
  text: (error as Partial<Error> | null)?.message,
  code: error instanceof UploadError ? error.code : failureCodeOf(error),
})

type ActionKey = 'reauth' | 'refresh-list'

interface Explanation {
  /** absent where the platform's own words say it best */
  readonly message?: string
  /** absent where they also say what to do */
  readonly suggestion?: string
  /** what can be offered right beside the error */
  readonly action?: ActionKey
}

const TRY_LATER = '请稍后重试；若持续失败，请复制原始错误信息继续排查。'

const unknown: Explanation = { suggestion: TRY_LATER }

const explanations: Readonly<Record<UploadFailure, Explanation>> = {
  'signed-out': {
    message: '当前登录状态已失效。',
    suggestion: '请重新登录后再试。',
    action: 'reauth',
  },
  'permission-ended': {
    message: '上传签名未被存储服务接受。',
    suggestion: '请先重试；若持续失败，请联系管理员检查上传服务签名配置。',
  },
  'recorded-twice': {
    message: '云端版本记录可能已经创建成功。',
    suggestion: '请先刷新文件列表，确认云端版本是否已经生成。',
    action: 'refresh-list',
  },
  'no-room': {
    message: '目标空间剩余容量不足。',
    suggestion: '请清理空间文件，或切换到容量更充足的空间。',
  },
  'disk-full': { message: '云端服务器的磁盘已满。', suggestion: '请联系管理员清理服务器的磁盘。' },
  'source-lost': {
    message: '本地待上传文件已不存在，或无法读取。',
    suggestion: '请重新选择文件，或重新执行一次保存到云端。',
  },
  'no-answer': { message: '网络连接中断或服务暂时不可用。', suggestion: '请检查网络连接后重试。' },
  failed: { message: '云端服务暂时不可用。', suggestion: TRY_LATER },
  'no-right': { suggestion: '请联系团队管理员调整你的权限。' },
  'not-found': {
    message: '云端空间或文件已不存在，或你已不在这个团队。',
    suggestion: '请另存到你自己的空间。',
  },
  locked: { suggestion: '请另存为新的云端文件，你的修改就不会丢失。' },
  'lock-lost': {},
  outdated: {},
  cancelled: {},
  conflict: unknown,
  malformed: unknown,
  'not-uploaded': unknown,
  'already-stored': unknown,
  'too-large': unknown,
  'too-many': unknown,
}

/** A later version of the program or the platform may know more codes. */
const explain = (code: UploadFailure | undefined): Explanation => (code && explanations[code]) || unknown

/** What a problem means to its user; one that nobody knows speaks for itself. */
export const getFriendlyUploadErrorMessage = ({ text, code }: UploadProblem): string | undefined =>
  explain(code).message ?? text

export const getUploadErrorAction = ({ code }: UploadProblem): ActionKey | undefined => explain(code).action

/** `retainedTask`: the upload stays in the queue and can be tried again. */
export function buildUserFacingUploadErrorText({ text, code }: UploadProblem, retainedTask = true): string {
  const raw = text || '上传失败'
  const { message = raw, suggestion } = explain(code)
  return [
    message,
    suggestion && `建议操作：${suggestion}`,
    message !== raw && `原始错误：${raw}`,
    retainedTask && '任务已保留在本地上传队列中。',
  ]
    .filter(Boolean)
    .join('\n')
}
