/*
 * Exercises the font modules together on real files in a test folder, while the shell, the search
 * path and fetch are replaced. Imports, favourites and downloads all leave their state in the user
 * data folder, so that folder is emptied before each test and the stubs are undone after it. The
 * tests then compare what the lists report with the files that are really there.
 */
import { existsSync } from 'node:fs'
import { chmod, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { delimiter } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setUpTestFolder } from '../programs/programme.fixture'
import { deleteCustomFont, importCustomFont } from './custom-fonts'
import {
  getCustomFontFaces,
  getCustomFonts,
  getGoogleFonts,
  getSystemFonts,
  setFontFavorite,
} from './font-service'
import { detectCategory } from './font-tables'
import { downloadGoogleFont } from './web-fonts'

vi.mock('../../shell', () => ({ app: {}, dialog: {} }))
const { at, media } = setUpTestFolder()

/** As far as the program looks into it. */
async function font(name: string): Promise<string> {
  const file = await media(name)
  // The name behind the signature makes the files differ, so comparing bytes shows which one was
  // copied.
  await writeFile(file, `OTTO\0${name}`)
  return file
}

beforeEach(async () => {
  await rm(at('user-data'), { recursive: true, force: true })
  // Some tests create entries directly inside this folder without creating its parents, so it has
  // to exist.
  await mkdir(at('user-data'))
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
})

test.skipIf(process.platform === 'win32')('installed fonts stand behind the well-known ones', async () => {
  await media('bin/fc-list')
  // Covers a hyphen behind a backslash, a comma inside a name, a second name for the same family
  // and a family listed twice. The line for Liberation has to give "Liberation-Sans", and the one
  // with A has to give "A,B".
  const lines = ['arial', 'Liberation\\-Sans,Liberation', 'A\\,B,C', 'MingLiU\\-ExtB', 'NSimSun', 'NSimSun']
  await writeFile(at('bin', 'fc-list'), `#!/bin/sh\ncat <<'END'\n${lines.join('\n')}\nEND\n`)
  await chmod(at('bin', 'fc-list'), 0o755)
  // The script's folder goes first so that it is found before a real fc-list; the rest of the path
  // stays because the script needs cat.
  vi.stubEnv('PATH', `${at('bin')}${delimiter}${process.env.PATH}`)
  setFontFavorite('ARIAL', true)

  const fonts = await getSystemFonts()
  // The installed "arial" only marks the built-in Arial as available and isn't listed a second
  // time. The two NSimSun lines become one entry.
  expect(fonts.filter((font) => font.available).map(({ label, source }) => `${label} ${source}`)).toEqual([
    'Arial builtin',
    'A,B system',
    'Liberation-Sans system',
    '細明體-ExtB (MingLiU-ExtB) system',
    '新宋体 (NSimSun) system',
  ])
  // 25 Chinese and 17 western families, listed whether installed or not.
  expect(fonts.filter((font) => font.source === 'builtin')).toHaveLength(42)
  expect(fonts.filter((font) => font.isFavorite).map((font) => font.family)).toEqual(['Arial'])
})

// The second name counts as Chinese by its characters, the first and third by a keyword. Keywords
// are compared with their case, so "simsun" doesn't match "SimSun".
test.each([
  ['Noto Sans', 'chinese'],
  ['站酷小薇', 'chinese'],
  ['Ma Shan Zheng', 'chinese'],
  ['simsun', 'english'],
  ['Georgia', 'english'],
])('%s is offered for %s text', (name, category) => expect(detectCategory(name)).toBe(category))

test('an imported font is copied, listed and drawn, until it is deleted', async () => {
  const file = await font("choir/O'Hara-Serif_Bold.OTF")
  const stored = at('user-data', 'fonts', "O'Hara-Serif_Bold.OTF")
  // An import that was cut short is no reason to refuse the font for ever.
  await mkdir(at('user-data', 'fonts'))
  await writeFile(stored, 'half')
  expect(await importCustomFont(file)).toMatchObject({
    success: true,
    font: { family: "O'Hara Serif Bold", source: 'custom', available: true, filePath: stored },
  })
  expect(await readFile(stored)).toEqual(await readFile(file))
  // Now the copy and its entry in the list both exist, and only the two together lead to a
  // refusal.
  expect(await importCustomFont(file)).toMatchObject({ success: false, error: '同名字体文件已存在' })
  const [rule, ...others] = await getCustomFontFaces()
  const address = `file:///${stored.replace("'", '%27')}`
  // The quote is escaped differently in the two places: as \27 and a blank within the family, as
  // %27 within the address. The version is cut off because it is the time of the import.
  expect([rule.replace(/\?v=\d+/, ''), others]).toEqual([
    `@font-face { font-family: 'O\\27 Hara Serif Bold'; src: url('${address}'); }`,
    [],
  ])

  // Deleting compares the family exactly, while favourites ignore case.
  expect(deleteCustomFont("o'hara serif bold")).toBe(false)
  expect(deleteCustomFont("O'Hara Serif Bold")).toBe(true)
  expect(existsSync(stored)).toBe(false)
  expect([getCustomFonts(), await getCustomFontFaces()]).toEqual([[], []])
  // It may come back in another version, and pages keep what they have read from an address.
  await importCustomFont(file)
  // Family and path are the same as before, so the rule can differ only in the version behind ?v=.
  expect(await getCustomFontFaces()).not.toContain(rule)
  deleteCustomFont("O'Hara Serif Bold")
})

test('fonts of one family go together, with all their files', async () => {
  // Hyphen and underscore both become blanks, so two different files end up as two entries of the
  // family "Hymn Serif".
  await importCustomFont(await font('a/Hymn-Serif.ttf'))
  await importCustomFont(await font('a/Hymn_Serif.ttf'))
  await rm(at('user-data', 'fonts', 'Hymn-Serif.ttf'))
  // An entry whose file has gone stays in the list as unavailable, but no rule is written for it.
  expect(getCustomFonts().map((font) => font.available)).toEqual([false, true])
  expect(await getCustomFontFaces()).toHaveLength(1)
  // Both entries go at once, and the file that is missing already doesn't stop the deletion.
  deleteCustomFont('Hymn Serif')
  expect(await readdir(at('user-data', 'fonts'))).toEqual([])
})

test('an import that fails leaves nothing behind', async () => {
  expect(await importCustomFont(await media('a/all.ttc'))).toMatchObject({
    error: '不支持的字体格式，请使用 .ttf, .otf, .woff 或 .woff2 文件',
  })
  expect(await importCustomFont(at('nowhere.ttf'))).toMatchObject({ success: false })
  // The page of a download, saved in the place of its font.
  expect(await importCustomFont(await media('a/page.ttf'))).toMatchObject({ error: '这不是字体文件' })
  // With a folder in the place of the list, the font can still be copied but the list can't be
  // updated, so the import has to remove its copy again.
  await mkdir(at('user-data', 'fonts.json'))
  expect(await importCustomFont(await font('a/new.ttf'))).toMatchObject({ success: false })
  expect(await readdir(at('user-data', 'fonts'))).toEqual([])
})

test('a family is a favourite once, however it is written', async () => {
  setFontFavorite('Lobster', true)
  setFontFavorite('LOBSTER', true)
  const stored = () => readFile(at('user-data', 'font-favorites.json'), 'utf8').then(JSON.parse)
  // The spelling that was stored first stays; the second call finds it regardless of case and adds
  // nothing.
  expect(await stored()).toEqual({ favorites: ['Lobster'] })
  expect(getGoogleFonts().filter((font) => font.isFavorite)).toHaveLength(1)
  setFontFavorite('lobster', false)
  expect(await stored()).toEqual({ favorites: [] })
})

/** Stands in for the stylesheet service; an address without an answer is a missing file. */
function serveWebFonts(answers: Readonly<Record<string, string>>): string[] {
  const asked: string[] = []
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    const { pathname, search } = new URL(address)
    // Only the request for the stylesheet sends this header, so the record tells it apart from
    // requests for font files.
    const browser = (options?.headers as Record<string, string>)?.['User-Agent'] ? ' as a browser' : ''
    asked.push(pathname + search + browser)
    const answer = answers[pathname]
    return new Response(answer ?? '', { status: answer === undefined ? 404 : 200 })
  })
  return asked
}

/**
 * The last link ends in "..", which is no plain file name: it has to be skipped without failing
 * the download.
 */
const STYLESHEET = `@font-face { src: url(https://files.test/s/a.woff2) format('woff2'); }
@font-face { src: url(https://files.test/s/b.woff2) format('woff2'); }
@font-face { src: url(https://files.test/s/..) format('woff2'); }`

test('a web font is used only when it is here as a whole', async () => {
  const isHere = () => getGoogleFonts().find((font) => font.family === 'Noto Sans SC')?.available
  // The second file answers 404, so no stylesheet is written, although a.woff2 is already stored.
  serveWebFonts({ '/css2': STYLESHEET, '/s/a.woff2': 'A' })
  expect(await downloadGoogleFont('Noto Sans SC')).toBe(false)
  expect([isHere(), await getCustomFontFaces()]).toEqual([false, []])

  // a.woff2 is no longer served. The download succeeds only because the copy from the first
  // attempt is used again.
  const asked = serveWebFonts({ '/css2': STYLESHEET, '/s/b.woff2': 'B' })
  expect(await downloadGoogleFont('Noto Sans SC')).toBe(true)
  expect(asked).toEqual(['/css2?family=Noto+Sans+SC:wght@400;700&display=swap as a browser', '/s/b.woff2'])
  expect(isHere()).toBe(true)
  const folder = at('user-data', 'fonts', 'google')
  expect((await readdir(folder)).sort()).toEqual(['Noto_Sans_SC.css', 'a.woff2', 'b.woff2'])
  const [sheet] = await getCustomFontFaces()
  // Links to stored files now point into the folder, while the skipped one keeps its web address.
  expect(sheet.match(/url\(.*?\)/g)).toEqual([
    `url(${folder}/a.woff2)`,
    `url(${folder}/b.woff2)`,
    'url(https://files.test/s/..)',
  ])
})

test('without a network, and for unknown families, nothing is downloaded', async () => {
  const fetchNothing = vi.fn().mockRejectedValue(new TypeError('fetch failed'))
  vi.stubGlobal('fetch', fetchNothing)
  expect(await downloadGoogleFont('Times')).toBe(false)
  // A family outside the table has no address, so the function returns before any request.
  expect(fetchNothing).not.toHaveBeenCalled()
  expect(await downloadGoogleFont('Lobster')).toBe(false)
  expect(getGoogleFonts().some((font) => font.available)).toBe(false)
})
