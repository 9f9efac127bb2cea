import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { ipcMain } from './bridge/ipc-main'
import { PageLink } from './bridge/page-link'
import { bridgeServer } from './bridge/server'
import { openTransport } from './page-transport'
import type { WebContents } from './web-contents'

const link = new PageLink({} as WebContents)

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
  bridgeServer.admit(link, 'file:///page.html')
})

afterAll(() => bridgeServer.stop())

test('a large array cut off on its way fails its request and does no harm to the next one', async () => {
  ipcMain.handle('sum', (_event, bytes: Uint8Array) => bytes.reduce((sum, byte) => sum + byte, 0))
  const page = openTransport({ address: bridgeServer.address, secret: link.secret, values: {} })
  expect(await page.invoke('sum', Uint8Array.of(3, 4))).toBe(7)

  const cutOff = page.invoke('sum', new Uint8Array(5_000_000).fill(9))
  link.reset()
  await expect(cutOff).rejects.toThrow('The connection to the program was lost')
  expect(await page.invoke('sum', new Uint8Array(5_000_000).fill(1))).toBe(5_000_000)
})
