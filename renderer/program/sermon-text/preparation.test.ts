// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { SermonSlide } from '../../../bridge/records/program'
import { generateSlidesFromDoc } from '../../manuscript/document-pages'
import { readManuscriptFile } from '../../manuscript/file'
import { parseManuscript } from '../../manuscript/parse-manuscript'
import { readMarkdown } from '../../sermon/blocks/markdown/read'
import { schema } from '../../sermon/blocks/schema'
import { SERMON_TEMPLATES } from '../../sermon/preaching/sermon-templates'
import { dropNotesOf } from '../drop-notes'
import { sermon } from '../samples.fixture'
import { splitMarkdown } from './manuscript'
import { isPrivate, NOTES_END_LINE, readSermon } from './preparation'

/**
 * The first page is made of the title given here and not of the body, so the tests below take it
 * off or count it on both sides.
 */
const makePages = (body: string) => generateSlidesFromDoc(readMarkdown(body, schema), { title: '光' })

test.each(SERMON_TEMPLATES.map(({ name, body }) => [name, body]))(
  'of the template %s the congregation sees the title and the sermon itself',
  (_name, body) => {
    const [title, ...pages] = makePages(body)
    expect(title.hidden).toBeUndefined()
    const [, ...seen] = makePages(readSermon(body))
    // Hiding the notes among all pages must leave as many as making pages of the sermon alone.
    expect(pages.filter((page) => !isPrivate(page))).toHaveLength(seen.length)
    // The heading that begins the sermon stays in the text that readSermon returns, but must not
    // become a page.
    expect(seen.some((page) => isPrivate(page) || /^(讲章正文|谈道大纲)$/.test(page.title ?? ''))).toBe(false)
  },
)

/**
 * A quotation without any heading. Alone it doesn't make a text count as having notes, as the case
 * “that has none” shows.
 */
const NOTE = '> 第一印象：'

test.each([
  [
    'in Traditional',
    `# 講章預備\n\n${NOTE}\n\n# 講章正文\n\n# 一`,
    [true, true, undefined],
    '# 講章正文\n\n# 一',
  ],
  [
    'where a step is all that is left of its own headings',
    `${NOTE}\n\n## 步骤二：观察\n\n# 讲章正文`,
    [true, true],
    '# 讲章正文',
  ],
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
  [
    'that stands below them, and not by that of an empty template above',
    `# 讲章正文\n\n# 讲章预备\n\n${NOTE}\n\n# 讲章正文\n\n# 一`,
    [true, true, undefined],
    '# 讲章正文\n\n# 一',
  ],
  ['that has none', `${NOTE}\n\n# 一`, [undefined, undefined], `${NOTE}\n\n# 一`],
  [
    'that begins with its passage',
    '> 约翰一书 1:5\n\n# 讲章正文\n\n## 步骤一：祷告\n\n# 讲章预备',
    [undefined, undefined, undefined],
    '> 约翰一书 1:5\n\n# 讲章正文\n\n## 步骤一：祷告\n\n# 讲章预备',
  ],
])('the preparation is known by the heading of the sermon %s', (_name, body, hidden, read) => {
  const [, ...pages] = makePages(body)
  expect(pages.map((page) => page.hidden)).toEqual(hidden)
  // The same body read as a whole manuscript with a header must hide the same pages, or the two
  // ways to the wall would disagree.
  const { projectionSlides } = parseManuscript(`---\ntitle: 光\n---\n\n${body}`)
  expect(projectionSlides.slice(1).map((page) => page.hidden)).toEqual(hidden)
  expect(readSermon(body)).toBe(read)
})

/**
 * Two headings but one page after the title, since the first only marks where the sermon begins.
 */
const SERMON = '# 讲章正文\n\n# 一'
const STEP = '## 步骤一：观察\n\n王姊妹'
/**
 * Has a heading, but none that belongs to notes, so nothing in it tells that it is private.
 */
const OPENING = '> 约翰一书 1:5\n\n# 大纲\n\n- 光'

/** What others read of a manuscript that an earlier version has left in a programme, and of the same one as a file. */
test.each<[name: string, body: string, inProgram: string, asFile?: string]>([
  ['a template', `# 讲章预备\n\n${STEP}\n\n---\n\n${SERMON}`, SERMON],
  ['a template whose notes have another name', `# 马可五章\n\n${STEP}\n\n---\n\n${SERMON}`, SERMON],
  ['a template whose sermon has another name', `# 讲章预备\n\n${STEP}\n\n---\n\n# 不要怕`, '# 不要怕'],
  ['notes that were marked', `王姊妹\n\n${NOTES_END_LINE}\n\n${SERMON}`, SERMON],
  ['notes that somebody wrote above an empty template', `王姊妹\n\n${SERMON}`, SERMON, `王姊妹\n\n${SERMON}`],
  ['notes right above it', `王姊妹\n${SERMON}`, SERMON, `王姊妹\n${SERMON}`],
  ['a sermon written elsewhere', `${OPENING}\n\n${SERMON}`, SERMON, `${OPENING}\n\n${SERMON}`],
  ['an empty template', SERMON, SERMON],
  ['a sermon without our headings', OPENING, OPENING],
])('others read what they may of %s', (_name, body, inProgram, asFile = inProgram) => {
  // readSermon expects a body, so the header is cut off first.
  const read = (manuscript: string) => readSermon(splitMarkdown(manuscript).body)
  const manuscript = `---\ntitle: 光\n---\n\n${body}`
  const item = { ...sermon('a', []), manuscript } as SermonSlide
  const open = (slide: SermonSlide) => (dropNotesOf(slide) as SermonSlide).manuscript
  const opened = open(item)
  // With “王姊妹” right above the sermon's heading no heading tells of notes, yet in a programme of
  // an earlier version they must stay unread.
  expect(read(opened)).toBe(inProgram)
  // Opening the result once more must change nothing, or marks would pile up with each opening.
  expect(open({ ...item, manuscript: opened })).toBe(opened)
  // The wall, once the sermon window has made its pages anew.
  const seen = makePages(splitMarkdown(opened).body).filter((page) => !isPrivate(page))
  // The title page is counted on both sides.
  expect(seen).toHaveLength(makePages(inProgram).length)

  // Without that opening the text is judged by its own marks alone. “王姊妹” above “# 讲章正文” is then
  // read along with the sermon, as it might be its opening; hence the fourth column, which falls
  // back to the third.
  expect(read(manuscript)).toBe(asFile)
  // Once notesAreNamed is set, what stands above the heading is taken as it is, and the manuscript
  // comes back unchanged.
  expect(open({ ...item, notesAreNamed: true })).toBe(manuscript)
})

// Bold with a name behind it, underlined, and bold with a colon but no “#”: the last is no
// Markdown heading at all and must be known by its words.
test.each(['# **讲章正文** {#讲章正文}', '讲章正文\n====', '**讲章正文：**'])(
  'what stands above “讲章正文” in a file stays private, also when a word processor writes it as %j',
  (heading) => {
    const { manuscript, lacksOpening } = readManuscriptFile(`> 王姊妹\n\n${heading}\n\n# 一 {#一}`)
    expect(lacksOpening).toBe(true)
    const seen = makePages(manuscript).filter((page) => !isPrivate(page))
    // “光” comes from makePages. “一” has lost its “{#一}”, and the sermon's own heading has made no
    // page.
    expect(seen.map(({ title }) => title)).toEqual(['光', '一'])
    // Hidden pages are not enough: the text that others read must lack the note too.
    expect(readSermon(manuscript)).not.toContain('王姊妹')
  },
)
