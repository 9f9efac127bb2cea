/*
 * Runs `readWebFile` against a local server that cuts the connection twice, and checks that the
 * pieces join to the exact bytes.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { readWebFile } from './read-web-file'

/**
 * The pattern repeats after 251 bytes, which doesn't divide 100,000, so a stretch of that length
 * lost or sent twice would show.
 */
const film = Buffer.from(Array.from({ length: 300_000 }, (_, index) => index % 251))

test.each([
  ['goes on where it broke', true],
  ['can only begin anew', false],
])('a film arrives whole over a line that breaks, from a server that %s', async (_name, knowsParts) => {
  const asked: (string | undefined)[] = []
  let isGone = false
  const server = createServer(({ headers }, response) => {
    if (isGone) return void response.writeHead(404).end()
    asked.push(headers.range)
    const start = knowsParts ? Number(/\d+/.exec(headers.range ?? '')?.[0] ?? 0) : 0
    response.writeHead(start ? 206 : 200, { 'content-length': film.length - start })
    if (asked.length === 3) return void response.end(film.subarray(start))
    // The first answer breaks at byte 100,000 and the second at 200,000. The pause lets the
    // written bytes arrive before the cut.
    const end = asked.length * 100_000
    response.write(film.subarray(start, end), () => setTimeout(() => response.destroy(), 50))
  }).listen(0, '127.0.0.1')
  try {
    await once(server, 'listening')
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/film`
    expect((await buffer(readWebFile(url, 1))).equals(film)).toBe(true)
    expect(asked).toEqual([undefined, 'bytes=100000-', 'bytes=200000-'])
    // From here on the server refuses, and the 404 must come through as the error.
    isGone = true
    await expect(buffer(readWebFile(url))).rejects.toThrow('404')
  } finally {
    server.close()
  }
})
