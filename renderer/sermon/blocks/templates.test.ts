import { expect, test } from 'vitest'
import { SERMON_TEMPLATES } from '../preaching/sermon-templates'
import { readMarkdown } from './markdown/read'
import { normaliseBody } from './replace-body'
import { schema } from './schema'

test.each(SERMON_TEMPLATES.map(({ id, body }) => [id, body]))(
  'the template %s keeps its blanks',
  (_id, body) => {
    const blanks = (text: string) => text.match(/_+/g)?.map(({ length }) => length)
    expect(blanks(readMarkdown(body, schema).textContent)).toEqual(blanks(body))
    // Whether a template was touched shows by comparing it with itself, written by the same hand.
    expect(normaliseBody(normaliseBody(body))).toBe(normaliseBody(body))
  },
)
