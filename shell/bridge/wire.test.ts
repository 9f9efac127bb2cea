/*
 * Sends values through `pack` and `unpack` within one process and checks that they come out equal.
 * `pack` hands over long texts and byte pieces while it runs, so the receiving end has them all
 * before `unpack` asks. The last two tests call the text tables and `unpack` directly, for
 * repeated texts and for a damaged message.
 */
import { expect, test } from 'vitest'
import { ByteStreams, HeardTexts, type NewText, pack, ToldTexts, unpack } from './wire'

/** As between two processes: the message as text, the byte arrays beside it. */
async function send(value: unknown): Promise<unknown> {
  const sender = new ByteStreams()
  const receiver = new ByteStreams()
  const heard = new HeardTexts()
  const packed = pack(value, {
    // Copied because the receiver keeps a sole piece as the array itself, which would otherwise
    // share the sender's memory.
    sendBytes: (bytes) => sender.send(bytes, (piece) => receiver.receive(new Uint8Array(piece))),
    nameText: new ToldTexts().forMessage((text) => heard.hear(text)),
  })
  return unpack(JSON.parse(JSON.stringify(packed)), receiver.take, heard.take)
}

/**
 * Ten pieces of up to 262,144 bytes. Each starts 36 further on in the pattern of 253, so swapped
 * ones would show.
 */
const large = new Uint8Array(2_500_000).map((_, index) => index % 253)

test.each([
  ['undefined in a list', [undefined, null, 1]],
  ['numbers JSON has no word for', { limits: [Number.NaN, -Infinity] }],
  ['a date', { saved: new Date(1234) }],
  ['small and empty arrays', { bytes: [new Uint8Array(0), Uint8Array.of(7)] }],
  ['an array buffer', [Uint8Array.of(1, 2).buffer]],
  ['a long text, twice', { old: 'x'.repeat(60_000), now: ['x'.repeat(60_000)] }],
  ['a field that looks like one of ours', { marks: [{ at: [0], kind: 'undefined' }], value: 1 }],
])('%s arrives as it was', async (_name, value) => {
  expect(await send(value)).toEqual(value)
})

test('an array of several pieces arrives whole', async () => {
  const [arrived] = (await send([large])) as [Uint8Array]
  expect(Buffer.compare(arrived, large)).toBe(0)
})

test('a part of a larger array arrives without the rest, and the sender keeps its own', async () => {
  const part = Buffer.from('one two three').subarray(4, 7)
  // Frozen, so that writing the placeholder into it instead of into a copy would throw.
  const message = Object.freeze({ part })
  const { part: arrived } = (await send(message)) as { part: Uint8Array }
  expect(Buffer.from(arrived).toString()).toBe('two')
  expect(message.part).toBe(part)
})

test('whatever is told meanwhile, each message finds its long texts, and what doesn’t change goes once', () => {
  const told = new ToldTexts()
  const heard = new HeardTexts()
  const news: number[] = []
  const say = (...texts: readonly string[]) => {
    const name = told.forMessage((text: NewText) => {
      news.push(text.text.length)
      heard.hear(text)
    })
    expect(texts.map(name).map(heard.take)).toEqual(texts)
  }
  const logo = 'logo'.repeat(1_000_000)
  for (let page = 0; page < 3; page++) say(logo, `words of page ${page}`)
  expect(news.filter((length) => length === logo.length)).toHaveLength(1)
  // Somebody writes for hours: neither end keeps all that there ever was.
  for (let draft = 0; draft < 20; draft++) say(logo, `${draft}`.repeat(3_000_000))
  // The table is emptied before a message once it exceeds 32,000,000 letters: here before drafts
  // 10 and 15, so the logo goes three times.
  expect(news.filter((length) => length === logo.length).length).toBeLessThan(6)
})

test('a message can’t reach into the program’s own objects', () => {
  // `__proto__` is not an own field of `value`, so the walk stops before it reaches
  // `Object.prototype`.
  const evil = { value: {}, marks: [{ at: ['__proto__', 'polluted'], kind: 'number' as const, text: '1' }] }
  expect(() => unpack(evil, async () => large, String)).toThrow()
  expect(({} as Record<string, unknown>).polluted).toBeUndefined()
})
