/*
 * Checks that `isPlain` turns JSON down for its depth or its number of values, but not for its
 * length.
 */
import { expect, test } from 'vitest'
import { isPlain } from './plain-json'

/**
 * More than the three million values that `isPlain` lets through.
 */
const MANY = 4_000_000

// The texts are functions, so each one is built only when its own case runs.
test.each([
  ['a manuscript full of brackets', () => JSON.stringify({ text: '[{"\\,'.repeat(MANY) }), true],
  [
    'a long running order',
    () => JSON.stringify(Array(100_000).fill({ type: 'lyrics', sections: [1] })),
    true,
  ],
  ['lists in lists', () => '['.repeat(MANY), false],
  ['lists in lists behind a text', () => `["\\\\",${'['.repeat(600)}`, false],
  ['very many things', () => `[${'{},'.repeat(MANY)}1]`, false],
  ['very many numbers', () => `[${'1,'.repeat(MANY)}1]`, false],
])('JSON with %s', (_name, write, isRead) => {
  expect(isPlain(Buffer.from(write()))).toBe(isRead)
})
