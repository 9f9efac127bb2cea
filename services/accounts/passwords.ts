import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto'
import { createLane } from '../../bridge/lanes'
import type { PlatformDatabase } from '../database'
import type { Platform } from '../platform'
import { signOutEverywhere } from './devices'

export const SHORTEST_PASSWORD = 8

/** Takes about a tenth of a second and 32 MiB, for us once and for a thief at every guess. */
const COST: ScryptOptions = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 1024 ** 2 }
const HASH_BYTES = 32

/** Pictures and films are read by the same four threads, and never wait for all of them. */
const inThread = createLane(2)

/** Slips of the finger cost nothing; after them every guess doubles the wait. */
const FREE_GUESSES = 4
/** Of all networks together: somebody may have thousands of them. */
const FREE_GUESSES_OF_STRANGERS = 1000
const LONGEST_WAIT_MS = 15 * 60 * 1000
const DAY_MS = 24 * 60 * 60 * 1000

export const passwordSchema = `
  CREATE TABLE IF NOT EXISTS passwords (
    user_id TEXT PRIMARY KEY REFERENCES users (id) ON DELETE CASCADE,
    salt BLOB NOT NULL,
    hash BLOB NOT NULL
  );
  CREATE TABLE IF NOT EXISTS password_guesses (
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    guesser TEXT NOT NULL,
    guesses INTEGER NOT NULL,
    next_guess_at INTEGER NOT NULL,
    PRIMARY KEY (user_id, guesser)
  );
`

interface PasswordRow {
  readonly salt: Buffer
  readonly hash: Buffer
}

const hashPassword = (password: string, salt: Buffer): Promise<Buffer> =>
  inThread(
    () =>
      new Promise((resolve, reject) => {
        // The same letters can be typed in more than one way.
        scrypt(password.normalize('NFKC'), salt, HASH_BYTES, COST, (error, hash) =>
          error ? reject(error) : resolve(hash),
        )
      }),
  )

/** What is kept of a new password. Making it takes its time, so it is made before anything is written. */
export async function protectPassword(password: string): Promise<PasswordRow> {
  const salt = randomBytes(16)
  return { salt, hash: await hashPassword(password, salt) }
}

/**
 * Gives a person a password, in place of the one they had, and signs them out everywhere: the old one may be in other
 * hands. Whoever has guessed too often may try again.
 */
export function setPassword(database: PlatformDatabase, userId: string, { salt, hash }: PasswordRow): void {
  database.transaction(() => {
    database
      .prepare('INSERT OR REPLACE INTO passwords (user_id, salt, hash) VALUES (?, ?, ?)')
      .run(userId, salt, hash)
    database.prepare('DELETE FROM password_guesses WHERE user_id = ?').run(userId)
    signOutEverywhere(database, userId)
  })()
}

type PasswordCheck = 'right' | 'wrong' | 'too many' | 'none'

/** Who tries a password. Strangers' guesses must not lock out the person whose it is. */
export interface Guesser {
  /** a network, or a browser in which the person has signed in before */
  readonly name: string
  readonly isStranger: boolean
}

/** Whether it is the person's password. Each guess is counted before it is looked at: many at once gain nothing. */
export async function checkPassword(
  { database }: Platform,
  userId: string,
  password: string,
  { name, isStranger }: Guesser,
): Promise<PasswordCheck> {
  const stored = database.prepare('SELECT salt, hash FROM passwords WHERE user_id = ?').get(userId) as
    | PasswordRow
    | undefined
  if (!stored) return 'none'
  const mayGuess =
    countGuess(database, userId, name, FREE_GUESSES) &&
    (!isStranger || countGuess(database, userId, STRANGERS, FREE_GUESSES_OF_STRANGERS))
  if (!mayGuess) return 'too many'
  if (!timingSafeEqual(await hashPassword(password, stored.salt), stored.hash)) return 'wrong'
  database
    .prepare('DELETE FROM password_guesses WHERE user_id = ? AND guesser IN (?, ?)')
    .run(userId, name, STRANGERS)
  return 'right'
}

const STRANGERS = 'all strangers'

/** Counts a guess, unless it comes too early. */
function countGuess(database: PlatformDatabase, userId: string, guesser: string, free: number): boolean {
  const now = Date.now()
  database.prepare('DELETE FROM password_guesses WHERE next_guess_at < ?').run(now - DAY_MS)
  const { changes } = database
    .prepare(
      `INSERT INTO password_guesses VALUES (:userId, :guesser, 1, :now)
       ON CONFLICT DO UPDATE SET guesses = guesses + 1,
         next_guess_at = CASE WHEN guesses < :free THEN :now
           ELSE :now + MIN(:longest, 1000 * (1 << MIN(guesses - :free, 20))) END
       WHERE next_guess_at <= :now`,
    )
    .run({ userId, guesser, now, free, longest: LONGEST_WAIT_MS })
  return changes > 0
}
