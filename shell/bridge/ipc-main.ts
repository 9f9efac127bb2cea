import { AsyncLocalStorage } from 'node:async_hooks'
import type { WebContents } from '../web-contents'

export interface IpcEvent {
  readonly sender: WebContents
}

// biome-ignore lint/suspicious/noExplicitAny: each channel has arguments of its own, which its caller types
export type IpcHandler = (event: IpcEvent, ...args: any[]) => unknown

const handlers = new Map<string, IpcHandler>()
const listeners = new Map<string, IpcHandler[]>()

/** What pages can ask of the main process. */
export const ipcMain = {
  /** Answers the requests of a channel. Each channel has one handler; a second one is refused. */
  handle(channel: string, handler: IpcHandler): void {
    if (handlers.has(channel)) throw new Error(`'${channel}' has a handler already`)
    handlers.set(channel, handler)
  },

  removeHandler(channel: string): void {
    handlers.delete(channel)
  },

  on(channel: string, listener: IpcHandler): void {
    listeners.set(channel, [...(listeners.get(channel) ?? []), listener])
  },

  removeListener(channel: string, listener: IpcHandler): void {
    const rest = listeners.get(channel) ?? []
    const index = rest.lastIndexOf(listener)
    if (index >= 0) listeners.set(channel, rest.toSpliced(index, 1))
  },
}

export async function answerRequest(sender: WebContents, channel: string, args: unknown[]): Promise<unknown> {
  const handler = handlers.get(channel)
  if (!handler) throw new Error(`Nothing answers '${channel}'`)
  return new Promise((resolve, reject) => {
    const answer = async () => handler({ sender }, ...args)
    runningRequest.run(reject, answer).then(resolve, reject)
  })
}

/** How to fail the request for which something is being done. */
const runningRequest = new AsyncLocalStorage<(fault: Error) => void>()

// A library may throw where nobody can catch it. Without this the page would wait for its answer for ever.
process.on('uncaughtExceptionMonitor', (fault) => runningRequest.getStore()?.(fault))

export function deliverMessage(sender: WebContents, channel: string, args: unknown[]): void {
  for (const listener of listeners.get(channel) ?? []) {
    // The page awaits no answer, so a failure ends here; the other listeners still get the message.
    try {
      const result = listener({ sender }, ...args)
      if (result instanceof Promise) result.catch((error) => reportFailure(channel, error))
    } catch (error) {
      reportFailure(channel, error)
    }
  }
}

function reportFailure(channel: string, error: unknown): void {
  console.error(`A listener of '${channel}' failed:`, error)
}
