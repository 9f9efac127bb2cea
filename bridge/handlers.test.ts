/*
 * Checks that handlers registered for a subject marked `NOT_YET_SERVED` throw a readable sentence
 * when a page asks.
 */
import { expect, test } from 'vitest'
import { domains } from './contract'
import { type AllHandlers, NOT_YET_SERVED, registerAllHandlers } from './handlers'

test('whoever asks a subject that is not served yet is told so', () => {
  const handlers = new Map<string, unknown>()
  const ipc = {
    handle: (channel: string, handler: unknown) => void handlers.set(channel, handler),
    on() {},
  }
  // Domains that only push get the mark too; `registerHandlers` looks up nothing for their rows.
  const nothing = Object.fromEntries(Object.keys(domains).map((name) => [name, NOT_YET_SERVED]))
  registerAllHandlers(ipc, nothing as unknown as AllHandlers)
  for (const channel of ['search-songs', 'check-for-updates', 'auth:login']) {
    expect(handlers.get(channel), channel).toThrow('此功能尚未提供')
  }
})
