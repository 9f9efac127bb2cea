// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { readMarkdown } from '../sermon/blocks/markdown/read'
import { schema } from '../sermon/blocks/schema'
import { SERMON_TEMPLATES } from '../sermon/preaching/sermon-templates'
import { generateSlidesFromDoc } from './document-pages'
import { parseManuscript } from './parse-manuscript'
import { isPrivate, readSermon } from './preparation'

/**
 * The title given here makes the first page, which the tests below split off.
 */
const makePages = (body: string) => generateSlidesFromDoc(readMarkdown(body, schema), { title: '光' })

test.each(SERMON_TEMPLATES.map(({ name, body }) => [name, body]))(
  'of the template %s the congregation sees the title and the sermon itself',
  (_name, body) => {
    const [title, ...pages] = makePages(body)
    // Were every page private, this would be -1 and the next lines would fail, so a template must
    // have a sermon part.
    const first = pages.findIndex((page) => !isPrivate(page))
    expect(title.hidden).toBeUndefined()
    expect(pages[first].title).toMatch(/^(讲章正文|谈道大纲)$/)
    expect(pages.slice(first).some(({ hidden }) => hidden)).toBe(false)
  },
)

const NOTE = '> 第一印象：'

// After the body come the hidden flag of each page but the title, and the text that readSermon
// leaves. Pages of the sermon have undefined there, not false, as nobody has decided about them.
// In the second row the rule makes no page itself: the heading and the note above it are hidden,
// and what follows is the sermon.
test.each([
  ['in Traditional', `${NOTE}\n\n# 講章正文\n\n# 一`, [true, undefined, undefined], '# 講章正文\n\n# 一'],
  [
    'or by the line above it when that has another name',
    `# 讲章预备\n\n${NOTE}\n\n---\n\n# 在光中行走`,
    [true, true, undefined],
    '# 在光中行走',
  ],
  [
    'or by the line that ends it, whatever lines it has itself',
    `# 讲章预备\n\n${NOTE}\n\n---\n\n## 步骤二\n\n---\n\n# 在光中行走\n\n---`,
    [true, true, true, undefined],
    '# 在光中行走\n\n---',
  ],
  ['or by the next heading', '# 讲章预备\n\n## 步骤一\n\n# 光', [true, true, undefined], '# 光'],
  [
    'or by one that has lost its words',
    `# 讲章预备\n\n${NOTE}\n\n#\n\n> 弟兄姊妹\n\n# 光`,
    [true, true, undefined, undefined],
    '#\n\n> 弟兄姊妹\n\n# 光',
  ],
  [
    'or by one without words, whatever its parts are called',
    `# 讲章预备\n\n${NOTE}\n\n#\n\n## 不要怕`,
    [true, true, undefined],
    '#\n\n## 不要怕',
  ],
  ['while nothing else is written', `# 讲章预备\n\n${NOTE}`, [true, true], ''],
  ['that has none', `${NOTE}\n\n# 一`, [undefined, undefined], `${NOTE}\n\n# 一`],
])('the preparation is known by the heading of the sermon %s', (_name, body, hidden, read) => {
  const [, ...pages] = makePages(body)
  expect(pages.map((page) => page.hidden)).toEqual(hidden)
  // The header gives this way the same title page as makePages has, so both can be held against
  // the same flags: the document's pages and those read from the text must agree on where the
  // sermon begins.
  const { projectionSlides } = parseManuscript(`---\ntitle: 光\n---\n\n${body}`)
  expect(projectionSlides.slice(1).map((page) => page.hidden)).toEqual(hidden)
  expect(readSermon(body)).toBe(read)
})
