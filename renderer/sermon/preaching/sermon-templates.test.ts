/*
 * Holds the templates to the list of ways of preaching and to their expected size and layout.
 * Templates and lengths are matched by position, so a way of preaching that is added or moved
 * needs its template and its length in the same place. The last test reads the first template, the
 * expository one, in detail.
 */
import { expect, test } from 'vitest'
import { PREACHING_TYPE_INFO } from './preaching-types'
import { SERMON_TEMPLATES } from './sermon-templates'

test('each way of preaching has its template, and a blank sheet comes last', () => {
  expect(SERMON_TEMPLATES.map(({ id }) => id)).toEqual([
    ...PREACHING_TYPE_INFO.map(({ type }) => type),
    'blank',
  ])
  const misfits = SERMON_TEMPLATES.slice(0, -1).filter(
    ({ description }) => description.length < 21 || description.length > 24,
  )
  expect(misfits.map(({ description }) => `${description.length}: ${description}`)).toEqual([])
})

/** About as many characters as the preparation of each takes. */
const LENGTHS = [1550, 1350, 900, 1100, 1000, 950, 1050, 1000, 1650, 44]

test('no template is a mere skeleton', () => {
  // An expected 1550 lets a body have 1530 to 1570 characters.
  const misfits = SERMON_TEMPLATES.filter(({ body }, index) => Math.abs(body.length - LENGTHS[index]) > 20)
  expect(misfits.map(({ id, body }) => `${id}: ${body.length}`)).toEqual([])
})

test('a template leads through the steps before the sermon itself', () => {
  const { body } = SERMON_TEMPLATES[0]
  expect(body.match(/^#+ .*/gm)?.slice(0, 3)).toEqual([
    '# 讲章预备',
    '## 步骤一：选定经文与反复诵读',
    '## 步骤二：观察——经文说了什么？',
  ])
  expect(body).toContain('> 要点：\n> \u3000一、')
  expect(body.split('\n---\n')[1]).toMatch(/^\n# 讲章正文\n/)
  // Each body ends with exactly one newline, the blank one included.
  for (const { body } of SERMON_TEMPLATES) expect(body).toMatch(/[^\n]\n$/)
})
