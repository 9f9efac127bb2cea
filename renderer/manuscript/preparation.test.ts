import { expect, test } from 'vitest'
import { readMarkdown } from '../sermon/blocks/markdown/read'
import { schema } from '../sermon/blocks/schema'
import { SERMON_TEMPLATES } from '../sermon/preaching/sermon-templates'
import { generateSlidesFromDoc } from './document-pages'

const makePages = (body: string) => generateSlidesFromDoc(readMarkdown(body, schema), { title: '光' })

test.each(SERMON_TEMPLATES.map(({ name, body }) => [name, body]))(
  'of the template %s the congregation sees the title and the sermon itself',
  (_name, body) => {
    const [title, ...pages] = makePages(body)
    const first = pages.findIndex(({ hidden }) => !hidden)
    expect(title.hidden).toBeUndefined()
    expect(pages[first].title).toMatch(/^(讲章正文|谈道大纲)$/)
    expect(pages.slice(first).some(({ hidden }) => hidden)).toBe(false)
  },
)

test.each([
  ['in Traditional', '> 第一印象：\n\n# 講章正文\n\n# 一', [true, undefined, undefined]],
  ['that has none', '> 第一印象：\n\n# 一', [undefined, undefined]],
])('the preparation is known by the heading of the sermon %s', (_name, body, hidden) => {
  const [, ...pages] = makePages(body)
  expect(pages.map((page) => page.hidden)).toEqual(hidden)
})
