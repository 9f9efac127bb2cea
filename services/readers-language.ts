import type { Request } from 'express'

const TRADITIONAL = ['zh-TW', 'zh-HK', 'zh-MO', 'zh-Hant']

/** Only characters differ. */
async function makeTraditional<Texts extends object>(chinese: Texts): Promise<Texts> {
  const { Converter } = await import('opencc-js')
  const convert = Converter({ from: 'cn', to: 'tw' })
  return { ...JSON.parse(convert(JSON.stringify(chinese))), language: 'zh-TW' }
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
