/*
 * Runs one signed-in app on a small good service, then opens one odd file per seed, which combine
 * derives from that service. After each odd file the good one is opened again, and its first page
 * has to reach the hall window. A mark left on both pages in the setup tells whether either was
 * loaded anew meanwhile. All seeds share the same app and the same two windows, so trouble from
 * one file shows up in that seed or a later one.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { DEFAULT_STYLE } from '../bridge/records/defaults'
import type { ProgramDocument } from '../bridge/records/program'
import { combine } from '../scripts/torture/combinations'
import { Dice } from '../scripts/torture/dice'
import { EditorPage } from './support/editor-page'
import { OutputPage } from './support/output-page'
import { Selvane } from './support/selvane'
import { writePackage } from './support/write-package'

let folder: string
let app: Selvane
let editor: EditorPage
let hall: OutputPage
const at = (name: string) => join(folder, name)

const SERVICE: ProgramDocument = {
  program: [
    { type: 'announcement', id: 'notice', title: '报告', content: '平安' },
    { type: 'lyrics', id: 'song', title: '奇异恩典', sections: ['一', '二'], currentSection: 0 },
    {
      ...{ type: 'sermon', id: 'sermon', title: '讲章', manuscript: '# 光', currentProjectionIndex: 0 },
      projectionSlides: [{ id: 'light', projectionType: 'points', title: '光', items: ['一', '二'] }],
    },
  ],
  defaultStyle: DEFAULT_STYLE,
  profiles: [],
  displayAssignments: {},
}

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-odd-'))
  await writePackage(at('good.qz'), { 'manifest.json': JSON.stringify(SERVICE) })
  app = await Selvane.startSignedIn({ args: [at('good.qz')] })
  editor = await EditorPage.of(app)
  await editor.press('F5')
  hall = new OutputPage(await app.window('projector'))
  await hall.settled()
  for (const { page } of [editor, hall]) {
    // What is set on globalThis goes when a page is loaded again, so the mark lasts just as long
    // as the document it was put in.
    await page.evaluate(() => Object.assign(globalThis, { isTheSamePage: true }))
  }
})
afterAll(async () => {
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

/** A page that stands still for long is begun anew by the program. */
test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'no field of a file holds anybody up, whatever is in it (%i)',
  async (seed) => {
    const file = `${seed}.qz`
    await writePackage(at(file), { 'manifest.json': JSON.stringify(combine(SERVICE, new Dice(seed))) })
    await editor.opens(at(file))
    await editor.isDoneWithFile()
    // Nothing is awaited between these keys, as nobody can say which page an odd file would show.
    // What counts is that the good file still works afterwards.
    for (const key of ['F6', 'ArrowDown', 'End', 'Home']) await editor.page.keyboard.press(key)
    await editor.opens(at('good.qz'))
    await expect.poll(async () => (await editor.state()).file).toBe('good.qz')
    // The keys above may have left the hall dark or on any page. Home and F6 bring back the first
    // item, whose title and content make the two lines expected next.
    await editor.press('Home', 'F6')
    await hall.shows({ text: '报告\n平安' })
    for (const { page } of [editor, hall])
      expect(await page.evaluate(() => 'isTheSamePage' in globalThis)).toBe(true)
  },
)
