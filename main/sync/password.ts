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
const FORGETTING_EVERY_MS = 60_000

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
/**
 * When each wrong password came first, from anywhere: who has many addresses gains nothing by them. By their digests,
 * since somebody may use one elsewhere.
 */
const wrongOnes = new Map<string, number>()
/** One line for all who have guessed too often, however many addresses they have. */
const line: { readonly tries: Tries; answer(): Verdict }[] = []
let isLineMoving = false
let forgottenAt = 0
/** Addresses that have sent a right password before. They never wait for their neighbours. */
const knownAddresses = new Set<string>()

export const getPassword = () => currentPassword

export function changePassword(password: string): void {
  if (password !== currentPassword) knownAddresses.clear()
  // Whoever knew the old one keeps nothing that still opens a door. Without one there is no door, and phones go on with
  // the page that they have.
  if (password && password !== currentPassword) renameMedia()
  currentPassword = password
  triesByDevice.clear()
  wrongOnes.clear()
}

/**
 * Whether a device knows the password. Its first tries are answered at once, unless hundreds of others were wrong; after
 * some wrong ones the answer comes later each time, also to a right one. `isStillThere`: somebody waits for it.
 */
export function judgePassword(
  password: unknown,
  address = '',
  isStillThere = () => true,
): Verdict | Promise<Verdict> {
  // It may have been taken away while somebody was typing it.
  if (!currentPassword) return 'right'
  forgetOldTries()
  const sent = digestOf(typeof password === 'string' ? password : '')
  // A whole hall may still have last week's, behind one address: nobody learns anything by it, and nobody has to wait.
  if (isKnownAsWrong(sent)) return 'wrong'
  const device = knownAddresses.has(address) ? address : networkOf(address)
  const tries = triesByDevice.get(device) ?? { failed: 0, waiting: 0, latest: 0, turn: Promise.resolve() }
  triesByDevice.set(device, tries)
  tries.latest = performance.now()
  const judge = () => {
    if (isKnownAsWrong(sent)) return 'wrong'
    // Takes equally long for every wrong password, so the time tells nothing about it.
    const isRight = !currentPassword || timingSafeEqual(sent, digestOf(currentPassword))
    tries.failed = isRight ? 0 : tries.failed + 1
    if (isRight) knownAddresses.add(address)
    else wrongOnes.set(sent.toString('hex'), performance.now())
    // Somebody else may have it by now.
    if (tries.failed > FREE_TRIES) knownAddresses.delete(address)
    return isRight ? 'right' : 'wrong'
  }
  if (tries.failed < countFreeTries(address) && tries.waiting === 0) return judge()
  if (tries.waiting >= MOST_WAITING) return 'later'
  tries.waiting++
  const answer = tries.turn.then(async () => {
    await wait(getDelay(tries.failed))
    // Somebody may have lost patience and asked again: once in, they don't stand in line for that, too.
    const isFree = wrongOnes.size < MOST_MISTYPED || knownAddresses.has(address)
    const verdict = await (isFree ? judge() : waitInLine(tries, () => (isStillThere() ? judge() : 'later')))
    tries.waiting--
    return verdict
  })
  tries.turn = answer
  return answer
}

const wait = (milliseconds: number) => new Promise((goOn) => setTimeout(goOn, milliseconds).unref())

const getDelay = (failed: number) =>
  failed && Math.min(FIRST_WAIT_MS * 2 ** Math.max(0, failed - FREE_TRIES), LONGEST_WAIT_MS)

function countFreeTries(address: string): number {
  if (wrongOnes.size < MOST_MISTYPED || knownAddresses.has(address)) return FREE_TRIES
  return wrongOnes.size < MOST_FIRST_TRIES ? 1 : 0
}

const waitInLine = (tries: Tries, judge: () => Verdict) =>
  new Promise<Verdict>((tell) => {
    const answer = () => {
      const verdict = judge()
      tell(verdict)
      return verdict
    }
    line.push({ tries, answer })
    if (!isLineMoving) void moveLine()
  })

/**
 * Only a wrong password holds up those behind it: a hall that knows the right one walks in together, also after an
 * attack. Who has failed least is next, and of equals the latest: somebody who has mistyped once passes a crowd of
 * guessers.
 */
async function moveLine(): Promise<void> {
  isLineMoving = true
  while (line.length > 0) {
    const next = line.reduce((best, one) => (one.tries.failed <= best.tries.failed ? one : best))
    line.splice(line.indexOf(next), 1)
    if (next.answer() === 'wrong') {
      await wait(Math.min((FIRST_WAIT_MS * wrongOnes.size) / MOST_MISTYPED, LONGEST_WAIT_MS))
    }
  }
  isLineMoving = false
}

/** One device has as many addresses of the newer kind as it likes, but all of them begin alike. */
export function networkOf(address: string): string {
  const plain = address.replace(/^::ffff:(?=\d+\.)/i, '').replace(/%.*$/, '')
  if (!isIPv6(plain)) return plain
  const [start, end] = plain.split('::').map((part) => part.split(':').filter(Boolean))
  const zeros = end ? Array<string>(8 - start.length - end.length).fill('0') : []
  return [...start, ...zeros, ...(end ?? [])].slice(0, 4).join(':')
}

/** Now and then: somebody may have come from thousands of addresses, and ask all the time. */
function forgetOldTries(): void {
  const now = performance.now()
  if (now - forgottenAt < FORGETTING_EVERY_MS) return
  forgottenAt = now
  const limit = now - FORGOTTEN_AFTER_MS
  for (const [wrong, time] of wrongOnes) if (time < limit) wrongOnes.delete(wrong)
  for (const [device, { latest, waiting }] of triesByDevice) {
    if (latest < limit && waiting === 0) triesByDevice.delete(device)
  }
}

const digestOf = (text: string) => createHash('sha256').update(text).digest()

const isKnownAsWrong = (digest: Buffer) => wrongOnes.has(digest.toString('hex'))
