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
    // "t" has the forms of old dictionaries, which nobody writes. "tw" has today's and, unlike "twp", keeps the words.
    convertToTraditional = builtOnFirstUse('cn', 'tw')
    convertToSimplified = builtOnFirstUse('t', 'cn')
  })
  return loading
}

/** The "You" of a prayer. Churches write it alike in both scripts; dictionaries take it for an old word for a shrine. */
const YOU = '祢'

const exceptForYou = (text: string, convert: Convert) => text.split(YOU).map(convert).join(YOU)

/** Behind a verb, the sign for "to write" only says that something goes on, and is another one in Simplified. */
const GOING_ON = /(?<![显卓昭名原巨论专土编合新遗译拙所])著(?![名作者述称录])/g

export const toSimplified: Convert = (text) =>
  exceptForYou(text, (part) => convertToSimplified(part).replace(GOING_ON, '着'))

export const toTraditional: Convert = (text) =>
  exceptForYou(text, convertToTraditional)
    // The dictionary mistakes the "only" of "read-only" for the measure word of the same spelling.
    .replaceAll('隻讀', '只讀')
    // Whoever thirsts or gives something up in a song is taken for a worker or a house.
    .replaceAll('幹渴', '乾渴')
    .replace(/舍(?=什麼)|(?<=可)舍/g, '捨')
    // Correct in schools, and in hardly any printed text.
    .replaceAll('汙', '污')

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
