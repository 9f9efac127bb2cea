import { createHash, timingSafeEqual } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'

/** Wrong passwords that a device may send before it has to wait. People mistype. */
const FREE_TRIES = 3
const FIRST_WAIT_MS = 1000
const LONGEST_WAIT_MS = 10_000
/** A device that sends more at once is not a person. */
const MOST_WAITING = 5
const FORGOTTEN_AFTER_MS = 10 * 60_000

interface Tries {
  failed: number
  waiting: number
  latest: number
  /** the try before: each one waits for its turn, whatever connection it came on */
  turn: Promise<unknown>
}

let currentPassword = ''
const triesByAddress = new Map<string, Tries>()

export const getPassword = () => currentPassword

export function changePassword(password: string): void {
  currentPassword = password
  triesByAddress.clear()
}

/**
 * Whether a device knows the password: answered at once, but after some wrong ones later each time, also to a right one.
 */
export function isRightPassword(password: unknown, address = ''): boolean | Promise<boolean> {
  if (!currentPassword) return password === ''
  forgetOldTries()
  const tries = triesByAddress.get(address) ?? { failed: 0, waiting: 0, latest: 0, turn: Promise.resolve() }
  triesByAddress.set(address, tries)
  tries.latest = Date.now()
  const judge = () => {
    const isRight = typeof password === 'string' && isSame(password, currentPassword)
    tries.failed = isRight ? 0 : tries.failed + 1
    return isRight
  }
  if (tries.failed < FREE_TRIES && tries.waiting === 0) return judge()
  if (tries.waiting >= MOST_WAITING) return false
  tries.waiting++
  const answer = tries.turn.then(async () => {
    await wait(getDelay(tries.failed), null, { ref: false })
    tries.waiting--
    return judge()
  })
  tries.turn = answer
  return answer
}

const getDelay = (failed: number) =>
  Math.min(FIRST_WAIT_MS * 2 ** Math.max(0, failed - FREE_TRIES), LONGEST_WAIT_MS)

function forgetOldTries(): void {
  const limit = Date.now() - FORGOTTEN_AFTER_MS
  for (const [address, { latest, waiting }] of triesByAddress) {
    if (latest < limit && waiting === 0) triesByAddress.delete(address)
  }
}

/** Takes equally long for every wrong password, so the time tells nothing about it. */
function isSame(one: string, other: string): boolean {
  const digest = (text: string) => createHash('sha256').update(text).digest()
  return timingSafeEqual(digest(one), digest(other))
}
