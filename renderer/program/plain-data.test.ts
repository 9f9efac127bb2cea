/*
 * Checks `sameJson` against `JSON.stringify` itself, over every pairing of a list of awkward
 * values.
 */
import { expect, test } from 'vitest'
import { sameJson } from './plain-data'

const values = [
  ...[undefined, null, 0, -0, '', 'a', false, [], {}, [null], [undefined], [1, 2], [2, 1], { 0: 1, 1: 2 }],
  ...[
    { a: 1 },
    { a: 1, b: undefined },
    { a: 1, b: null },
    { a: 1, b: 2 },
    { b: 2, a: 1 },
    { a: { b: [{ c: 1 }] } },
  ],
]

test('plain values are the same exactly when their texts are', () => {
  for (const one of values) {
    // The clone makes equal records distinct objects, so `sameJson` must compare contents instead
    // of stopping at identity.
    for (const other of structuredClone(values)) {
      const [text, others] = [one, other].map((value) => JSON.stringify(value))
      expect([text, others, sameJson(one, other)]).toEqual([text, others, text === others])
    }
  }
})
