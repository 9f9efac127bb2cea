import { parentPort } from 'node:worker_threads'
import { messageOf } from '../../bridge/message-of'
import type { SongWorkerReply } from '../library/song-workers'

/** Makes this thread answer each question with the function's results, or with what went wrong. */
export function answerQueries<Query>(find: (query: Query) => readonly unknown[]): void {
  const reply = (message: SongWorkerReply) => parentPort?.postMessage(message)
  parentPort?.on('message', ({ seq, ...query }: { seq: number } & Query) => {
    try {
      reply({ seq, ok: true, results: find(query as Query) })
    } catch (error) {
      reply({ seq, ok: false, error: messageOf(error) })
    }
  })
}
