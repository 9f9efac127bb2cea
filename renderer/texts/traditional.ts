import type { PostProcessorModule } from 'i18next'

type Convert = (text: string) => string

const unchanged: Convert = (text) => text

let convertToTraditional = unchanged
let convertToSimplified = unchanged
let loading: Promise<void> | undefined

/**
 * The dictionary is as large as the rest of the page, and most churches never need it: no first picture waits for it.
 * Texts stay as they are until it is there.
 */
export function loadCharacters(): Promise<void> {
  loading ??= import('opencc-js').then(({ Converter }) => {
    // Building a converter takes a quarter of a second.
    const builtOnFirstUse = (from: string, to: string): Convert => {
      let convert: Convert | undefined
      return (text) => {
        convert ??= Converter({ from, to })
        return convert(text)
      }
    }
    // "t" is the standard Traditional script. The sets for Taiwan and Hong Kong would also exchange words.
    convertToTraditional = builtOnFirstUse('cn', 't')
    convertToSimplified = builtOnFirstUse('t', 'cn')
  })
  return loading
}

export const toSimplified: Convert = (text) => convertToSimplified(text)

export function toTraditional(text: string): string {
  // The dictionary mistakes the "only" of "read-only" for the measure word of the same spelling.
  return convertToTraditional(text).replaceAll('隻讀', '只讀')
}

/** What the main process says, which speaks Simplified Chinese only, in the script of the interface. */
export const inScriptOf = (language: string, text: string) =>
  language === 'zh-TW' ? toTraditional(text) : text

// Two signs that no keyboard writes mark a value in a text until the text is shown.
const [START, END] = ['\uE0F0', '\uE0F1']
const VALUE = new RegExp(`(${START}[^${END}]*${END})`)

/** Tells a title or name that is filled into a text from the words of the interface. */
export const markValue = (value: unknown) => `${START}${value}${END}`

/** Shows the Simplified texts in Traditional characters. What people wrote themselves stays as they wrote it. */
export const traditionalChinesePlugin: PostProcessorModule = {
  type: 'postProcessor',
  name: 'traditionalChinese',
  process: (text: string, _key, _options, translator: { language: string }) => {
    if (typeof text !== 'string') return text
    const parts = text.split(VALUE)
    const isTraditional = translator.language === 'zh-TW'
    return parts
      .map((part) =>
        part.startsWith(START) ? part.slice(1, -1) : isTraditional ? toTraditional(part) : part,
      )
      .join('')
  },
}
