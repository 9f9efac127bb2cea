// How soon a key press is seen in a long manuscript, and its pages after it.
import type { Page } from 'playwright-core'
import { EditorPage } from '../../tests/support/editor-page'
import { Selvane } from '../../tests/support/selvane'
import { SermonPage } from '../../tests/support/sermon-page'
import { setup } from '../../tests/support/sign-in-once'
import { amount, type BenchRow, median } from './figures'

const KEYS = amount(120, 3)
/**
 * These first keys are typed and timed like the others, but their times are dropped.
 */
const WARM_UP = amount(20, 0)
const PARAGRAPH =
  '所以，认罪不是丢脸，是开灯。灯刚亮的时候，先看见的是满地的灰尘；再等一会儿，就看见那位一直站在门口等你的。'

/** Headings, quotations, points and prose in the measure of a real sermon. */
function writeManuscript(length: number): string {
  const parts = ['---\ntitle: 在光中行走\n---\n']
  // Whole parts are added until the joined text is long enough, so it ends up somewhat longer than
  // asked for: 400 characters take two parts, about 430 characters with the front matter. The
  // numbered headings matter, because timePages looks for the first one.
  for (let part = 1; parts.join('\n\n').length < length; part++) {
    parts.push(
      `# 第 ${part} 点`,
      '> 约翰福音 3:16\n>\n> 神爱世人',
      PARAGRAPH,
      `- ${PARAGRAPH}\n- 光\n- 盐`,
      PARAGRAPH,
    )
  }
  return parts.join('\n\n')
}

/**
 * Declared with var, since only that makes them known as properties of globalThis. The values live
 * in the page; the functions here that run there share them between separate calls of evaluate.
 */
declare global {
  var keyTimes: number[]
  var pagesAfter: number | undefined
}

export async function benchSermon(): Promise<BenchRow[]> {
  const forget = await setup()
  const program = await Selvane.startSignedIn()
  try {
    const editor = await EditorPage.of(program)
    await editor.page.getByRole('tab', { name: '讲章', exact: true }).click()
    await editor.page.getByRole('button', { name: '写讲章' }).click()
    const writer = await SermonPage.of(program)

    // Runs twice in the same program, first with the short manuscript and then with the long one.
    // The answer to the file dialog has to be ready before opensFile asks for it.
    const measure = async (length: number) => {
      await program.answerDialogs({
        filePaths: [await program.writeFile(`${length}.md`, writeManuscript(length))],
      })
      await writer.opensFile()
      await writer.page.getByRole('tab', { name: '投影' }).click()
      // The caret goes into the first paragraph of prose, so nearly the whole manuscript lies
      // behind the typed letters.
      await writer.text.getByText('所以').first().click()
      await writer.page.evaluate(watchKeys)
      for (let key = 0; key < WARM_UP + KEYS; key++) {
        await writer.page.keyboard.press('a')
        // Nobody types the next letter before this one is seen.
        await writer.page.waitForFunction((seen) => keyTimes.length > seen, key)
      }
      const times = await writer.page.evaluate(() => keyTimes)
      // The key times were fetched before timePages presses End and another letter, which the
      // listener in the page would note as well.
      return { times: times.slice(WARM_UP), pages: await timePages(writer.page) }
    }
    const short = await measure(400)
    const long = await measure(20_000)
    return [
      {
        what: 'a key in a sermon of 20,000 characters, seen',
        ours: `${median(long.times).toFixed(1)} ms, at most ${Math.max(...long.times).toFixed(0)} ms`,
        yardstick: `of 400 characters ${median(short.times).toFixed(1)} ms`,
        aim: 'median 16 ms, never later than 50 ms',
      },
      {
        what: 'the pages after a pause of 300 ms',
        ours: `${long.pages.toFixed(0)} ms`,
        yardstick: `of 400 characters ${short.pages.toFixed(0)} ms`,
        aim: 'at most 300 ms',
      },
    ]
  } finally {
    await program.dispose()
    forget()
  }
}

/** Runs in the page: notes for each key the time until the picture that shows it. */
function watchKeys(): void {
  globalThis.keyTimes = []
  // A callback of requestAnimationFrame still runs before its frame is painted. A message posted
  // from there arrives as a task of its own afterwards, so the time includes the painting.
  const { port1, port2 } = new MessageChannel()
  let pressedAt = 0
  port1.onmessage = () => keyTimes.push(performance.now() - pressedAt)
  // Listens in the capture phase, so the clock starts before the editor's own handlers on the text
  // do their work.
  addEventListener(
    'keydown',
    () => {
      pressedAt = performance.now()
      requestAnimationFrame(() => port2.postMessage(''))
    },
    true,
  )
}

/** How long after its pause a changed heading stands on its page. */
async function timePages(page: Page): Promise<number> {
  // The caret is put at the end of the first heading, so the "b" pressed below turns it into "第 1
  // 点b", a text that the preview can't have shown before.
  await page.getByRole('textbox', { name: '讲章内容' }).getByText('第 1 点').click()
  await page.keyboard.press('End')
  await page.evaluate(() => {
    let pressedAt = 0
    const notePress = () => {
      pressedAt = performance.now()
    }
    addEventListener('keydown', notePress, true)
    // The second manuscript is measured in the same page. Without this the wait below would end at
    // once with the number left by the first.
    globalThis.pagesAfter = undefined
    new MutationObserver(() => {
      const pages = document.querySelector('[aria-label="投影预览"]')
      // The first sighting counts and later changes leave it alone. The pause of 300 ms is taken
      // off: a heading that appears 420 ms after the key gives 120.
      if (pages?.textContent?.includes('第 1 点b'))
        globalThis.pagesAfter ??= performance.now() - pressedAt - 300
    }).observe(document.body, { subtree: true, childList: true, characterData: true })
  })
  await page.keyboard.press('b')
  // Undefined keeps this waiting until the observer has stored a number.
  const after = await page.waitForFunction(() => globalThis.pagesAfter)
  return (await after.jsonValue()) as number
}
