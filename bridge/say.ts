import { SENTENCES } from './sentences'

export type SentenceCode = keyof typeof SENTENCES

/** Of sentences that nothing is filled into. */
type PlainCode = {
  [Code in SentenceCode]: [FieldsOfCode<Code>] extends [never] ? Code : never
}[SentenceCode]

/** What is said: a code to judge by, and what was filled in. Each reader gets the words of their own language. */
export interface Sentence {
  readonly code: SentenceCode
  readonly values?: Readonly<Record<string, Value>>
}

/** A name or number stays as it is, a sentence is put into words, and of a list each is named. */
type Value = string | number | Sentence | readonly Value[]

/** Words for people, as records and errors carry them. They are Chinese until a page puts them into its language. */
export interface Said {
  readonly message: string
  /** absent where somebody else has spoken: the system, or a server */
  readonly said?: Sentence
}

/** Another sentence, or an error, may be filled in as it is. */
export type Filling = string | number | Said | readonly Filling[]

type FieldsOf<Text> = Text extends `${string}{${infer Field}}${infer Rest}` ? Field | FieldsOf<Rest> : never
type FieldsOfCode<Code extends SentenceCode> = FieldsOf<(typeof SENTENCES)[Code][0]>

/** The compiler asks for exactly what the sentence has room for. */
export function say<Code extends SentenceCode>(
  code: Code,
  ...[fillings]: [FieldsOfCode<Code>] extends [never]
    ? []
    : [fillings: Readonly<Record<FieldsOfCode<Code>, Filling>>]
): Required<Said> {
  const values =
    fillings && Object.entries<Filling>(fillings).map(([field, given]) => [field, toValue(given)])
  const said: Sentence = { code, ...(values && { values: Object.fromEntries(values) }) }
  return { message: inWords(said), said }
}

function toValue(given: Filling): Value {
  if (typeof given !== 'object') return given
  if (isList(given)) return given.map(toValue)
  return given.said ?? given.message
}

/** A failure that every reader is told in their own language. Its code travels with it to the pages. */
export class KnownFailure extends Error {
  readonly said?: Sentence

  constructor({ message, said }: Said, options?: ErrorOptions) {
    super(message, options)
    this.said = said
  }
}

/** What anything that was thrown has to say, or else `silent`. */
export function describe(error: unknown, silent: PlainCode = 'unknown'): Said {
  const { message, said } = (error instanceof Error ? error : { message: String(error ?? '') }) as Said
  return message ? { message, ...(said && { said }) } : say(silent)
}

/** A failure as an answer: what can happen on any Sunday is a value that the caller has to look at. */
export interface Refused {
  readonly error: string
  readonly said?: Sentence
}

export const asAnswer = ({ message, said }: Said): Refused => ({ error: message, ...(said && { said }) })

/** A sentence as the message of a check, which can only be a text. */
export const told = (code: PlainCode): string => code

export const isPlainCode = (text: string): text is PlainCode =>
  isCode(text) && !SENTENCES[text].some((words) => words.includes('{'))

const isCode = (text: unknown): text is SentenceCode =>
  typeof text === 'string' && Object.hasOwn(SENTENCES, text)

/** A sentence that somebody else has sent, who may be a later version or not one of us; nothing of it is trusted. */
export function readSentence(sent: unknown): Sentence | undefined {
  const { code, values } = (sent ?? {}) as { readonly code?: unknown; readonly values?: unknown }
  if (!isCode(code)) return undefined
  const read = Object.entries(values ?? {}).map(([field, value]) => [
    field,
    typeof value === 'string' || typeof value === 'number' ? value : (readSentence(value) ?? ''),
  ])
  return { code, values: Object.fromEntries(read) }
}

/** Whether what has failed is told in words for people, and not in those of the system or a library. */
export const isTold = (source: unknown): boolean =>
  (source as { readonly said?: Sentence } | null | undefined)?.said !== undefined

/** Whether this is what an error, or a record that came over the bridge, says. */
export const says = (source: unknown, code: SentenceCode): boolean =>
  (source as { readonly said?: Sentence } | null | undefined)?.said?.code === code

const FIELD = /\{(\w+)\}/g

/** `adapt` gets the bare sentences, without what people wrote themselves. */
export function inWords(
  { code, values = {} }: Sentence,
  language: 'zh' | 'en' = 'zh',
  adapt = (text: string) => text,
): string {
  const [chinese, english] = SENTENCES[code]
  const name = (value: Value): string => {
    if (isList(value)) return value.map(name).join(language === 'zh' ? '、' : ', ')
    return typeof value === 'object' ? inWords(value, language, adapt) : String(value)
  }
  const text = adapt(language === 'zh' ? chinese : english)
  return text.replace(FIELD, (_field, field: string) => name(values[field] ?? ''))
}

/** `Array.isArray` doesn't know lists that are read-only. */
const isList = <Entry>(value: Entry | readonly Entry[]): value is readonly Entry[] => Array.isArray(value)
