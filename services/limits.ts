import { say } from '../bridge/say'
import { Refusal } from './http'

interface Count {
  count: number
  readonly endsAt: number
}

/** Lets each key do something so many times in a period, and refuses it after that. */
export function createLimit(most: number, periodMs: number): (key: string) => void {
  const counts = new Map<string, Count>()
  return (key) => {
    const now = Date.now()
    const known = counts.get(key)
    if (known && known.endsAt > now) {
      if (known.count >= most) throw new Refusal(429, say('too-many-tries'))
      known.count += 1
      return
    }
    // The first of a period pays for the others: nobody else clears away. They stand in the order in which they end.
    for (const [other, { endsAt }] of counts) {
      if (endsAt > now) break
      counts.delete(other)
    }
    counts.set(key, { count: 1, endsAt: now + periodMs })
  }
}
