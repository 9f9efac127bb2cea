/*
 * Checks how a manuscript becomes pages, figures and HTML, inside a real browser page. One page is
 * opened before the first test and shared by all of them; each test sends its text there and
 * compares what comes back. As the loaded module keeps its state between tests, their order
 * matters: the last one switches the way lines are rendered.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { openWithModule } from '../../tests/support/real-page'

/**
 * Has a value only in the browser page, so it may be used just inside functions given to
 * page.evaluate.
 */
declare const subject: typeof import('./parser.fixture')

let page: Page
let close: () => Promise<void>

beforeAll(async () => {
  ;({ page, close } = await openWithModule(new URL('./parser.fixture.ts', import.meta.url)))
})
afterAll(() => close())

/**
 * The text goes along as an argument, because the function runs in the browser and can't reach
 * variables of the test.
 */
const parse = (text: string) => page.evaluate((text) => subject.parseManuscript(text), text)

describe('pages', () => {
  const verseRef = { book: '约翰福音', chapter: 3, verseStart: 16, versionId: 'CUVS' }

  test.each<[name: string, body: string, pages: object[]]>([
    ['prose', 'Some words\n##### Too deep\n#No blank\n # Indented\n# \n+ Plus\n1. One', []],
    [
      'a heading with emphasis',
      '## 一、**光** #',
      [{ projectionType: 'heading', title: '一、<strong>光</strong> #' }],
    ],
    ['a heading of blanks', '#  ', [{ projectionType: 'heading', title: '' }]],
    [
      'a reference with its verse',
      '> 约翰福音 3:16\n>\n>神爱世人',
      [
        {
          projectionType: 'verse',
          title: '约翰福音 3:16',
          content: '<p>神爱世人</p>\n',
          verseRef,
          sourceLineStart: 0,
          sourceLineEnd: 2,
        },
      ],
    ],
    [
      'a quotation up to the next blank line',
      '> **约翰福音 3:16**\n神爱你\n\n阿们\n> 光\n# 盐',
      [
        { title: '约翰福音 3:16', content: '<p>神爱你</p>\n', verseRef, sourceLineEnd: 1 },
        { content: '<p>光</p>\n', sourceLineStart: 4, sourceLineEnd: 4 },
        { title: '盐' },
      ],
    ],
    [
      'a quotation',
      '> 光 <\n> 暗\n\n>',
      [{ content: '<p>光 &lt;\n暗</p>\n' }, { content: '', sourceLineStart: 3 }],
    ],
    [
      'a quotation with lists',
      '> 祷告\n> 1. 为病人\n> 3) 为孩子\n> - 为城市',
      [{ content: '<p>祷告\n1. 为病人\n3) 为孩子\n• 为城市</p>\n' }],
    ],
    [
      'points parted by an indented one',
      '- A & B\n* C\n  - D\n- E',
      [
        { projectionType: 'points', items: ['A &amp; B', 'C'], sourceLineEnd: 1 },
        { items: ['E'], sourceLineStart: 3 },
      ],
    ],
    [
      'points and a quotation with lines begun anew',
      '- 光\\\n  **约一** 1:5\n- 盐\\\\\n  - C\n\n> 约翰福音 3:16\\\n> 神爱世人',
      [
        { items: ['光\n<strong>约一</strong> 1:5', '盐\\'], sourceLineEnd: 2 },
        { title: '约翰福音 3:16', verseRef },
      ],
    ],
    ['a rule of dashes with blanks', '- - -', [{ items: ['- -'] }]],
    [
      'pictures',
      '![灯](lamp.png)\n![](b.png)\n![x](c.png) ',
      [{ projectionType: 'image', imagePath: 'lamp.png', imageCaption: '灯' }, { imagePath: 'b.png' }],
    ],
  ])('of %s', async (_name, body, pages) => {
    const { projectionSlides, stats } = await parse(body)
    expect(projectionSlides).toMatchObject(pages)
    // These bodies have neither title nor preparation, so the count is that of all pages.
    expect(stats.projectionCount).toBe(pages.length)
  })

  test('know their lines in the whole text, and the first one names the sermon and its speaker', async () => {
    const { projectionSlides, outline } = await parse('---\ntitle: A < B\ndate: 3月8日\n---\n\n# 引言')
    expect(projectionSlides).toMatchObject([
      {
        projectionType: 'title',
        title: 'A &lt; B',
        subtitle: '3月8日',
        sourceLineStart: 0,
        sourceLineEnd: 3,
      },
      { projectionType: 'heading', sourceLineStart: 5, sourceLineEnd: 5 },
    ])
    expect(outline).toEqual([{ level: 1, text: '引言', line: 5 }])
  })
})

// Each Chinese character is a word, and so is each other run between blanks: 18 characters, "#"
// and the two punctuation marks together make 20. At 150 words a minute, 224 give 1.49 and so 1,
// 225 give 1.5 and so 2; less than one minute counts as one.
test.each([
  ['Chinese characters', '# 引言\n神就是光在他毫无黑暗，我们若说光照。', 20, 1],
  ['just over a minute', 'word '.repeat(224), 224, 1],
  ['nearly two minutes', 'word '.repeat(225), 225, 2],
  ['two and a half minutes', 'word '.repeat(375), 375, 3],
])('the length of %s', async (_name, text, wordCount, estimatedMinutes) => {
  expect((await parse(text)).stats).toMatchObject({ wordCount, estimatedMinutes, charCount: text.length })
})

// Taking only the inner script out of the third row would join its halves into a new one. "&#10;"
// is a line break, which browsers skip within an address. The last row must come back unchanged,
// so that filtering too much is noticed as well.
test.each([
  ['a script between paragraphs', '<p>a</p><SCRIPT>\nx\n</SCRIPT><p>b</p>', '<p>a</p><p>b</p>'],
  ['a style that nobody closes', 'a <style> b', 'a  b'],
  ['a tag hidden in another', '<scr<script>x</script>ipt>alert(1)', 'alert(1)'],
  ['an event handler', '<img src="a.png" onerror="x">', '<img src="a.png">'],
  ['an address that runs', '<a href="java&#10;script:x">b</a>', '<a>b</a>'],
  [
    'nothing',
    '<h2>a</h2><ul><li><a href="https://a.example">b</a></li></ul>',
    '<h2>a</h2><ul><li><a href="https://a.example">b</a></li></ul>',
  ],
])('%s is taken out', async (_name, html, expected) => {
  expect(await page.evaluate((html) => subject.sanitizeHtml(html), html)).toBe(expected)
})

test('a line of hundreds of thousands of signs is read at once, whatever they are', async () => {
  const parts = ['-', ' ', '[a](b) ', '](', '<script></script x>', '<script ', '<style>', '*a', '`', '章 ']
  const longest = await page.evaluate((parts) => {
    const start = performance.now()
    for (const part of parts) {
      const signs = part.repeat(400_000 / part.length)
      // U+2028 is a line end to a pattern's dot but not to split('\n'). A pattern that stumbles
      // over it fails only after 400,000 signs, and could then try again from every earlier place.
      for (const line of [`|${signs}x|`, `> ${signs}\u2028`, `# ${signs}\u2028`]) {
        subject.writeReadingText(line)
        subject.parseManuscript(line)
        // Two equal texts would be answered at once, without being read.
        subject.isOtherSermon(line, `${line}x`)
      }
    }
    return performance.now() - start
  }, parts)
  // It took minutes.
  expect(longest).toBeLessThan(40_000)
})

// By the plain CommonMark rules the asterisks between a Chinese letter and a quotation mark would
// neither open nor close bold text.
test.each([
  [
    'bold text that ends in a Chinese quotation mark',
    '他说**“你好。”**然后',
    '<p>他说<strong>“你好。”</strong>然后</p>\n',
  ],
  ['a line that goes on', 'a\nb', '<p>a\nb</p>\n'],
  ['a table', '| A |\n|---|', '<table>\n<thead>\n<tr>\n<th>A</th>\n</tr>\n</thead>\n</table>\n'],
  ['what isn’t wanted and what only looks like an address', '~~a~~ b.me', '<p><s>a</s> b.me</p>\n'],
])('%s is read as Markdown', async (_name, text, expected) => {
  expect(await page.evaluate((text) => subject.renderBlockMarkdown(text), text)).toBe(expected)
})

test('where lines are kept a line that goes on begins anew, and a talk loads nothing', async () => {
  const [text, reply] = await page.evaluate(() => {
    // Nothing here switches this back, so a test placed after this one would get the br tags, too.
    subject.keepLines()
    const picture = '![灯](https://a.example/?q=1) <img src="//a.example">'
    const reply = `${picture} <b style="background: url(//a.example)">b</b>`
    return [subject.renderBlockMarkdown('a\nb'), subject.renderChatMarkdown(reply)]
  })
  expect(text).toBe('<p>a<br>\nb</p>\n')
  expect(reply).toBe('<p><a href="https://a.example/?q=1">灯</a> <img> <b>b</b></p>\n')
})
