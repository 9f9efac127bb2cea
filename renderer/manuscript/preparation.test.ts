// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { readMarkdown } from '../sermon/blocks/markdown/read'
import { schema } from '../sermon/blocks/schema'
import { SERMON_TEMPLATES } from '../sermon/preaching/sermon-templates'
import { generateSlidesFromDoc } from './document-pages'
import { parseManuscript } from './parse-manuscript'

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
  [
    'or by the line above it when that has another name',
    '# 讲章预备\n\n> 第一印象：\n\n---\n\n# 在光中行走',
    [true, true, undefined],
  ],
  ['that has none', '> 第一印象：\n\n# 一', [undefined, undefined]],
])('the preparation is known by the heading of the sermon %s', (_name, body, hidden) => {
  const [, ...pages] = makePages(body)
  expect(pages.map((page) => page.hidden)).toEqual(hidden)
  const { projectionSlides } = parseManuscript(`---\ntitle: 光\n---\n\n${body}`)
  expect(projectionSlides.slice(1).map((page) => page.hidden)).toEqual(hidden)
})
