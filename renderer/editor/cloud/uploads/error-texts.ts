import { containsAny, NETWORK_ERRORS, RECORDED_TWICE } from '../../../../bridge/upload-errors'

/** Words in a raw error, and what people are told about it. The first row that fits counts. */
interface Explanation {
  readonly words: readonly string[]
  readonly message: string
}

const SIGNED_OUT = ['登录状态已失效', '401', '403', '未登录']
const NO_STREAM = ['source object may only be an instance of Buffer or Readable']

const explanations: readonly Explanation[] = [
  { words: ['jwt must be provided'], message: '上传签名未被存储服务接受。' },
  { words: ['The specified bucket does not exist'], message: '云端对象存储尚未完成初始化。' },
  { words: ['no Route matched with those values'], message: '上传请求没有正确到达存储服务。' },
  {
    words: ['Missing x-signature header'],
    message: '上传签名在续传阶段丢失，存储服务已拒绝本次请求。',
  },
  { words: NO_STREAM, message: '本地上传文件流初始化失败。' },
  { words: ['本地上传源文件不存在'], message: '本地待上传文件已不存在。' },
  { words: RECORDED_TWICE, message: '云端版本记录可能已经创建成功。' },
  { words: SIGNED_OUT, message: '当前登录状态已失效。' },
  { words: ['空间不足'], message: '目标空间剩余容量不足。' },
  { words: NETWORK_ERRORS, message: '网络连接中断或服务暂时不可用。' },
]

const suggestions: readonly Explanation[] = [
  {
    words: [
      'jwt must be provided',
      'no Route matched with those values',
      'The specified bucket does not exist',
    ],
    message: '请联系管理员检查服务器上的 Storage、MinIO 与 Nginx 配置。',
  },
  {
    words: ['Missing x-signature header'],
    message: '请先重试；若持续失败，请联系管理员检查上传服务签名配置。',
  },
  { words: NO_STREAM, message: '请重试；若仍失败，请重启应用后再试。' },
  { words: ['本地上传源文件不存在'], message: '请重新选择文件，或重新执行一次保存到云端。' },
  { words: RECORDED_TWICE, message: '请先刷新文件列表，确认云端版本是否已经生成。' },
  { words: SIGNED_OUT, message: '请重新登录后再试。' },
  { words: ['空间不足'], message: '请清理空间文件，或切换到容量更充足的空间。' },
  { words: NETWORK_ERRORS, message: '请检查网络连接后重试。' },
]

const explain = (text: string, table: readonly Explanation[]) =>
  table.find(({ words }) => containsAny(text, words))?.message

/** What an upload's error means to its user; one that nobody knows speaks for itself. */
export function getFriendlyUploadErrorMessage(text: string | undefined): string | undefined {
  return text ? (explain(text, explanations) ?? text) : undefined
}

export const getUploadErrorActionSuggestion = (text: string) =>
  explain(text, suggestions) ?? '请稍后重试；若持续失败，请复制原始错误信息继续排查。'

/** `retainedTask`: the upload stays in the queue and can be tried again. */
export function buildUserFacingUploadErrorText(text: string | undefined, retainedTask = true): string {
  const raw = text || '上传失败'
  const friendly = getFriendlyUploadErrorMessage(raw)
  return [
    friendly,
    `建议操作：${getUploadErrorActionSuggestion(raw)}`,
    friendly !== raw && `原始错误：${raw}`,
    retainedTask && '任务已保留在本地上传队列中。',
  ]
    .filter(Boolean)
    .join('\n')
}

/** What can be offered right beside the error. */
export function getUploadErrorActionKeys(text: string | undefined): readonly ('reauth' | 'refresh-list')[] {
  if (!text) return []
  if (containsAny(text, SIGNED_OUT)) return ['reauth']
  return containsAny(text, RECORDED_TWICE) ? ['refresh-list'] : []
}
