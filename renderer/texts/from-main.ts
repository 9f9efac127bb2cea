import i18n from 'i18next'
import { inWords, type Said } from '../../bridge/say'
import { inScriptOf } from './traditional'

/** What the main process has said, in the language of the page. What a server or the system has said stays as it is. */
export function putIntoWords({ message, said }: Said): string {
  if (!said) return inScriptOf(i18n.language, message)
  return inWords(said, i18n.language === 'en' ? 'en' : 'zh', (text) => inScriptOf(i18n.language, text))
}
