import type { Said, Sentence } from '../../bridge/say'

/** Where records have the words that go with a sentence. */
const FIELDS = ['error', 'message', 'detail']

let putIntoWords: ((said: Said) => string) | undefined

/** Called by pages that have texts. The others, as the screens of a service, say nothing to anybody. */
export function speakWith(speaker: (said: Said) => string): void {
  putIntoWords = speaker
}

/** An operation of the bridge whose answers, events and failures say what they say in the language of this page. */
export const inPageLanguage =
  <Args extends unknown[], Answer>(operation: (...args: Args) => Answer) =>
  (...args: Args): Answer => {
    const answer = operation(...(args.map(withWords) as Args))
    if (!(answer instanceof Promise)) return answer
    const fail = (error: unknown) => {
      throw translate(error)
    }
    return answer.then(translate, fail) as Answer
  }

/** What hears events. */
const withWords = (argument: unknown) =>
  typeof argument === 'function' ? (...payload: unknown[]) => argument(...payload.map(translate)) : argument

function translate(answer: unknown): unknown {
  if (!putIntoWords || typeof answer !== 'object' || answer === null) return answer
  if (answer instanceof Error) {
    answer.message = putIntoWords(answer)
    return answer
  }
  const field = FIELDS.find((name) => name in answer)
  if (!field || !('said' in answer)) return answer
  const record = answer as Readonly<Record<string, string>> & { readonly said?: Sentence }
  return { ...record, [field]: putIntoWords({ message: record[field], said: record.said }) }
}
