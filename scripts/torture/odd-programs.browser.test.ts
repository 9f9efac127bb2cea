/*
 * Checks the sanitiser in a real page: random mixtures of typed words go through it into
 * innerHTML, and the text the page then holds has to equal what was typed.
 */
import { expect, test } from 'vitest'
import { openWithModule } from '../../tests/support/real-page'
import { Dice } from './dice'
import { WORDS } from './odd-programs'

declare const subject: typeof import('../../renderer/slides/sanitise')

/** Formatting, and what no page can hold. */
const DRAWN_OTHERWISE = /^<\/?(?:b|p|script)>|^&.+;|[\r\0]/

test('whatever people type is drawn letter by letter', async () => {
  const { page, close } = await openWithModule(new URL('../../renderer/slides/sanitise.ts', import.meta.url))
  const words = WORDS.filter((word) => !DRAWN_OTHERWISE.test(word))
  const dice = new Dice(1)
  // The fixed seed gives the same 2000 lines in each run, every one of four words, joined by
  // nothing or by a space.
  const lines = Array.from({ length: 2000 }, () =>
    [1, 2, 3, 4].map(() => dice.pick(words)).join(dice.pick(['', ' '])),
  )
  const typed = [...lines, '<<Chorus>>', '<ann@example.org> '.repeat(900), '<b>'.repeat(5000)]
  const drawn = await page.evaluate(
    (typed) =>
      typed.map((line) => {
        const box = document.createElement('p')
        box.innerHTML = subject.sanitiseText(line)
        return box.textContent
      }),
    typed,
  )
  expect(drawn).toEqual(typed)
  await close()
})
