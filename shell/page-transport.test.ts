/*
 * Runs both ends of the bridge in one Node process and checks what passes between them. A PageLink
 * admitted to the server stands for the window, and its secret lets openTransport connect as the
 * page would. Handlers on ipcMain answer what is invoked, while link.push and link.reset play the
 * main process speaking and the connection breaking. The tests share one server, but each admits a
 * link of its own.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { ipcMain } from './bridge/ipc-main'
import { PageLink } from './bridge/page-link'
import { bridgeServer } from './bridge/server'
import { openTransport } from './page-transport'
import type { WebContents } from './web-contents'

/** Lets a new window's page in. */
function admitPage() {
  const link = new PageLink({} as WebContents)
  bridgeServer.admit(link, 'file:///page.html')
  return { link, start: { address: bridgeServer.address, secret: link.secret, values: {} } }
}

beforeAll(async () => {
  class PageSocket extends WebSocket {
    constructor(address: string) {
      // Unlike a browser, ws sends no Origin header unless it is given one.
      super(address, { origin: 'file://' })
      // In a browser nobody has to listen for that.
      this.on('error', () => {})
    }
  }
  vi.stubGlobal('WebSocket', PageSocket)
  // With anything but 'loading' here, openTransport delivers pushes without waiting for
  // DOMContentLoaded, which this stub could not announce.
  vi.stubGlobal('document', { readyState: 'complete' })
  await bridgeServer.start()
})

afterAll(() => bridgeServer.stop())

test('a reply reaches only the document that asked', async () => {
  const replies: ((text: string) => void)[] = []
  ipcMain.handle('wait', () => new Promise((resolve) => replies.push(resolve)))
  const { link, start } = admitPage()
  const query = new URLSearchParams({ secret: link.secret, carries: 'messages', pair: 'before the reload' })
  const before = new WebSocket(`${bridgeServer.address}?${query}`, { origin: 'file://' })
  const request = { type: 'request', id: 1, channel: 'wait', value: [] }
  before.on('open', () => before.send(JSON.stringify(request)))
  // The first resolver must be in place before the second request goes out, so that index 0
  // belongs to the earlier document. Both requests have id 1, so the id alone can't tell their
  // replies apart.
  await vi.waitFor(() => expect(replies).toHaveLength(1))

  // Documents count their requests from one, each for itself.
  const answer = openTransport(start).invoke('wait')
  await vi.waitFor(() => expect(replies).toHaveLength(2))
  replies[0]('for the document before')
  replies[1]('for this one')
  expect(await answer).toBe('for this one')
})

test('a failure keeps its code, and what it has said for pages', async () => {
  const said = { code: 'disk-full' }
  ipcMain.handle('fail', () => Promise.reject(Object.assign(new Error('full'), { code: 'ENOSPC', said })))
  const request = openTransport(admitPage().start).invoke('fail')
  await expect(request).rejects.toMatchObject({ message: 'full', code: 'ENOSPC', said })
})

test('a large array cut off on its way fails its request and does no harm to the next one', async () => {
  ipcMain.handle('sum', (_event, bytes: Uint8Array) => bytes.reduce((sum, byte) => sum + byte, 0))
  const { link, start } = admitPage()
  const page = openTransport(start)
  // This also makes sure that something was sent before the cut: a transport that has sent nothing
  // keeps its requests for the next connection instead of failing them.
  expect(await page.invoke('sum', Uint8Array.of(3, 4))).toBe(7)

  const cutOff = page.invoke('sum', new Uint8Array(5_000_000).fill(9))
  link.reset()
  await expect(cutOff).rejects.toThrow('The connection to the program was lost')
  // Nines left over from the cut array, 45,000,000 in full, would show in this sum.
  expect(await page.invoke('sum', new Uint8Array(5_000_000).fill(1))).toBe(5_000_000)
})

test('a long text reaches a page that has just connected, and goes over each connection once', async () => {
  const { link, start } = admitPage()
  const logo = 'logo'.repeat(100_000)
  const arrived: unknown[] = []
  // The page is still loading.
  link.push('page', ['1', logo])
  const page = openTransport(start)
  page.on('page', (...args) => arrived.push(args))
  await vi.waitFor(() => expect(arrived).toEqual([['1', logo]]))

  // Taken before the spy is in place, since calling the prototype's method from inside it would
  // never end.
  const { send } = WebSocket.prototype
  const sent = vi.spyOn(WebSocket.prototype, 'send').mockImplementation(function (this: WebSocket, ...args) {
    letters += String(args[0]).length
    return send.apply(this, args as Parameters<typeof send>)
  })
  let letters = 0
  for (const title of ['2', '3', '4']) link.push('page', [title, logo])
  await vi.waitFor(() => expect(arrived).toHaveLength(4))
  expect(arrived.at(-1)).toEqual(['4', logo])
  // Three copies would make 1,200,000 letters; below 800,000 there is room for one, not for two.
  expect(letters).toBeLessThan(2 * logo.length)
  sent.mockRestore()

  // As after a reload, or when the line was lost: nobody there knows the text any more.
  link.reset()
  link.push('page', ['5', logo])
  await vi.waitFor(() => expect(arrived.at(-1)).toEqual(['5', logo]))
  ipcMain.handle('keep', (_event, ...texts: string[]) => texts.map((text) => text === logo))
  // Now from page to main process: the text twice in one message, then again in a later one.
  expect(await page.invoke('keep', logo, logo)).toEqual([true, true])
  expect(await page.invoke('keep', logo)).toEqual([true])
})
