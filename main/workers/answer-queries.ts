import { parentPort } from 'node:worker_threads'
import { describe } from '../../bridge/say'
import type { WorkerReply } from './query-worker'

/** Makes this thread answer each question with the function's results, or with what went wrong. */
export function answerQueries<Query>(
  find: (query: Query) => readonly unknown[] | Promise<readonly unknown[]>,
): void {
  const reply = (message: WorkerReply) => parentPort?.postMessage(message)
  parentPort?.on('message', async ({ seq, ...query }: { seq: number } & Query) => {
    try {
      reply({ seq, ok: true, results: await find(query as Query) })
    } catch (error) {
      reply({ seq, ok: false, error: describe(error) })
    }
  })
}
