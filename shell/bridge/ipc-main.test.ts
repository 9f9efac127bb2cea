/*
 * Keeps two requests open at once and emits Node's fault event from a callback of one, to check
 * that answerRequest rejects that one and leaves the other to its own answer.
 */
import type { EventEmitter } from 'node:events'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, test } from 'vitest'
import type { WebContents } from '../web-contents'
import { answerRequest, ipcMain } from './ipc-main'

const page = {} as WebContents

test('a fault that nobody can catch fails the request it belongs to, and no other', async () => {
  let endOther = () => {}
  ipcMain.handle('other', () => new Promise<string>((resolve) => (endOther = () => resolve('answered'))))
  ipcMain.handle('lost', () => {
    // What Node.js tells before the program may go on.
    setImmediate(() =>
      (process as EventEmitter).emit(
        'uncaughtExceptionMonitor',
        new Error('thrown in a callback'),
        'uncaughtException',
      ),
    )
    // Never settles, so only the reported fault can end this request.
    return new Promise(() => {})
  })
  // Started first and not awaited yet, so it is still open when the fault comes.
  const other = answerRequest(page, 'other', [])
  await expect(answerRequest(page, 'lost', [])).rejects.toThrow('thrown in a callback')
  await nextTurn()
  endOther()
  expect(await other).toBe('answered')
})
