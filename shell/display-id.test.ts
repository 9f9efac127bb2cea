/*
 * Checks that ids too long for a number stay distinct as safe integers, and that short ones, also
 * negative, come back unchanged.
 */
import { expect, test } from 'vitest'
import { readDisplayId } from './display-id'

test('two displays of one model at two outputs have two ids', () => {
  // As X11 has them: maker, model, output.
  const idAt = (output: bigint) => String((0x4ca3n << 40n) | (0x1234abcdn << 8n) | output)
  const ids = [1n, 2n, 3n].map((output) => readDisplayId(idAt(output)))
  expect(new Set(ids).size).toBe(3)
  expect(ids.every(Number.isSafeInteger)).toBe(true)
  expect(['2', '-7'].map(readDisplayId)).toEqual([2, -7])
})
