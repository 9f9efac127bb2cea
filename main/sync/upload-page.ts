/*
 * Serves one HTML page in Chinese or English, filled in anew for each request. The first language
 * that the request accepts picks a table of texts, whose entries replace the placeholders in the
 * page.
 */
import type { Request, RequestHandler } from 'express'
import page from './upload-page.html?raw'

/**
 * The keys are the names that placeholders look up, and {count} passes through unfilled because it
 * has single braces.
 */
const chinese = {
  language: 'zh-CN',
  title: 'Selvane - 上传流程单',
  subtitle: '上传流程单到主机',
  password: '请输入访问密码',
  drop: '拖拽 .qz 文件到此处',
  or: '或者',
  choose: '选择文件',
  back: '← 返回副屏',
  preparing: '准备上传...',
  sending: '上传中...',
  onlyPrograms: '只支持 .qz 格式的流程单文件',
  tooLarge: '文件过大，最大支持 500 MB',
  done: '流程单已加载 ({count} 个节目)',
  failed: '上传失败',
  answerDamaged: '上传失败：服务器响应异常',
  offline: '网络错误，请检查连接后重试',
}

const english: typeof chinese = {
  language: 'en',
  title: 'Selvane - Send a program',
  subtitle: 'Send a program to the computer',
  password: 'Enter access password',
  drop: 'Drop a .qz file here',
  or: 'or',
  choose: 'Choose a file',
  back: '← Back to the display',
  preparing: 'Getting ready...',
  sending: 'Sending...',
  onlyPrograms: 'Only .qz program files can be sent',
  tooLarge: 'The file is too large: 500 MB at most',
  done: 'The program has arrived (items: {count})',
  failed: 'The file couldn’t be sent',
  answerDamaged: 'The file couldn’t be sent: the computer gave no proper answer',
  offline: 'Network error. Check the connection and try again',
}

/** Phones get the language that their own page speaks to them: Chinese, unless they ask for English first. */
export const languageOf = (request: Request): 'zh' | 'en' =>
  /^en\b/i.test(request.acceptsLanguages()[0] ?? '') ? 'en' : 'zh'

/** The page on which people send a programme from a phone. */
export const sendUploadPage: RequestHandler = (request, response) => {
  const texts: Readonly<Record<string, string>> = languageOf(request) === 'en' ? english : chinese
  // The quoted {{texts}} has to go before the general pattern, which would match it too and, with
  // no such key, leave "undefined" there. A function hands over the JSON, so a $ in it stays
  // literal.
  const filled = page
    .replace(chinese.language, texts.language)
    .replace("'{{texts}}'", () => JSON.stringify(texts))
    .replace(/\{\{(\w+)\}\}/g, (_place, name: string) => texts[name])
  // One address answers in two languages, so caches must keep them apart.
  response.vary('Accept-Language').type('html').send(filled)
}
