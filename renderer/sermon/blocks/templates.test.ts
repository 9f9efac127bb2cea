/*
 * Sends each sermon template through Markdown reading and writing, and checks that its blanks
 * survive and that it still counts as unwritten until text is added.
 */
import { expect, test } from 'vitest'
import { isUnwritten, SERMON_TEMPLATES } from '../preaching/sermon-templates'
import { readMarkdown } from './markdown/read'
import { writeMarkdown } from './markdown/write'
import { schema } from './schema'

test.each(SERMON_TEMPLATES.map(({ id, body, preachingType }) => [id, body, preachingType]))(
  'the template %s keeps its blanks, and is known until somebody writes',
  (_id, body, preachingType) => {
    // The lengths of the runs in order: "__ and ____" gives [2, 4]. Underscores are also
    // Markdown's sign for bold, and a blank taken for one would be missing here.
    const blanks = (text: string) => text.match(/_+/g)?.map(({ length }) => length)
    const doc = readMarkdown(body, schema)
    expect(blanks(doc.textContent)).toEqual(blanks(body))
    const written = writeMarkdown(doc)
    expect(isUnwritten(written, preachingType)).toBe(true)
    expect(isUnwritten(`${written}\n\n光`, preachingType)).toBe(false)
  },
)
