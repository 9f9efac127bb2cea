/*
 * Gathers Bible passages in the editor's scripture picker, by keys, by typed references and by
 * word search, and checks the item that comes of them in the programme and its preview. The first
 * three tests share one signed-in app and run in order, since the second edits the item that the
 * first added. The last one works with an app of its own, because it restarts it to see what is
 * remembered.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Operator } from './support/operator'
import { ScripturePicker } from './support/scripture-picker'
import { Selvane } from './support/selvane'

let app: Selvane

beforeAll(async () => {
  app = await Selvane.startSignedIn()
})
afterAll(() => app?.dispose())

test('the reader’s passages are found by typing, by reference and by their words', async () => {
  const picker = new ScripturePicker(await app.editor())
  await picker.opensWithKeys()
  // The letters are the pinyin initials of 约翰福音. Enter closes book, chapter and verses in turn, so
  // the keys come out as 约翰福音 3:16-18.
  await picker.types('yhfy', 'Enter', '3', 'Enter', '16-18', 'Enter', 'Control+Enter')
  await expect.poll(() => picker.gathered()).toEqual(['约翰福音 3:16-18'])
  // Seen before it is added.
  const preview = picker.editor.getByRole('article', { name: /^预览/ })
  await preview.getByText('神爱世人').first().waitFor()

  // Traditional characters and a full-width semicolon are understood. Psalm 23 without verses
  // becomes 1-6, while 3 John has no verse 16, so that reference adds nothing to the list.
  await picker.typesReferences('詩 23；約三 1:16\n')
  await expect.poll(() => picker.gathered()).toEqual(['约翰福音 3:16-18', '诗篇 23:1-6'])

  await picker.opens()
  await picker.searches('恒久忍耐')
  await picker.opensHit('林前 13:4')
  await picker.takesVerse(7)
  await picker.confirms()
  // Verse 7 joins the hit on verse 4 as a separate verse, not as the range 4-7.
  await expect.poll(async () => (await picker.gathered()).at(-1)).toBe('哥林多前书 13:4,7')

  await picker.addsToProgram()
  const operator = await Operator.sitsDownAt(app)
  await operator.item('约翰福音 3:16-18 等 3 段').waitFor()
})

test('an item is changed in place', async () => {
  const picker = new ScripturePicker(await app.editor())
  const operator = await Operator.sitsDownAt(app)
  await operator.startsEditing('约翰福音 3:16-18')
  await picker.removes('诗篇 23:1-6')
  await picker.rewrites('约翰福音 3:16-18', '神爱世人')
  await picker.saves()
  await operator.item('约翰福音 3:16-18 等 2 段').waitFor()
  const preview = picker.editor.getByRole('article', { name: /^预览/ })
  // Matched exactly, because the verse as it was before also begins with these words and would
  // pass without the rewrite.
  await preview.getByText('神爱世人', { exact: true }).first().waitFor()
  await expect.poll(() => preview.getByText('诗 23').count()).toBe(0)
})

test('each passage names the version of its words, whichever is chosen afterwards', async () => {
  const picker = new ScripturePicker(await app.editor())
  await picker.typesReferences('约 3:16; Rom 8:28 KJV')
  const versions = ['和合本（简体）', 'King James Version']
  await expect.poll(() => picker.versions()).toEqual(versions)
  await picker.choosesVersion('和合本（繁體）')
  expect(await picker.versions()).toEqual(versions)
  await picker.opens()
  // The version named in the query wins over the one just chosen, so the hit comes in as King
  // James.
  await picker.searches('John 3:17 KJV')
  await picker.opensHit('John 3:17')
  await picker.confirms()
  await expect.poll(() => picker.versions()).toEqual([...versions, 'King James Version'])
  await picker.removes('John 3:17')

  await picker.addsToProgram()
  const operator = await Operator.sitsDownAt(app)
  await operator.item('约翰福音 3:16 等 2 段').waitFor()
  const label = picker.editor.getByRole('article', { name: /^预览/ }).locator('.slide-title .bible-version')
  await expect.poll(() => label.textContent()).toBe('和合本（简体）')
  await operator.press('ArrowRight')
  await expect.poll(() => label.textContent()).toBe('King James Version')
})

test('a chosen Bible stays chosen after another card and the next start, and a verse deleted again is no lost work', async () => {
  // Nothing is left here that the next start would have to ask about.
  let fresh = await Selvane.startSignedIn()
  try {
    let picker = new ScripturePicker(await fresh.editor())
    await picker.choosesVersion('King James Version')
    await picker.editor.getByRole('tab', { name: '诗歌' }).click()
    await picker.editor.getByRole('tab', { name: '圣经' }).click()
    await picker.typesReferences('John 3:16')
    await picker.editor.getByText('For God so loved the world').first().waitFor()
    await picker.removes('John 3:16')
    await picker.editor.keyboard.press('Control+n')
    await picker.editor.getByText('流程单为空').waitFor()

    // Assigned to the same variable, so that the cleanup below stops the app that is running now.
    fresh = await fresh.restart()
    picker = new ScripturePicker(await fresh.editor())
    // The reference is in Chinese, so the English book name in the list must come from the
    // remembered version.
    await picker.typesReferences('约 3:16')
    expect(await picker.gathered()).toEqual(['John 3:16'])
    expect(await picker.editor.evaluate(() => workingCopy.listLeft())).toEqual([])
  } finally {
    await fresh.dispose()
  }
})
