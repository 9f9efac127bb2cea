/*
 * Changes styles in the editor and checks them by what the browser computes for the words in the
 * hall's window. One program with one sample file serves all tests, and `look` reads the words
 * that are on the screen at that moment. Each test goes on from the item and the styles that the
 * one before it left.
 */
import { copyFile, mkdtemp, rm } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Operator } from './support/operator'
import type { OutputPage } from './support/output-page'
import { HALL, writeSampleProgram } from './support/sample-program'
import { Selvane } from './support/selvane'
import { StylePanel } from './support/style-panel'

const SOME_FONT = '@fontsource-variable/noto-sans-sc/files/noto-sans-sc-latin-wght-normal.woff2'

let folder: string
let app: Selvane
let operator: Operator
let panel: StylePanel
let hall: OutputPage

// The file is written before the start because the program opens it as an argument, and the output
// has to be open before `hall` can be found.
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-styling-'))
  const { file } = await writeSampleProgram(folder)
  app = await Selvane.startSignedIn({ args: [file] })
  operator = await Operator.sitsDownAt(app)
  panel = new StylePanel(operator.editor)
  await operator.opensOutput('主堂', 'Hall')
  hall = await operator.output(HALL)
  await operator.choosesItem('脚前的灯')
  await operator.editor.getByRole('switch', { name: /^开启同步/ }).click()
})
afterAll(async () => {
  // The program goes first, so that nothing is using the folder when it is removed.
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

/** How the words look on the screen in the hall. */
const look = () =>
  hall.page.evaluate(() => {
    // Without words on the screen the answer is null, and a poll simply asks again.
    const words = document.querySelector('.current p')
    if (!words) return null
    const { letterSpacing, fontFamily, color } = getComputedStyle(words)
    // Only the first family counts, since fallbacks follow it. The browser gives a name with a
    // blank in quotes, as in `"Hymn Sans"`.
    return { letterSpacing, font: fontFamily.split(',')[0], color }
  })

test('the screens follow the hand on a slider, and one undo takes the whole movement back', async () => {
  await hall.shows({ header: '脚前的灯 1 / 3' })
  await panel.opens('文字')
  await expect.poll(() => panel.subject.textContent()).toBe('正在编辑 脚前的灯 的样式')
  const before = await look()
  await panel.drags('字间距', 60)
  await expect.poll(look).not.toMatchObject({ letterSpacing: before?.letterSpacing })
  // A drag passes through many values, yet one undo has to restore the look from before the first
  // of them.
  await operator.press('ControlOrMeta+z')
  await expect.poll(look).toEqual(before)
})

test('an imported font is drawn here and in the hall', async () => {
  const file = join(folder, 'Hymn-Sans.woff2')
  // The copy gets a new name, and the panel is expected to offer `Hymn-Sans.woff2` as `Hymn Sans`.
  await copyFile(createRequire(import.meta.url).resolve(SOME_FONT), file)
  await app.answerDialogs({ filePaths: [file] })
  await panel.importsFont()
  await panel.choosesFont('Hymn Sans')
  await expect.poll(look).toMatchObject({ font: '"Hymn Sans"' })
  // The computed family is the requested name even if the font failed to load. So each window is
  // also asked whether it has really loaded it.
  for (const page of [operator.editor, hall.page]) {
    const isLoaded = () =>
      page.evaluate(() =>
        [...document.fonts].some(({ family, status }) => /Hymn Sans/.test(family) && status === 'loaded'),
      )
    await expect.poll(isLoaded).toBe(true)
  }
  await panel.resets('重置文字')
  await expect.poll(look).not.toMatchObject({ font: '"Hymn Sans"' })
})

test('a design that was left open ends with its song', async () => {
  await panel.designsSection('你是灯')
  await expect.poll(() => panel.subject.textContent()).toBe('分项样式 - 第 3 项')
  // Choosing another item ends the design of the section. Back at the song, the panel must speak
  // of the whole song again.
  await operator.item('欢迎').click()
  await expect.poll(() => panel.subject.textContent()).toBe('正在编辑 欢迎 的样式')
  await operator.item('脚前的灯').click()
  await expect.poll(() => panel.subject.textContent()).toBe('正在编辑 脚前的灯 的样式')
})

test('a section keeps its own look beside the others', async () => {
  const before = await look()
  await panel.designsSection('你是灯')
  await expect.poll(() => panel.subject.textContent()).toBe('分项样式 - 第 3 项')
  await panel.opens('文字')
  await panel.types('字间距', '15')
  await panel.finishesSection()
  // The first section is on the screen, so the 15 of the third must not show yet. Two presses then
  // lead from 1 to 3.
  await expect.poll(look).toEqual(before)
  await operator.press('ArrowDown', 'ArrowDown')
  await expect.poll(look).toMatchObject({ letterSpacing: '15px' })
})
