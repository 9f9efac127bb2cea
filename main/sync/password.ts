import { createHash, timingSafeEqual } from 'node:crypto'
import { isIPv6 } from 'node:net'
import { renameMedia } from './media-names'

/** Wrong passwords that a device may send before it has to wait. People mistype. */
const FREE_TRIES = 3
const FIRST_WAIT_MS = 1000
const LONGEST_WAIT_MS = 10_000
/** A device that sends more at once is not a person. */
const MOST_WAITING = 5
const FORGOTTEN_AFTER_MS = 60 * 60_000

/** More wrong ones than a whole hall mistypes. From then on a device has one free try, and those who wait share a line. */
const MOST_MISTYPED = 30
/** Somebody has taken one address after the other. From then on nobody's try is free who hasn't been in. */
const MOST_FIRST_TRIES = 300

/** What the service says to a password. `later`: there were so many that this one wasn't looked at. */
export type Verdict = 'right' | 'wrong' | 'later'

interface Tries {
  failed: number
  waiting: number
  latest: number
  /** the try before: each one waits for its turn, whatever connection it came on */
  turn: Promise<unknown>
}

let currentPassword = ''
const triesByDevice = new Map<string, Tries>()
/** When wrong passwords came, from everywhere: who has many addresses gains nothing by them. */
let allFailed: readonly number[] = []
/** One line for all who have guessed too often, however many addresses they have. */
const line: { readonly tries: Tries; goOn(): void }[] = []
/** Addresses that have sent a right password before. They never wait for their neighbours. */
const knownAddresses = new Set<string>()

export const getPassword = () => currentPassword

export function changePassword(password: string): void {
  // Whoever knew the old one keeps nothing that still opens a door.
  if (password !== currentPassword) {
    renameMedia()
    knownAddresses.clear()
  }
  currentPassword = password
  triesByDevice.clear()
  allFailed = []
}

/**
 * Whether a device knows the password. Its first tries are answered at once, unless hundreds of others were wrong; after
 * some wrong ones the answer comes later each time, also to a right one.
 */
export function judgePassword(password: unknown, address = ''): Verdict | Promise<Verdict> {
  if (!currentPassword) return password === '' ? 'right' : 'wrong'
  forgetOldTries()
  const device = knownAddresses.has(address) ? address : networkOf(address)
  const tries = triesByDevice.get(device) ?? { failed: 0, waiting: 0, latest: 0, turn: Promise.resolve() }
  triesByDevice.set(device, tries)
  tries.latest = Date.now()
  const judge = () => {
    const isRight = typeof password === 'string' && isSame(password, currentPassword)
    tries.failed = isRight ? 0 : tries.failed + 1
    if (isRight) knownAddresses.add(address)
    else allFailed = [...allFailed, Date.now()]
    return isRight ? 'right' : 'wrong'
  }
  if (tries.failed < countFreeTries(address) && tries.waiting === 0) return judge()
  if (tries.waiting >= MOST_WAITING) return 'later'
  tries.waiting++
  const answer = tries.turn.then(async () => {
    await wait(getDelay(tries.failed))
    // Somebody may have lost patience and asked again: once in, they don't stand in line for that, too.
    if (allFailed.length >= MOST_MISTYPED && !knownAddresses.has(address)) await waitInLine(tries)
    tries.waiting--
    return judge()
  })
  tries.turn = answer
  return answer
}

const wait = (milliseconds: number) => new Promise((goOn) => setTimeout(goOn, milliseconds).unref())

const getDelay = (failed: number) =>
  Math.min(FIRST_WAIT_MS * 2 ** Math.max(0, failed - FREE_TRIES), LONGEST_WAIT_MS)

function countFreeTries(address: string): number {
  if (allFailed.length < MOST_MISTYPED || knownAddresses.has(address)) return FREE_TRIES
  return allFailed.length < MOST_FIRST_TRIES ? 1 : 0
}

const waitInLine = (tries: Tries) =>
  new Promise<void>((goOn) => {
    line.push({ tries, goOn })
    if (line.length === 1) void moveLine()
  })

/** Who has failed least is next, and of equals the latest: somebody who has mistyped once passes a crowd of guessers. */
async function moveLine(): Promise<void> {
  while (line.length > 0) {
    await wait(Math.min((FIRST_WAIT_MS * allFailed.length) / MOST_MISTYPED, LONGEST_WAIT_MS))
    const next = line.reduce((best, one) => (one.tries.failed <= best.tries.failed ? one : best))
    line.splice(line.indexOf(next), 1)
    next.goOn()
  }
}

/** One device has as many addresses of the newer kind as it likes, but all of them begin alike. */
export function networkOf(address: string): string {
  const plain = address.replace(/^::ffff:(?=\d+\.)/i, '').replace(/%.*$/, '')
  if (!isIPv6(plain)) return plain
  const [start, end] = plain.split('::').map((part) => part.split(':').filter(Boolean))
  const zeros = end ? Array<string>(8 - start.length - end.length).fill('0') : []
  return [...start, ...zeros, ...(end ?? [])].slice(0, 4).join(':')
}

function forgetOldTries(): void {
  const limit = Date.now() - FORGOTTEN_AFTER_MS
  allFailed = allFailed.filter((time) => time >= limit)
  for (const [device, { latest, waiting }] of triesByDevice) {
    if (latest < limit && waiting === 0) triesByDevice.delete(device)
  }
}

/** Takes equally long for every wrong password, so the time tells nothing about it. */
function isSame(one: string, other: string): boolean {
  const digest = (text: string) => createHash('sha256').update(text).digest()
  return timingSafeEqual(digest(one), digest(other))
}
