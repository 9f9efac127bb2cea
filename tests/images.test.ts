/*
 * Puts a set of photos together in the editor, by dialog, drop and paste, sorts it by mouse and by
 * keyboard, and follows it page by page on the hall output. The tests build on each other: the
 * second one rearranges the item that the first has added to the program. Since photos are
 * addressed by their position in the row, a position means another photo after each move.
 */
import { copyFile, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { resourcesFolder } from '../main/page-locations'
import { dropFiles } from './support/drop-files'
import { EditorPage } from './support/editor-page'
import { letGo } from './support/let-go'
import { chooseFromMenu } from './support/menu'
import { Operator } from './support/operator'
import type { OutputPage } from './support/output-page'
import { HALL, writeSampleProgram } from './support/sample-program'
import { Selvane } from './support/selvane'

/**
 * Name in the test folder, then name of the picture in the app's resources. One name has a space,
 * a number sign and a Chinese character, which need escaping wherever a file name becomes part of
 * an address.
 */
const PHOTOS = { 'lake.jpg': 'still-water', 'forest.jpg': 'misty-forest', '山 #1.jpg': 'dawn-ridges' }

let folder: string
let app: Selvane
let operator: Operator
let editor: EditorPage
let hall: OutputPage
const at = (name: string) => join(folder, name)
const button = (name: string | RegExp) => editor.page.getByRole('button', { name, exact: true })
/** The picture in the row, not its tick. */
const thumbnail = (position: number) => button(`图片 ${position}`).first()

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-images-'))
  for (const [name, source] of Object.entries(PHOTOS)) {
    await copyFile(join(resourcesFolder, 'image', `${source}.jpg`), at(name))
  }
  app = await Selvane.startSignedIn({ args: [(await writeSampleProgram(folder)).file] })
  operator = await Operator.sitsDownAt(app)
  editor = await EditorPage.of(app)
  await operator.opensOutput('主堂', 'Hall')
  hall = await operator.output(HALL)
})
afterAll(async () => {
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

/** Pastes a picture as a program for screenshots leaves it in the clipboard. */
async function pastes(file: string): Promise<void> {
  const picture = (await readFile(file)).toString('base64')
  // Only values that can be serialised get into the page, so the picture travels as base64 and is
  // turned back into bytes there, one for each character that atob returns.
  await editor.page.evaluate((base64) => {
    const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))
    const clipboardData = new DataTransfer()
    // The file name comes from the clipboard and not from the source, so this photo is later
    // recognised on the wall by "image_" and ".png".
    clipboardData.items.add(new File([bytes], 'image.png', { type: 'image/png' }))
    document.body.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    )
  }, picture)
}

/** Whether a photo has made room for the one that is being dragged; on a busy computer that takes a moment. */
const hasStoodAside = (position: number) =>
  thumbnail(position).evaluate((photo) =>
    /translate\((?!0px)/.test(photo.parentElement?.style.transform ?? ''),
  )

/** Where photos stand, once their row has come to rest: it rolls to the newest one. */
async function findPlaces(...positions: number[]) {
  // A trial click does all the waiting of a real one, until the photo is in view and stands still,
  // but doesn't press. Positions measured during the rolling would send the mouse to the wrong
  // place.
  for (const position of positions) await thumbnail(position).click({ trial: true })
  return Promise.all(positions.map((position) => thumbnail(position).boundingBox()))
}

async function drags(from: number, to: number): Promise<void> {
  const { mouse } = editor.page
  const [start, end] = await findPlaces(from, to)
  await mouse.move(start!.x + 30, start!.y + 24)
  await mouse.down()
  await mouse.move(end!.x + 34, end!.y + 24, { steps: 6 })
  // Letting go before the neighbour has moved could drop the photo where it came from.
  await expect.poll(() => hasStoodAside(to)).toBe(true)
  await letGo(editor.page)
}

/** Holds a photo at the end of the row, which must not grow after it, and gives up. */
async function holdsAtTheEdge(position: number): Promise<void> {
  const { mouse } = editor.page
  // The ancestor axis counts outwards from the photo, so last() is the outermost element with that
  // attribute.
  const row = thumbnail(position).locator('xpath=ancestor::*[@data-dragging][last()]')
  const length = () => row.evaluate((element) => element.scrollWidth)
  const [start] = await findPlaces(position)
  const [box, before] = [await row.boundingBox(), await length()]
  await mouse.move(start!.x + 30, start!.y + 24)
  await mouse.down()
  await mouse.move(box!.x + box!.width - 2, start!.y + 24, { steps: 6 })
  // The copy under the pointer shows that the drag has begun. Measured earlier, the row would have
  // its old length in any case.
  await editor.page.locator('body > * > [inert] img').first().waitFor()
  expect(await length()).toBe(before)
  await mouse.move(start!.x + 30, start!.y + 24, { steps: 6 })
  // Back at its own place, the photo is let go only after its neighbour has returned, so the order
  // stays as it was for the drag that follows.
  await expect.poll(() => hasStoodAside(position + 1)).toBe(false)
  await letGo(editor.page)
}

test('photos chosen, dropped and pasted become one set, in the operator’s order', async () => {
  await editor.page.getByRole('tab', { name: '图片', exact: true }).first().click()
  await app.answerDialogs({ filePaths: [at('山 #1.jpg')] })
  await button('选择图片').click()
  await editor.hears('已添加 1 张图片')
  await dropFiles(thumbnail(1), [at('lake.jpg'), at('forest.jpg')])
  await editor.hears('已添加 2 张图片')
  await pastes(join(resourcesFolder, 'image', 'candlelight.jpg'))
  await editor.hears('已粘贴 1 张图片')

  await holdsAtTheEdge(1)
  // The row is 山, lake, forest, pasted. Moving 1 to 3 gives lake, forest, 山, pasted; then the
  // fourth is ticked and moved to the front, which gives the order that is checked on the wall
  // below.
  await drags(1, 3)
  await thumbnail(4).click({ modifiers: ['ControlOrMeta'] })
  await button('移到最前').click()
  await button('添加到流程单').click()

  await operator.choosesItem('山 #1')
  for (const page of [/^image_.*\.png$/, /^lake_/, /^forest_/, /^山 #1_/]) {
    await hall.shows({ page: expect.stringMatching(page) })
    // The name of the page would be right even if its picture had failed to load, so that is asked
    // separately.
    expect(await hall.hasBrokenPictures()).toBe(false)
    await operator.press('ArrowRight')
  }
})

test('the keyboard alone finds a photo and puts it in another place, while people go on seeing theirs', async () => {
  await operator.startsEditing('山 #1')
  // Whatever the mouse has focused would give the focus up again.
  await operator.press('Tab')
  await thumbnail(4).focus()
  // From photo 4 the focus goes to photo 2, the lake, which is then moved one place to the right.
  // The row becomes pasted, forest, lake, 山, and so one step back from 山 finds the lake where the
  // forest was.
  await operator.press('ArrowLeft', 'ArrowLeft')
  await button('右移').press('Enter')
  await button('完成修改').press('Enter')
  await operator.choosesItem('山 #1')
  await hall.shows({ page: expect.stringMatching(/^山 #1_/) })
  await operator.press('ArrowLeft')
  await hall.shows({ page: expect.stringMatching(/^lake_/) })
})

test('a photo that is damaged or has gone is reported before anybody sees an empty screen', async () => {
  await operator.startsEditing('短宣照片')
  await writeFile(at('坏了.png'), 'no picture')
  await app.answerDialogs({ filePaths: [at('坏了.png')] })
  await button('操作').first().click()
  await chooseFromMenu(editor.page, '以外部引用方式添加')
  // The message appears while the form is still open, before the photo is part of anything that
  // could be shown.
  await editor.page.getByRole('region', { name: '1 张图片无法显示' }).getByText('坏了.png').waitFor()
  await operator.press('Escape')
  // Escape leaves the form without finishing the change, and the test ends only when the form has
  // closed.
  await expect.poll(() => operator.isEditing()).toBe(false)
})
