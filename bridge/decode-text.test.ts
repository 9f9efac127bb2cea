/*
 * Feeds `decodeText` the same kind of text in several encodings, and bytes that are no text, to
 * pin which branch takes them: a byte order mark, zero bytes, or neither.
 */
import { expect, test } from 'vitest'
import { decodeText } from './decode-text'

const TEXT = '---\r\ntitle: 在光中行走\r\n---\r\n\r\n# 一\r\n\r\nGod is light. 一一一😀\r\n'
const little = (text: string) => Buffer.from(text, 'utf16le')
const big = (text: string) => little(text).swap16()

// Without a mark, zero bytes lead to the two UTF-16 orders. Read the wrong way round, a new line
// (0a 00) becomes U+0A00, which is unassigned and rules that order out. The GB18030 row gets its
// turn because c9 f1 is invalid UTF-8.
test.each<[name: string, bytes: Buffer, expected: string | undefined]>([
  ['UTF-8', Buffer.from(TEXT), TEXT],
  ['UTF-8 with its mark', Buffer.from(`\uFEFF${TEXT}`), TEXT],
  ['UTF-16 with its mark', little(`\uFEFF${TEXT}`), TEXT],
  ['UTF-16 in the other order', big(`\uFEFF${TEXT}`), TEXT],
  ['UTF-16 with the signs of old fonts', little('\uFEFF\uF0B7 光'), '\uF0B7 光'],
  ['UTF-16 without a mark', little(TEXT), TEXT],
  ['UTF-16 without a mark in the other order', big(TEXT), TEXT],
  ['Chinese alone, without a mark', little('神爱世人\n唯一'), '神爱世人\n唯一'],
  ['GB18030', Buffer.from([0xc9, 0xf1, 0xb0, 0xae, 0x0a]), '神爱\n'],
  ['nothing', Buffer.alloc(0), ''],
  ['a picture', Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex'), undefined],
  ['a slide deck', Buffer.from('504b0304140006000800000021', 'hex'), undefined],
  ['a text whose end was lost with the power', Buffer.from(`${TEXT}\0\0\0\0`), undefined],
  ['a picture that begins like UTF-16', Buffer.from('fffe000000010000', 'hex'), undefined],
])('a file in %s is read as its text, or as none', (_name, bytes, expected) => {
  // `toBe` keeps an empty text apart from undefined, which means no text.
  expect(decodeText(bytes)).toBe(expected)
})
