// Browsers keep their own cryptography from pages that come over plain http, as ours do.

const BLOCK_BYTES = 64

/**
 * Trial division leaves the 64 primes from 2 to 311, one for each round. The limit of 312
 * therefore also sets the number of rounds.
 */
const PRIMES = Array.from({ length: 312 }, (_, number) => number).filter(
  (number) =>
    number > 1 && !Array.from({ length: number }, (_, n) => n).some((n) => n > 1 && number % n === 0),
)
/**
 * The first 32 bits after the point, as a signed integer: √3 = 1.7320508… gives 3144134277, which
 * `| 0` wraps to -1150833019.
 */
const fraction = (value: number) => ((value % 1) * 2 ** 32) | 0
const START = PRIMES.slice(0, 8).map((prime) => fraction(Math.sqrt(prime)))
const ROUNDS = PRIMES.map((prime) => fraction(Math.cbrt(prime)))

/**
 * Rotates to the right. `>>>` fills with zeros, where `>>` would smear the sign bit over the
 * result.
 */
const turn = (word: number, bits: number) => (word >>> bits) | (word << (32 - bits))

function sha256(message: Uint8Array): Uint8Array {
  // Room for the message, the 0x80 mark and eight bytes of length: 55 bytes fit one block, 56 need
  // two.
  const padded = new Uint8Array(Math.ceil((message.length + 9) / BLOCK_BYTES) * BLOCK_BYTES)
  padded.set(message)
  padded[message.length] = 0x80
  const view = new DataView(padded.buffer)
  // The length counts bits, not bytes, and DataView writes it big-endian by default, as SHA-256
  // demands.
  view.setUint32(padded.length - 4, message.length * 8)

  const state = [...START]
  const words = new Int32Array(ROUNDS.length)
  for (let block = 0; block < padded.length; block += BLOCK_BYTES) {
    let [a, b, c, d, e, f, g, h] = state
    for (let round = 0; round < ROUNDS.length; round++) {
      if (round < 16) {
        words[round] = view.getInt32(block + round * 4)
      } else {
        const [early, late] = [words[round - 15], words[round - 2]]
        const mixedEarly = turn(early, 7) ^ turn(early, 18) ^ (early >>> 3)
        const mixedLate = turn(late, 17) ^ turn(late, 19) ^ (late >>> 10)
        // The sum may exceed 32 bits; storing it in an Int32Array wraps it.
        words[round] = words[round - 16] + mixedEarly + words[round - 7] + mixedLate
      }
      const choice = (e & f) ^ (~e & g)
      const first = h + (turn(e, 6) ^ turn(e, 11) ^ turn(e, 25)) + choice + ROUNDS[round] + words[round]
      const majority = (a & b) ^ (a & c) ^ (b & c)
      const second = (turn(a, 2) ^ turn(a, 13) ^ turn(a, 22)) + majority
      ;[a, b, c, d, e, f, g, h] = [(first + second) | 0, a, b, c, (d + first) | 0, e, f, g]
    }
    // Each block adds to the state of the one before, so blocks must go in order.
    for (const [index, word] of [a, b, c, d, e, f, g, h].entries()) state[index] = (state[index] + word) | 0
  }
  const digest = new DataView(new ArrayBuffer(32))
  for (const [index, word] of state.entries()) digest.setInt32(index * 4, word)
  return new Uint8Array(digest.buffer)
}

const join = (start: Uint8Array, end: Uint8Array) => Uint8Array.of(...start, ...end)

/** HMAC with SHA-256, as hexadecimal text. The secret is as long as a block. */
export function hmac(secret: string, message: string): string {
  const key = new TextEncoder().encode(secret)
  // The key is neither padded nor shortened, so a secret of another length than 64 bytes would
  // break the agreement with standard HMAC.
  const mask = (bits: number) => key.map((byte) => byte ^ bits)
  const digest = sha256(join(mask(0x5c), sha256(join(mask(0x36), new TextEncoder().encode(message)))))
  return toHex(digest)
}

export const toHex = (bytes: Uint8Array): string =>
  Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
