/*
 * Compares the hand-written HMAC with that of Web Crypto, using a secret of exactly 64 bytes.
 */
import { expect, test } from 'vitest'
import { hmac, toHex } from './hmac'

const bytes = (text: string) => new TextEncoder().encode(text)

test('says the same as a browser does over https, however long the message is', async () => {
  const secret = '0123456789abcdef'.repeat(4)
  const sha256 = { name: 'HMAC', hash: 'SHA-256' }
  const key = await crypto.subtle.importKey('raw', bytes(secret), sha256, false, ['sign'])
  // The lengths lie around the padding limits. 光 takes three bytes, so 55 gives 3 + 55 = 58 bytes.
  for (const length of [0, 1, 54, 55, 56, 63, 64, 65, 119, 500]) {
    const message = '光'.repeat(length % 3) + 'x'.repeat(length)
    const expected = await crypto.subtle.sign('HMAC', key, bytes(message))
    expect(hmac(secret, message)).toBe(toHex(new Uint8Array(expected)))
  }
})
