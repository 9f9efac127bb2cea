/*
 * Checks how a document becomes projection pages, and how a pinned page goes along with its text.
 * Markdown is read into a document by the shared schema, and the pages made of it are compared
 * with written-out ones or with those that parseManuscript makes of the same text. The last test
 * calls renewPages without any changes to map, so the pinned page has to be found by its content.
 */
import { Node } from '@tiptap/pm/model'
import { expect, test } from 'vitest'
import { generateSlidesFromDoc } from '../manuscript/document-pages'
import { parseManuscript } from '../manuscript/parse-manuscript'
import { readMarkdown } from './blocks/markdown/read'
import { schema } from './blocks/schema'
import { renewPages } from './sermon-pages'

const body = `# 引言 & 光

前言

> 约翰福音 3:16
> 神 < 爱

> 光
>
> 来了

- **一** & 二
  - 里面
-

1. 不是一页

![灯](lamp.png)

#

| A | B |
| --- | --- |
| *1* | |`

test('a document makes its pages', () => {
  const doc = readMarkdown(body, schema)
  const pages = generateSlidesFromDoc(doc, { title: 'A < B', author: '吕底亚', date: '3月8日' })
  const shown = pages.map(({ id, sourceLineStart, sourceLineEnd, pmPos, pmNodeSize, ...page }) => page)
  expect(shown).toEqual([
    { projectionType: 'title', title: 'A &lt; B', subtitle: '吕底亚 | 3月8日' },
    { projectionType: 'heading', title: '引言 &amp; 光' },
    {
      projectionType: 'verse',
      title: '约翰福音 3:16',
      content: '神 &lt; 爱',
      verseRef: { book: '约翰福音', chapter: 3, verseStart: 16, versionId: 'CUVS' },
    },
    { projectionType: 'verse', content: '光\n来了' },
    { projectionType: 'points', items: ['一 &amp; 二', ''] },
    { projectionType: 'image', imagePath: 'lamp.png', imageCaption: '灯' },
    {
      projectionType: 'table',
      content:
        '<table><tr><th><p>A</p></th><th><p>B</p></th></tr><tr><td><p><em>1</em></p></td><td></td></tr></table>',
    },
  ])
  // The title page is skipped: it comes from the meta and not from a block. Here only verse and
  // table pages carry the size of their block.
  for (const { pmPos = 0, pmNodeSize, projectionType } of pages.slice(1)) {
    const block = doc.nodeAt(pmPos)!
    expect(pmNodeSize).toBe(
      projectionType === 'verse' || projectionType === 'table' ? block.nodeSize : undefined,
    )
  }
})

test('a manuscript that begins with its own title says it once', () => {
  const titles = (text: string) => {
    const doc = readMarkdown(text, schema)
    const typed = generateSlidesFromDoc(doc, { title: '在光中行走' })
    const { projectionSlides: read } = parseManuscript(`---\ntitle: 在光中行走\n---\n${text}`)
    expect(read.map((page) => page.title)).toEqual(typed.map((page) => page.title))
    return typed.map((page) => page.title)
  }
  expect(titles('# 在光中行走\n\n弟兄姊妹平安。\n\n## 引言')).toEqual(['在光中行走', '引言'])
  // Only a heading at the very beginning is taken for the title. Further down, the same words keep
  // a page of their own.
  expect(titles('# 引言\n\n## 在光中行走')).toEqual(['在光中行走', '引言', '在光中行走'])
})

test('merged and coloured cells stay so on their page', () => {
  const cell = {
    type: 'tableCell',
    attrs: { colspan: 2, backgroundColor: '#ff4d4f' },
    content: [{ type: 'paragraph' }],
  }
  const row = { type: 'tableRow', content: [cell] }
  const doc = Node.fromJSON(schema, { type: 'doc', content: [{ type: 'table', content: [row] }] })
  expect(generateSlidesFromDoc(doc, { title: '' })[0].content).toBe(
    '<table><tr><td colspan="2" style="background-color:#ff4d4f"></td></tr></table>',
  )
})

test('a pinned text takes its page along and away', () => {
  // The content is escaped as pages hold it, so it matches the text “光 <”.
  const pinned = { id: 'sp_custom_1_1', projectionType: 'custom', content: '光 &lt;', pmPos: 1 } as const
  const renew = (text: string) =>
    renewPages(
      { projectionSlides: [pinned], gonePages: [] },
      readMarkdown(text, schema),
      { title: '' },
      new Map(),
    )
  // The paragraph “一” takes up three places, its letter and its two borders, so the next block
  // begins at 3.
  expect(renew('一\n\n光 <').projectionSlides).toEqual([{ ...pinned, pmPos: 3 }])
  // One more letter makes another content, which has no place in the document.
  expect(renew('一\n\n光 <<').projectionSlides).toEqual([])
})
