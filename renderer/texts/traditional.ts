import type { PostProcessorModule } from 'i18next'
import { Converter } from 'opencc-js'

type Convert = (text: string) => string

// Building a converter takes a quarter of a second, and most churches never need one.
function builtOnFirstUse(from: string, to: string): Convert {
  let convert: Convert | undefined
  return (text) => {
    convert ??= Converter({ from, to })
    return convert(text)
  }
}

// "t" is the standard Traditional script. The sets for Taiwan and Hong Kong would also exchange words.
const convertToTraditional = builtOnFirstUse('cn', 't')
export const toSimplified = builtOnFirstUse('t', 'cn')

export function toTraditional(text: string): string {
  // The dictionary mistakes the "only" of "read-only" for the measure word of the same spelling.
  return convertToTraditional(text).replaceAll('隻讀', '只讀')
}

/** Shows the Simplified texts in Traditional characters, the values filled into them included. */
export const traditionalChinesePlugin: PostProcessorModule = {
  type: 'postProcessor',
  name: 'traditionalChinese',
  process: (text: string, _key, _options, translator: { language: string }) =>
    translator.language === 'zh-TW' ? toTraditional(text) : text,
}
