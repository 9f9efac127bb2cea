/*
 * Checks that a version named after a reference is split off, and that references are then read
 * with the books of that version. Both tests share a list in which WEB is not downloaded.
 */
import { expect, test, vi } from 'vitest'
import { readWritten, splitVersion } from './named-version'

const version = (id: string, name: string, downloaded = true) => ({ id, name, language: 'zh', downloaded })
const VERSIONS = [
  version('CUVSO', '和合本（简体）'),
  version('CUVTO', '和合本（繁體）'),
  version('KJV', 'King James Version'),
  version('WEB', 'World English Bible', false),
]

test.each([
  ['John 3:16 KJV', 'John 3:16', 'KJV'],
  ['John 3:16 (kjv)', 'John 3:16', 'KJV'],
  ['约 3:16，King James Version', '约 3:16', 'KJV'],
  ['约3:16和合本', '约3:16', 'CUVTO'],
  ['约 3:16 和合本（简体）', '约 3:16', 'CUVSO'],
  // A version that isn't here can't be taken, and what is no version belongs to the place.
  ['John 3:16 WEB', 'John 3:16 WEB', undefined],
  ['约翰福音3章16节', '约翰福音3章16节', undefined],
  ['KJV', 'KJV', undefined],
])('%s', (text, place, id) => {
  // CUVTO is one's own version here. Without their brackets both Chinese names read 和合本, and one's
  // own is tried first, although CUVSO stands earlier in the list.
  const found = splitVersion(text, VERSIONS, 'CUVTO')
  expect([found.place, found.version?.id]).toEqual([place, id])
})

test('each reference is looked up in the books of its version', async () => {
  const book = (BookName: string, BookNumber: number) => ({
    BookName,
    BookAbbName: BookName.slice(0, 4),
    BookNumber,
    ChapterCount: 21,
  })
  // Supplies the books for KJV; those of one's own version are passed in below.
  vi.stubGlobal('church', { getBibleBooks: async () => [book('John', 43), book('Romans', 45)] })
  // "5:1" has no book and reads on from 约 3:16 in the same group. Only neighbouring pieces share a
  // group, so 什么 opens a third one, again under CUVSO.
  const written = await readWritten('约 3:16; 5:1; John 3:16 KJV; Rom 8:28 KJV; 什么', {
    versions: VERSIONS,
    own: VERSIONS[0],
    books: [book('约翰福音', 43)],
  })
  const found = written.map(({ version, references, unread }) => [
    version.id,
    references.map(({ reference }) => reference),
    unread,
  ])
  expect(found).toEqual([
    ['CUVSO', ['约翰福音 3:16', '约翰福音 5:1'], []],
    ['KJV', ['John 3:16', 'Romans 8:28'], []],
    ['CUVSO', [], ['什么']],
  ])
})
