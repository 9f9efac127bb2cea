/// <reference path="../../bridge/characters.d.ts" />
import simplified from 'opencc-js/dict/STCharacters'
import traditional from 'opencc-js/dict/TSCharacters'

/** As the versions of the Bible name their languages. */
export type Language = 'en' | 'zh' | 'zh-Hant'

/** The letters that the other script writes in another form. */
const lettersOf = (table: string) =>
  new Set(
    table.split('|').flatMap((entry) => {
      const [letter, otherForm] = [...entry.replaceAll(' ', '')]
      return letter === otherForm ? [] : [letter]
    }),
  )
const simplifiedLetters = lettersOf(simplified)
const traditionalLetters = lettersOf(traditional)

/** What a text is written in. Nothing for Chinese that looks the same in both scripts, as “路加福音”. */
export function languageOf(text: string): Language | undefined {
  const letters = text.match(/\p{Script=Han}/gu)
  if (!letters) return 'en'
  const count = (known: ReadonlySet<string>) => letters.filter((letter) => known.has(letter)).length
  const difference = count(traditionalLetters) - count(simplifiedLetters)
  return difference === 0 ? undefined : difference > 0 ? 'zh-Hant' : 'zh'
}
