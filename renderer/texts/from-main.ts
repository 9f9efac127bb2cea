import i18n from 'i18next'
import { inWords, type Said } from '../../bridge/say'
import { inScriptOf } from './traditional'

/** A failure that a page has found itself. */
export const failureOf = (said: Said) => new Error(putIntoWords(said))

/** What the main process has said, in the language of the page. What a server or the system has said stays as it is. */
export function putIntoWords({ message, said }: Said): string {
  if (!said) return inScriptOf(i18n.language, message)
  return inWords(said, i18n.language === 'en' ? 'en' : 'zh', (text) => inScriptOf(i18n.language, text))
}
