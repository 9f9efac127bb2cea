/*
 * Checks that encrypt and decrypt undo each other under one key, and that another key or a changed
 * byte makes decrypt throw.
 */
import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { decrypt, encrypt } from './safe-storage'

const key = randomBytes(32)

test('a text comes back with its key only, and never when it was changed', () => {
  const encrypted = encrypt(key, '令牌 token')
  expect(decrypt(key, encrypted)).toBe('令牌 token')
  expect(encrypted.includes('token')).toBe(false)
  expect(encrypt(key, '令牌 token').equals(encrypted)).toBe(false)
  expect(() => decrypt(randomBytes(32), encrypted)).toThrow()
  // One place in each part: format byte, nonce (1 to 12), tag (13 to 28) and content.
  for (const position of [0, 5, 20, encrypted.length - 1]) {
    const changed = Buffer.from(encrypted)
    changed[position] ^= 1
    expect(() => decrypt(key, changed)).toThrow()
  }
})
