import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto'
import type { PlatformDatabase } from '../database'
import type { Platform } from '../platform'
import { signOutEverywhere } from './devices'

export const SHORTEST_PASSWORD = 8

/** Takes about a tenth of a second and 32 MiB, for us once and for a thief at every guess. */
const COST: ScryptOptions = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 1024 ** 2 }
const HASH_BYTES = 32

/** Slips of the finger cost nothing; after them every guess doubles the wait. */
const FREE_GUESSES = 4
const LONGEST_WAIT_MS = 15 * 60 * 1000

export const passwordSchema = `
  CREATE TABLE IF NOT EXISTS passwords (
    user_id TEXT PRIMARY KEY REFERENCES users (id) ON DELETE CASCADE,
    salt BLOB NOT NULL,
    hash BLOB NOT NULL,
    guesses INTEGER NOT NULL DEFAULT 0,
    next_guess_at INTEGER NOT NULL DEFAULT 0
  );
`

interface PasswordRow {
  readonly salt: Buffer
  readonly hash: Buffer
}

const hashPassword = (password: string, salt: Buffer): Promise<Buffer> =>
  new Promise((resolve, reject) => {
    // The same letters can be typed in more than one way.
    scrypt(password.normalize('NFKC'), salt, HASH_BYTES, COST, (error, hash) =>
      error ? reject(error) : resolve(hash),
    )
  })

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
    signOutEverywhere(database, userId)
  })()
}

type PasswordCheck = 'right' | 'wrong' | 'too many' | 'none'

/** Whether it is the person's password. Each guess is counted before it is looked at: many at once gain nothing. */
export async function checkPassword(
  { database }: Platform,
  userId: string,
  password: string,
): Promise<PasswordCheck> {
  const now = Date.now()
  const stored = database
    .prepare(
      `UPDATE passwords SET guesses = guesses + 1,
         next_guess_at = CASE WHEN guesses < :free THEN 0
           ELSE :now + MIN(:longest, 1000 * (1 << MIN(guesses - :free, 20))) END
       WHERE user_id = :userId AND next_guess_at <= :now RETURNING salt, hash`,
    )
    .get({ userId, now, free: FREE_GUESSES, longest: LONGEST_WAIT_MS }) as PasswordRow | undefined
  if (!stored) {
    const exists = database.prepare('SELECT 1 FROM passwords WHERE user_id = ?').get(userId)
    return exists ? 'too many' : 'none'
  }
  if (!timingSafeEqual(await hashPassword(password, stored.salt), stored.hash)) return 'wrong'
  database.prepare('UPDATE passwords SET guesses = 0, next_guess_at = 0 WHERE user_id = ?').run(userId)
  return 'right'
}
