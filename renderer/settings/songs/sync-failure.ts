import { messageOf } from '../../../bridge/message-of'

export type SyncFailure = 'network' | 'timeout' | 'server' | 'invalidData'

/** The first that fits counts: a text may name several things. */
const signs: readonly (readonly [RegExp, SyncFailure])[] = [
  [/fetch failed|failed to fetch|network|ECONNREFUSED|ENOTFOUND/i, 'network'],
  [/abort|timeout|timed out|ETIMEDOUT/i, 'timeout'],
  [/HTTP\s+[45]\d\d/i, 'server'],
  [/unexpected token|JSON/i, 'invalidData'],
]

/** What went wrong with the song service, in the operator's words; a failure of another kind as it stands. */
export function friendlySyncError(failure: unknown, say: (kind: SyncFailure) => string): string {
  const text = messageOf(failure)
  const kind = signs.find(([sign]) => sign.test(text))?.[1]
  return kind ? say(kind) : text
}
