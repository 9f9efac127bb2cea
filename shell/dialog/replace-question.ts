import { basename } from 'node:path'
import type { MessageRequest } from './requests'
import { dialogTexts } from './texts'

/** Asked before a saved file takes the place of another. Only the first button allows it. */
export function replaceQuestion(path: string): MessageRequest {
  const texts = dialogTexts()
  return {
    type: 'warning',
    title: '',
    message: texts.replaceQuestion(basename(path)),
    detail: '',
    buttons: [texts.replace, texts.cancel],
    defaultId: 1,
    cancelId: 1,
  }
}
