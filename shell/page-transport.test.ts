import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { ipcMain } from './bridge/ipc-main'
import { PageLink } from './bridge/page-link'
import { bridgeServer } from './bridge/server'
import { pack } from './bridge/wire'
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
      super(address, { origin: 'file://' })
      // In a browser nobody has to listen for that.
      this.on('error', () => {})
    }
  }
  vi.stubGlobal('WebSocket', PageSocket)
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
  const request = { type: 'request', id: 1, channel: 'wait', ...pack([], () => 0) }
  before.on('open', () => before.send(JSON.stringify(request)))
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
  expect(await page.invoke('sum', Uint8Array.of(3, 4))).toBe(7)

  const cutOff = page.invoke('sum', new Uint8Array(5_000_000).fill(9))
  link.reset()
  await expect(cutOff).rejects.toThrow('The connection to the program was lost')
  expect(await page.invoke('sum', new Uint8Array(5_000_000).fill(1))).toBe(5_000_000)
})
