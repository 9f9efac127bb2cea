/*
 * Turns quotations in Markdown into pages with generateSlidesFromDoc, lets resolveProjectionVerses
 * put the Bible's words on them, and compares what the wall would show. `church` is stubbed before
 * each test and answers from the shared `versions`, where a chapter has only verses 16 and 17.
 * `render` reduces the verse pages to plain strings, with “[16]” for a verse number and the
 * reference below the words. The test of another choice reads the version from verseRef instead.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { BibleVerseQuery } from '../../bridge/records'
import type { SermonProjectionSlide } from '../../bridge/records/program'
import { describeVerses } from '../program/sermon'
import { chooseVersion } from '../scripture/own-version'
import { readMarkdown } from '../sermon/blocks/markdown/read'
import { schema } from '../sermon/blocks/schema'
import { generateSlidesFromDoc } from './document-pages'
import { resolveProjectionVerses } from './verse-pages'

const LOVE = '神爱世人，甚至将他的独生子赐给他们'

/** Two verses of every chapter are enough. */
const versions = [
  {
    id: 'CUVSO',
    name: '和合本（简体）',
    language: 'zh',
    john: '约翰福音',
    luke: '路加福音',
    words: [LOVE, '因为神差他的儿子'],
  },
  {
    id: 'CUVTO',
    name: '和合本（繁體）',
    language: 'zh-Hant',
    john: '約翰福音',
    luke: '路加福音',
    words: ['神愛世人，甚至將他的獨生子賜給他們', '因為神差他的兒子'],
  },
  {
    id: 'KJV',
    name: 'King James Version',
    language: 'en',
    john: 'John',
    luke: 'Luke',
    words: ['For God so loved', 'For God sent not'],
  },
]

beforeEach(() => {
  const find = (version: string) => versions.find(({ id }) => id === version)!
  vi.stubGlobal('church', {
    getBibleVersions: async () => versions.map((version) => ({ ...version, downloaded: true })),
    getBibleBooks: async (version: string) => [
      { BookNumber: 42, BookName: find(version).luke, BookAbbName: find(version).luke, ChapterCount: 24 },
      { BookNumber: 43, BookName: find(version).john, BookAbbName: find(version).john, ChapterCount: 21 },
    ],
    getBibleVerses: async ({ version, book, verseStart, verseEnd }: BibleVerseQuery) => {
      const { john, luke, words } = find(version)
      // A version knows a book only by its own full name. For “約” the first answer is empty, which
      // makes findPassage look the name up in getBibleBooks and ask again with “約翰福音”.
      if (book !== john && book !== luke) return []
      return words
        .map((Scripture, index) => ({ Verse: 16 + index, Scripture }))
        .filter(({ Verse }) => Verse >= verseStart && Verse <= verseEnd)
    },
  })
  // Vitest runs a function that beforeEach returns once the test is over.
  return () => vi.unstubAllGlobals()
})

const render = async (body: string) => {
  const pages = generateSlidesFromDoc(readMarkdown(body, schema), { title: '' })
  const resolved = await resolveProjectionVerses(pages)
  return resolved
    .filter(({ projectionType }) => projectionType === 'verse')
    .map(({ content, title, verseRef }) => {
      // A page without words of its own is shown by its title. Verse numbers in the markup become
      // “[16]”, so they differ from a “16.” that the preacher typed.
      const words = (content ?? title ?? '').replace(/<sup[^>]*>(\d+)<\/sup>/g, '[$1]')
      return verseRef && words !== describeVerses(verseRef) ? `${words}\n${describeVerses(verseRef)}` : words
    })
}

const [TRADITIONAL, ENGLISH] = [versions[1].words[0], versions[2].words[0]]

// A row has a name, the quotation without its “> ”, and the expected pages in order. “[16]” marks
// a verse rendered with its number. The very words of a verse stay without one, unless the
// preacher wrote it: compareWords reads “16. ” as the verse's label, and the page is rendered
// anew. “3:17-4:16” makes two pages because no page spans two chapters.
test.each<[name: string, quotation: string, ...pages: string[]]>([
  ['a reference alone', '约翰福音 3:16', `[16]${LOVE}\n约翰福音 3:16`],
  ['one in Traditional', '約翰福音 3:16', `[16]${TRADITIONAL}\n約翰福音 3:16`],
  ['one in English', 'John 3:16', `[16]${ENGLISH}\nJohn 3:16`],
  ['a short name', '約 3:16', `[16]${TRADITIONAL}\n約 3:16`],
  ['a printed form', '约三16', `[16]${LOVE}\n约三16`],
  ['one in words', '约翰福音 三章 十六节', `[16]${LOVE}\n约翰福音 三章 十六节`],
  ['a version that is here', '约翰福音 3:16（和合本）', `[16]${LOVE}\n约翰福音 3:16（和合本）`],
  ['one in another language', '约翰福音 3:16 KJV', `[16]${ENGLISH}\n约翰福音 3:16 KJV`],
  ['a version that isn’t', 'John 3:16 NIV', 'John 3:16 NIV'],
  ['a verse that isn’t there', '约翰福音 3:99', '约翰福音 3:99'],
  [
    'several chapters',
    '约翰福音 3:17-4:16。',
    '[17]因为神差他的儿子\n约翰福音 3:17',
    `[16]${LOVE}\n约翰福音 4:16`,
  ],
  ['English words', 'John 3:16\nFor God so loved the world', 'For God so loved the world\nJohn 3:16'],
  [
    'words of another version',
    '约翰福音 3:16 新译本\n神爱世人，甚至把他的独生子',
    '神爱世人，甚至把他的独生子\n约翰福音 3:16 新译本',
  ],
  ['words of its own', '约翰福音 3:16\n神爱你！', '神爱你！\n约翰福音 3:16'],
  ['the very words', `约翰福音 3:16\n${LOVE}`, `${LOVE}\n约翰福音 3:16`],
  ['the very words with their numbers', `约翰福音 3:16\n16. ${LOVE}`, `[16]${LOVE}\n约翰福音 3:16`],
  [
    'the words of another version that is here',
    `路加福音 3:16-17\n16. ${TRADITIONAL} 17. ${versions[1].words[1]}`,
    `[16]${TRADITIONAL}\n[17]${versions[1].words[1]}\n路加福音 3:16-17`,
  ],
  ['other marks', `约翰福音 3:16\n${LOVE}……`, `${LOVE}……\n约翰福音 3:16`],
  [
    'lines as in a poem',
    '约翰福音 3:16\n神爱世人，\n甚至将他的独生子赐给他们',
    '神爱世人，\n甚至将他的独生子赐给他们\n约翰福音 3:16',
  ],
  ['half a verse', '约翰福音 3:16上', '约翰福音 3:16上'],
  ['half a verse with its words', '约翰福音 3:16a\n神爱世人', '约翰福音 3:16a\n神爱世人'],
  ['two references', '约 3:16；约 3:17', '约 3:16；约 3:17'],
  ['two references on two lines', '约翰福音 3:16\n约翰福音 3:17', '约翰福音 3:16\n约翰福音 3:17'],
  [
    'a sentence behind the reference',
    '约翰福音 3:16 告诉我们：神爱人\n每一个人',
    '约翰福音 3:16 告诉我们：神爱人\n每一个人',
  ],
  ['a sentence that ends like a place', '约翰福音三章十六节是最爱的一节', '约翰福音三章十六节是最爱的一节'],
  ['one that ends with a number', '约翰福音三章十六节 之 3', '约翰福音三章十六节 之 3'],
  ['a reference at the end', '神爱世人\n——约 3:16', '神爱世人\n——约 3:16'],
  ['a reference in brackets', '神爱世人（约 3:16）', '神爱世人（约 3:16）'],
  ['a list', '读经：\n- 约翰福音 3:16\n  1. 爱\n\n安静', '读经：\n• 约翰福音 3:16\n1. 爱\n安静'],
])('of a quotation with %s the wall shows every letter', async (_name, quotation, ...pages) => {
  // The m flag puts “> ” before each line, also an empty one, so the whole text stays one
  // quotation.
  const body = quotation.replace(/^/gm, '> ')
  expect(await render(body)).toEqual(pages)
})

test('of a thousand random quotations only a reference alone gets other words than its own', async () => {
  // A fixed seed gives the same quotations in each run, so a failure can be repeated. The first
  // pick makes it 48271, and 48271 % 4 is 3, which takes “路”.
  let seed = 1
  const pick = (pieces: readonly string[]) => {
    seed = (seed * 48271) % 2147483647
    return pieces[seed % pieces.length]
  }
  const places = ['3:16', '3：16－17', '三16', '3章16节', '三章十六节', '第三章第十六节', '3.16', '3:16-4:17']
  const tails = [
    '',
    '',
    '上',
    '；约 3:17',
    ' 告诉我们神爱世人',
    '说这是第一节',
    ' 之 3',
    ' NIV',
    '，18',
    ' ESV 2016',
  ]
  // Sorting leaves order aside, since a reference above the words ends up below them. A letter
  // lost, doubled or added from the Bible still makes a difference.
  const lettersOf = (text: string) => [...text.replace(/\s/g, '')].sort().join('')
  for (let count = 0; count < 1000; count++) {
    const reference = pick(['约翰福音', '約', 'John', '路']) + pick(['', ' ', '\u3000']) + pick(places)
    const [before, behind] = [pick(['', '', '', '经文：', '“', '读']), pick(tails)]
    const words = pick(['', '', '神爱世人', 'For God', '——约 3:16', '\n阿们'])
    // A reference alone gets the Bible's words, so its letters can't match.
    if (!before && !behind && !words) continue
    const quotation = `${before}${reference}${behind}\n${words}`
    const pages = await render(quotation.replace(/^/gm, '> '))
    expect(lettersOf(pages.join('')), quotation).toBe(lettersOf(quotation))
  }
})

// “路加福音” doesn't tell the script, so readLanguages goes by the pages that are no quotations, here
// the heading with “愛” or “爱”.
test('a book that both scripts write alike is quoted in the script of the sermon', async () => {
  const quotation = '> 路加福音 3:16'
  expect(await render(`# 神愛我們\n\n${quotation}`)).toEqual([`[16]${TRADITIONAL}\n路加福音 3:16`])
  expect(await render(`# 神爱我们\n\n${quotation}`)).toEqual([`[16]${LOVE}\n路加福音 3:16`])
})

test('another choice of the Bible counts for new quotations, and changes none that stand already', async () => {
  versions.push({
    ...versions[2],
    id: 'WEB',
    name: 'World English Bible',
    words: ['For God loved so', 'For God'],
  })
  const make = (body: string, earlier?: readonly SermonProjectionSlide[]) => {
    const pages = generateSlidesFromDoc(readMarkdown(body, schema), { title: '' })
    // With a new Map nothing looked up before is reused; only `earlier` can carry a version over.
    return resolveProjectionVerses(pages, new Map(), earlier)
  }
  const readVersions = (pages: readonly SermonProjectionSlide[]) =>
    pages.flatMap(({ verseRef }) => verseRef?.versionId ?? [])
  const saved = await make('> John 3:16\n\n> 约翰福音 3:16\n\n> John 3:17 WEB')
  expect(readVersions(saved)).toEqual(['KJV', 'CUVSO', 'WEB'])

  chooseVersion('WEB')
  const more = '> John 3:16\n\n> 约翰福音 3:16\n\n> John 3:17\n\n> 路加福音 3:16'
  // The saved pages have John 3:16 in KJV and in CUVSO, and each reference keeps the one that
  // suits its language. John 3:17 was saved with WEB named in it, which isn't carried over; it
  // gets WEB now as the chosen version.
  expect(readVersions(await make(more, saved))).toEqual(['KJV', 'CUVSO', 'WEB', 'CUVSO'])
  expect(readVersions(await make(more))).toEqual(['WEB', 'CUVSO', 'WEB', 'CUVSO'])
  versions.pop()
})

test('a quotation without end stays what it is, and holds up nobody', async () => {
  // “一” is both a letter and a numeral, so several parts of the patterns could match it in a great
  // many ways. readQuotedReference turns away a line of more than 60 characters before it tries
  // them.
  const endless = '一'.repeat(15_000)
  expect(await render(Array(10).fill(`> ${endless}`).join('\n\n'))).toEqual(Array(10).fill(endless))
})
