import { setTimeout as wait } from 'node:timers/promises'
import { untilAppEnds } from '../until-app-ends'
import { openWebFile } from './web-request'

const SILENCE_MS = 30_000
const MOST_FAILURES = 5

/**
 * The bytes of a file on the web. A film takes its time on a poor line: it goes on where the line broke, as long as
 * anything more arrives. Fails at once where the server refuses.
 */
export async function* readWebFile(url: string, retryMs = 3000): AsyncGenerator<Buffer> {
  const signal = untilAppEnds
  let held = 0
  for (let failures = 0; ; ) {
    const before = held
    try {
      const { body, offset } = await openWebFile({ url, offset: held, idleTimeoutMs: SILENCE_MS, signal })
      // Some servers begin anew.
      let known = held - offset
      for await (const piece of body as AsyncIterable<Buffer>) {
        const news = piece.subarray(known)
        known -= piece.length - news.length
        held += news.length
        yield news
      }
      return
    } catch (error) {
      failures = held > before ? 1 : failures + 1
      const { status = 0 } = error as { readonly status?: number }
      const isRefused = status >= 400 && status < 500
      if (isRefused || failures > MOST_FAILURES) throw error
      await wait(failures * retryMs, undefined, { signal })
    }
  }
}
