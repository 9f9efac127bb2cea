import { parentPort } from 'node:worker_threads'
import { describe } from '../../bridge/say'
import type { WorkerReply } from './query-worker'

/** To the program: from a thread, or from a process of its own. */
const line = parentPort ?? {
  postMessage: (message: WorkerReply) => void process.send?.(message),
  on: (event: 'message', listener: (question: never) => void) => process.on(event, listener as () => void),
}

/** Makes this thread or process answer each question with the function's results, or with what went wrong. */
export function answerQueries<Query>(
  find: (query: Query) => readonly unknown[] | Promise<readonly unknown[]>,
): void {
  const reply = (message: WorkerReply) => line.postMessage(message)
  line.on('message', async ({ seq, ...query }: { seq: number } & Query) => {
    try {
      reply({ seq, ok: true, results: await find(query as Query) })
    } catch (error) {
      reply({ seq, ok: false, error: describe(error) })
    }
  })
}
