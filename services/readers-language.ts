import type { Request } from 'express'
import { inWords, type Sentence } from '../bridge/say'

const TRADITIONAL = ['zh-TW', 'zh-HK', 'zh-MO', 'zh-Hant']

/** Only characters differ. */
const toTraditional = async () => (await import('opencc-js')).Converter({ from: 'cn', to: 'tw' })

const makeTraditional = async <Texts extends object>(chinese: Texts): Promise<Texts> => ({
  ...JSON.parse((await toTraditional())(JSON.stringify(chinese))),
  language: 'zh-TW',
})

/** What the platform says, in the language of the page that it stands on. */
export async function inLanguageOf(
  { language }: { readonly language: string },
  said: Sentence,
): Promise<string> {
  if (language === 'en') return inWords(said, 'en')
  return inWords(said, 'zh', language === 'zh-TW' ? await toTraditional() : undefined)
}

/** Finds a page's texts in the language that the reader's browser asks for. */
export function inReadersLanguage<Texts extends { readonly language: string }>(texts: {
  readonly chinese: Texts
  readonly english: Texts
}): (request: Request) => Promise<Texts> {
  // Converted once, when the first reader comes.
  let traditional: Promise<Texts> | undefined
  return async (request) => {
    if (request.acceptsLanguages('zh', 'en') !== 'zh') return texts.english
    if (!TRADITIONAL.includes(String(request.acceptsLanguages(...TRADITIONAL, 'zh')))) return texts.chinese
    traditional ??= makeTraditional(texts.chinese)
    return traditional
  }
}
