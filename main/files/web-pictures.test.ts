/*
 * Runs a local server that answers one address with an endless picture and other addresses with a
 * short one, and checks that fetchWebPicture gives null for the first and a stored path for the
 * second.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Readable } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { setUpTestFolder } from '../programs/programme.fixture'
import { fetchWebPicture } from './web-pictures'

const { at } = setUpTestFolder()
vi.mock('../../shell', () => ({ app: { getPath: () => at('user-data') } }))

test('a picture from the web comes as a file, and one without end not at all', async () => {
  const pieces = (function* () {
    for (;;) yield Buffer.alloc(1024 * 1024)
  })()
  const server = createServer((request, response) => {
    response.setHeader('content-type', 'image/png')
    if (request.url === '/endless.png') Readable.from(pieces).pipe(response)
    else response.end('a picture')
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  // The stream is given up once more than 50 MiB have arrived, and nothing is stored.
  expect(await fetchWebPicture(`${address}/endless.png`, true)).toBeNull()
  expect(await fetchWebPicture(`${address}/lake.png`, true)).toMatch(/\.png$/)
  // close() alone would wait for connections that are still open.
  server.closeAllConnections()
  server.close()
})
