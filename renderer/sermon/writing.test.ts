// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getNextSundayDateString } from '../../bridge/next-sunday'
import type { BibleVerseQuery, SermonMarkdownFile } from '../../bridge/records'
import { parseManuscript } from '../manuscript/parse-manuscript'
import { combineMarkdown } from '../program/sermon-text/manuscript'
import { isPrivate, NOTES_END_LINE, readSermon } from '../program/sermon-text/preparation'
import { chooseVersion } from '../scripture/own-version'
import { createEditor } from './blocks/create-editor'
import { writeMarkdown } from './blocks/markdown/write'
import { moveBlockAt } from './blocks/move-block'
import { isMakingWord } from './blocks/unfinished-word'
import { openMarkdown, showOpening } from './markdown-files'
import { followItem, loadSermon } from './opening'
import { knownPassages, makePages, setEditor } from './page-making'
import { SERMON_TEMPLATES } from './preaching/sermon-templates'
import { describeSermon, isChanged, useSermon } from './sermon-document'
import { beginWith, changeBody, changeMeta, switchTemplate, toggleHidden, togglePinned } from './writing'

/** A sermon in its writing surface, as the window has it. */
let editor: Editor
/**
 * What the stubbed file dialog hands over. It is read at the moment of the call, so a test sets it
 * before openMarkdown.
 */
let file: SermonMarkdownFile
/**
 * Goes into each slideId, so that every load brings another item.
 */
let count = 0

/**
 * Puts a sermon into the store and a new editor around it. The order matters: the editor is
 * created with the body that loadSermon has put there, and the pages are made once the editor is
 * set. The usual header gives a title and so a title page; with an empty one the first block that
 * makes a page has index 0.
 */
function writes(body: string, header = 'title: 旧的\nauthor: 吕底亚'): void {
  const manuscript = `---\n${header}\n---\n\n${body}`
  const item = { mark: 'mark', slideId: `item ${++count}`, manuscriptFilePath: '/旧.md', meta: null }
  loadSermon({ ...item, manuscript, projectionSlides: [] })
  editor = createEditor(
    document.createElement('div'),
    useSermon.getState().body,
    () => false,
    () => {},
  )
  // Every finished change goes back to the store as Markdown. Letters of a word that an input
  // method is still making are held back.
  editor.on('update', () => {
    if (!isMakingWord(editor)) changeBody(writeMarkdown(editor.state.doc))
  })
  setEditor(editor)
  makePages()
}

beforeEach(() => {
  // With a clock of its own, a test decides when delayed work such as the lookup of verses goes
  // on.
  vi.useFakeTimers()
  vi.stubGlobal('sermonDesk', { keepDraft: () => {} })
  // The bridge to the shell answers with nothing found. Tests that need verses or versions put
  // their own functions over these.
  vi.stubGlobal('church', {
    saveSermonToProgram: async () => {},
    getBibleVerses: async () => [],
    getBibleBooks: async () => [],
    openSermonMarkdown: async () => file,
  })
})
afterEach(() => {
  // The editor is let go before it is destroyed, so that nothing reaches for one that is gone.
  setEditor(null)
  editor.destroy()
  // What still waits is dropped while the clock is the false one.
  vi.clearAllTimers()
  vi.useRealTimers()
})

/**
 * Title, author, way of preaching, file and text in one list, so that a single comparison shows
 * whether all of them moved together.
 */
const heading = () => {
  const { meta, manuscriptFilePath, body } = useSermon.getState()
  return [meta.title, meta.author, meta.preachingType, manuscriptFilePath, body]
}
const old = ['旧的', '吕底亚', undefined, '/旧.md', '旧文']

test('an undo after opening a file brings back what stood above the text, too, and a redo the other', async () => {
  writes('旧文')
  file = { content: '---\ntitle: 新的\n---\n\n新文', filePath: '/新.md' }
  await openMarkdown()
  expect(heading()).toEqual(['新的', undefined, undefined, '/新.md', '新文'])
  // Typed after the file was opened. The undo must bring back 吕底亚 all the same, and the redo must
  // bring 提摩太 and not the missing author of the file.
  changeMeta({ ...useSermon.getState().meta, author: '提摩太' })
  editor.commands.undo()
  expect(heading()).toEqual(old)
  editor.commands.redo()
  expect(heading()).toEqual(['新的', '提摩太', undefined, '/新.md', '新文'])
})

test('a header that is pasted with its text fills in what stands above it, and goes with it', () => {
  // A date stands there already, next Sunday's. The pasted 2020-02-02 takes its place
  // nevertheless.
  writes('', `date: ${getNextSundayDateString()}`)
  const manuscript = '---\r\ntitle: 新的\r\ndate: 2020-02-02\r\n标签: 讲道\r\n---\r\n\r\n# 一\r\n\r\n新文'
  const read = () => {
    const { meta, body } = useSermon.getState()
    return combineMarkdown(meta, body)
  }
  const before = read()
  editor.view.pasteText(manuscript)
  // Apart from the carriage returns the manuscript is the same letter for letter, with the key 标签
  // and the order of the lines.
  expect(read()).toBe(manuscript.replaceAll('\r', ''))
  editor.commands.undo()
  expect(read()).toBe(before)
  editor.commands.redo()
  expect(read()).toBe(manuscript.replaceAll('\r', ''))

  writes('旧文')
  editor.commands.focus('end')
  editor.view.pasteText('---\ntitle: 新的\nscripture: 约翰一书 1:5\n---\n\n新文')
  // Pasted behind a text that stays, the header only fills gaps: the title is kept, the missing
  // scripture is added, and the words go on in the same paragraph.
  expect(read()).toBe('---\ntitle: 旧的\nauthor: 吕底亚\nscripture: 约翰一书 1:5\n---\n\n旧文新文')
})

test('what a note program has written above a sermon is still there after it was written on here', async () => {
  writes('旧文')
  // A list and a comment line are more than the sermon's own fields hold, and they have to come
  // out again as they were written.
  file = { content: '---\ntitle: 新的\ntags:\n  - 讲道\n# 草稿\n---\n\n新文', filePath: '/新.md' }
  await openMarkdown()
  // The size of the document less one lies inside the last block, at the end of its text.
  editor.commands.insertContentAt(editor.state.doc.content.size - 1, '！')
  expect(describeSermon(useSermon.getState()).manuscript).toBe(`${file.content}！`)
  // One undo for the exclamation mark, one for the opening of the file.
  editor.commands.undo()
  editor.commands.undo()
  expect(describeSermon(useSermon.getState()).manuscript).toBe(
    '---\ntitle: 旧的\nauthor: 吕底亚\n---\n\n旧文',
  )
})

test('an undo after another way of preaching leaves the title that was typed since', () => {
  writes('旧文')
  switchTemplate({
    id: '',
    name: '',
    description: '',
    icon: '',
    meta: {},
    preachingType: 'topical',
    body: '一',
  })
  // The title is typed after the switch, so it belongs to no step of the history. The undo takes
  // back the way of preaching and the text alone.
  changeMeta({ ...useSermon.getState().meta, title: '更好的' })
  editor.commands.undo()
  expect(heading()).toEqual(['更好的', ...old.slice(1)])
})

/**
 * Makes the pages at once, without waiting for a pause, and describes each in a few words. A page
 * without a title, such as a quotation, leaves only its marks: “hidden” when it is hidden, an
 * empty string when it is shown.
 */
const pages = () => {
  makePages()
  return useSermon
    .getState()
    .projectionSlides.map(({ title, hidden, projectionType }) =>
      [title, hidden && 'hidden', projectionType === 'custom' && 'pinned'].filter(Boolean).join(' '),
    )
}
/**
 * Finds a block of the top level by its whole text. Of several equal ones it takes the last, and
 * without a match both ends are 0. The range includes the borders of the block, so its text lies
 * between from + 1 and to - 1.
 */
const select = (text: string) => {
  let range = { from: 0, to: 0 }
  editor.state.doc.forEach((block, position) => {
    if (block.textContent === text) range = { from: position, to: position + block.nodeSize }
  })
  return range
}

test.each<[name: string, change: () => void, comeBack: () => void]>([
  [
    'all of it was typed over',
    () => {
      editor.commands.selectAll()
      editor.commands.insertContent('x')
    },
    () => editor.commands.undo(),
  ],
  [
    'it was deleted letter by letter',
    () => {
      // First 应 goes, then 回. The pages are made after each letter, so the decision has to outlast
      // a heading that was reworded before it was gone.
      for (const rest of ['回应', '回']) {
        const { to } = select(rest)
        editor.commands.deleteRange({ from: to - 2, to: to - 1 })
        pages()
      }
    },
    () => {
      // How many letters the history puts into one step doesn't matter here.
      while (editor.can().undo()) editor.commands.undo()
    },
  ],
  [
    'it was cut out and put in elsewhere',
    () => {
      // The mark is the one that the editing view sets on a real cut.
      editor.view.dispatch(editor.state.tr.delete(0, editor.state.doc.content.size).setMeta('uiEvent', 'cut'))
    },
    () => editor.view.pasteText('# 祷告\n\n# 回应\n\n# 祷告\n\n光'),
  ],
])(
  'what was decided about a page is there again when its text comes back after %s',
  (_name, change, comeBack) => {
    // The hidden heading stands between two equal ones, so a decision that comes back to the wrong
    // place would show.
    writes('# 祷告\n\n# 回应\n\n# 祷告\n\n光', '')
    toggleHidden(1)
    togglePinned(select('光').from, '光')
    const before = pages()
    expect(before).toEqual(['祷告', '回应 hidden', '祷告', '光 pinned'])
    change()
    // Makes sure that something was lost, as the last comparison would otherwise prove nothing.
    expect(pages()).not.toEqual(before)
    comeBack()
    expect(pages()).toEqual(before)
  },
)

test('a manuscript that is pasted over last week’s says what stands above it, but for what was typed there since', () => {
  writes(LIGHT, 'title: 在光中行走\nauthor: 吕底亚\nscripture: 约翰一书 1:5')
  // Typed for this text by hand, so the 罗马书 5:5 of the pasted header doesn't replace it. The
  // author stays for another reason: the pasted header names none.
  changeMeta({ ...useSermon.getState().meta, scripture: '罗马书 5:1-5' })
  paste(`---\ntitle: 盼望\nscripture: 罗马书 5:5\n---\n\n${HOPE}`)
  expect(useSermon.getState().meta).toMatchObject({
    title: '盼望',
    author: '吕底亚',
    scripture: '罗马书 5:1-5',
  })
  // The undo gives back the title that the paste had changed, and leaves the scripture that was
  // typed outside the history.
  editor.commands.undo()
  expect(useSermon.getState().meta).toMatchObject({ title: '在光中行走', scripture: '罗马书 5:1-5' })
})

/** As its window has it next week, when nobody has decided about anything yet. */
function loadSermonAgain(): void {
  // The same text and pages come in as a new item. From then on what was hidden or pinned is a
  // decision of last week, which only this text may keep.
  const { projectionSlides, meta, body } = useSermon.getState()
  const item = { mark: 'mark', slideId: `next week ${++count}`, manuscriptFilePath: '', meta }
  loadSermon({ ...item, manuscript: combineMarkdown(meta, body), projectionSlides })
  // The editor stays the same one, so its text needn't be written again.
  setEditor(editor)
}

/**
 * Both sermons have six blocks in the same order and share the headings 引言 and 结论. Equal words in
 * an equal place must not be enough to hand on what was decided last week.
 */
const LIGHT =
  '# 引言\n\n上个月停电，整栋楼的人都走到走廊里来。\n\n# 神就是光\n\n他毫无黑暗。\n\n# 结论\n\n愿光照着你们。'
const HOPE =
  '# 引言\n\n医院的候诊室里，每个人都在等一个名字。\n\n# 盼望不至于羞耻\n\n因为神的爱浇灌在我们心里。\n\n# 结论\n\n忍耐生老练。'
const paste = (text: string) => {
  editor.commands.selectAll()
  editor.view.pasteText(text)
}

test.each<[name: string, replace: () => void | Promise<void>]>([
  ['pasted over it', () => paste(HOPE)],
  [
    'put in after that was deleted',
    () => {
      // The update is sent on purpose: the store has to see the empty text, and pages are made of
      // it before the other sermon comes.
      editor.commands.clearContent(true)
      pages()
      paste(HOPE)
    },
  ],
  [
    'opened from a file',
    () => {
      file = { content: HOPE, filePath: '/新.md' }
      // The result of the opening is dropped, since the table expects a function that gives
      // nothing back.
      return openMarkdown().then(() => {})
    },
  ],
  [
    'typed over it',
    () => {
      editor.commands.selectAll()
      // Typed block by block, with pages made after each, as they would be at every pause. The
      // split takes on the kind of the block before it, so the new one is set back to a paragraph.
      for (const block of HOPE.split('\n\n')) {
        editor.commands.insertContent(block.replace('# ', ''))
        if (block.startsWith('#')) editor.commands.setNode('heading', { level: 1 })
        pages()
        editor.commands.splitBlock()
        editor.commands.setNode('paragraph')
      }
    },
  ],
  [
    'written over it paragraph by paragraph',
    () => {
      // The blocks of both sermons are paired by index. The text is replaced between the borders,
      // so every block stays in the document and only its words change, which looks most like a
      // correction.
      const next = HOPE.split('\n\n')
      for (const [index, block] of LIGHT.split('\n\n').entries()) {
        const { from, to } = select(block.replace('# ', ''))
        editor.commands.insertContentAt({ from: from + 1, to: to - 1 }, next[index].replace('# ', ''))
        pages()
      }
    },
  ],
])('next week’s sermon hides nothing that was hidden last week: %s', async (_name, replace) => {
  writes(LIGHT, '')
  toggleHidden(2)
  // Pinning gives a paragraph a page; without it, paragraphs have none.
  togglePinned(select('他毫无黑暗。').from, '他毫无黑暗。')
  const before = pages()
  expect(before).toEqual(['引言', '神就是光', '他毫无黑暗。 pinned', '结论 hidden'])
  loadSermonAgain()
  expect(pages()).toEqual(before)
  await replace()
  // 结论 is there again with the same word, yet it isn't hidden.
  expect(pages()).toEqual(['引言', '盼望不至于羞耻', '结论'])
  // A decision for the new sermon. The undo must put last week's in its place, and the redo must
  // bring this one back.
  toggleHidden(0)
  while (editor.can().undo()) editor.commands.undo()
  expect(pages()).toEqual(before)
  while (editor.can().redo()) editor.commands.redo()
  expect(pages()).toEqual(['引言 hidden', '盼望不至于羞耻', '结论'])
})

test('what is hidden in the first minutes stays so, however often the first words are written anew', () => {
  writes('', '')
  editor.commands.insertContent('上个月停电，整栋楼的人都走到走廊里来。')
  // The heading is put above the paragraph that is there already, so the sermon grows out of an
  // empty page in two steps.
  editor.view.dispatch(
    editor.state.tr.insert(0, editor.schema.node('heading', { level: 1 }, editor.schema.text('引言'))),
  )
  expect(pages()).toEqual(['引言'])
  toggleHidden(0)
  const { to } = select('引言')
  // From the first letter below the heading to the last of the document: no word of the paragraph
  // is left. The heading stays hidden nevertheless, as this sermon has taken no other one's place.
  editor.commands.insertContentAt(
    { from: to + 1, to: editor.state.doc.content.size - 1 },
    '你有没有在黑暗里等过一个人？',
  )
  expect(pages()).toEqual(['引言 hidden'])
})

/**
 * Two notes, the line that ends them, the heading of the sermon and its first page. The heading
 * 讲章正文 makes no page itself, so three pages come of it.
 */
const SERMON = `> 印象\n\n> 难点\n\n${NOTES_END_LINE}\n\n# 讲章正文\n\n# 一`

test('the preparation is hidden until its pages are shown one by one, and they stay shown', () => {
  writes(SERMON, '')
  expect(pages()).toEqual(['hidden', 'hidden', '一'])
  // Shows the second note alone. Changing the first one must neither show that nor hide this
  // again.
  toggleHidden(1)
  editor.commands.insertContentAt(1, '第一')
  expect(pages()).toEqual(['hidden', '', '一'])
  // A new note above the others is hidden like every fresh one, and the shown note is still shown,
  // now as the third page.
  editor.commands.insertContentAt(0, { type: 'blockquote', content: [{ type: 'paragraph' }] })
  expect(pages()).toEqual(['hidden', 'hidden', '', '一'])
})

test('a programme without the notes brings none of them to the wall, also when they repeat the sermon', () => {
  // The notes hold the same heading and the same quotation as the sermon, so words alone can't
  // tell which pages the programme has.
  writes(`# 一\n\n> 光\n\n${NOTES_END_LINE}\n\n# 讲章正文\n\n# 一\n\n> 光`, '')
  const { projectionSlides, meta, body } = useSermon.getState()
  const kept = projectionSlides.filter(({ hidden }) => !hidden)
  // One of them was made in another way, and is known by less.
  const older = kept.map((page) => (page.content ? { ...page, id: 'sp_verse_9_x' } : page))
  const manuscript = combineMarkdown(meta, body)
  const item = { mark: 'mark', slideId: 'again', manuscript, manuscriptFilePath: '', meta }
  // Only the two pages of the sermon come in. The window has to make those of the notes anew, and
  // hidden.
  loadSermon({ ...item, projectionSlides: older })
  setEditor(editor)
  expect(pages()).toEqual(['一 hidden', 'hidden', '一', ''])
})

test('a note that is taken into the sermon is seen, and what is taken out of it isn’t', () => {
  writes('# 讲章预备\n\n> 印象\n\n> 难点\n\n# 讲章正文\n\n> 一\n\n> 二', '')
  // Leaves out the first page, that of the heading 讲章预备, and marks hidden ones with a dash behind
  // their text.
  const contents = () => {
    makePages()
    return useSermon
      .getState()
      .projectionSlides.slice(1)
      .map((page) => page.title ?? `${page.content}${page.hidden ? '–' : ''}`)
  }
  expect(contents()).toEqual(['印象–', '难点–', '一', '二'])
  const { from, to } = select('难点')
  const note = editor.state.doc.slice(from, to)
  // Cut and paste are sent as two changes with pages made in between, so the note is gone for a
  // while. Coming back among the pages of the sermon, it must not bring its hiding along.
  editor.view.dispatch(editor.state.tr.delete(from, to).setMeta('uiEvent', 'cut'))
  expect(contents()).toEqual(['印象–', '一', '二'])
  editor.view.dispatch(editor.state.tr.insert(select('一').to, note.content).setMeta('uiEvent', 'paste'))
  expect(contents()).toEqual(['印象–', '一', '难点', '二'])
  // The block above 一 is the heading 讲章正文. Changing places with it makes 一 a note, which is
  // hidden.
  moveBlockAt(editor, select('一').from, 'up')
  expect(contents()).toEqual(['印象–', '一–', '难点', '二'])
})

test('a sermon that is put in right after its template was chosen lands below its heading, and notes where they are wanted', () => {
  writes('', '')
  const [template] = SERMON_TEMPLATES
  beginWith(template)
  editor.view.pasteText('神就是光。\n\n# 在他毫无黑暗')
  const visible = () => pages().filter((page) => !page.endsWith('hidden'))
  // The pasted heading stands before the template's own 引言, so the text has landed at the
  // beginning of the sermon and not behind it.
  expect(visible().slice(0, 2)).toEqual(['在他毫无黑暗', '引言'])
  editor.commands.undo()
  expect(visible()[0]).toBe('引言')
  // Once something is typed into the template, a paste is no longer the sermon as a whole, and 引言
  // stays the first page that is shown.
  editor.commands.insertContent('很亮')
  editor.view.pasteText('一\n\n# 二')
  expect(visible()[0]).toBe('引言')
})

test.each<[name: string, begin: () => void]>([
  ['a template with notes of its own', () => beginWith(SERMON_TEMPLATES[0])],
  ['the blank one', () => beginWith(SERMON_TEMPLATES.at(-1)!)],
  [
    'the blank one, in which somebody has begun',
    () => {
      // Loads once more over the empty sermon and leaves the cursor in an empty paragraph below
      // the greeting.
      writes('# 讲章正文\n\n平安。', '')
      editor.commands.focus('end')
      editor.commands.splitBlock()
    },
  ],
])('a manuscript that is put into %s is seen whole, and its notes by nobody', (_name, begin) => {
  writes('', '')
  begin()
  makePages()
  editor.view.pasteText('# 讲章预备\n\n> 王姊妹\n\n# 讲章正文\n\n# 神就是光')
  const visible = () => pages().filter((page) => !page.endsWith('hidden'))
  expect(visible()).toEqual(['神就是光'])
  // Whatever its headings are called from then on.
  editor.commands.insertContentAt(select('讲章预备').from + 1, '我的')
  editor.commands.insertContentAt(select('讲章正文').to - 1, '：不要怕')
  // 讲章正文 had no page; with more words it is an ordinary heading and has one.
  expect(visible()).toEqual(['讲章正文：不要怕', '神就是光'])
  expect(readSermon(useSermon.getState().body)).toBe('# 讲章正文：不要怕\n\n# 神就是光')
})

test('the letters of an input method are nobody else’s until they are a word', async () => {
  // Sends the bare event to the editable element, as an input method would around its word.
  const types = (type: string) => editor.view.dom.dispatchEvent(new Event(type))
  writes('# 直到永', '')
  editor.commands.focus('end')
  types('compositionstart')
  editor.commands.insertContent('yuan')
  // The letters stand in the editor, but neither the text in the store nor the pages know of them.
  expect([useSermon.getState().body, ...pages()]).toEqual(['# 直到永', '直到永'])
  // The four letters “yuan” make way for the finished sign.
  editor.commands.deleteRange({ from: editor.state.selection.from - 4, to: editor.state.selection.from })
  editor.commands.insertContent('远')
  types('compositionend')
  // The finished word reaches the store shortly after the event, so the clock has to move on a
  // little.
  await vi.advanceTimersByTimeAsync(1)
  expect([useSermon.getState().body, ...pages()]).toEqual(['# 直到永远', '直到永远'])
})

test('a sermon that is put in over its template isn’t hidden with the preparation', () => {
  writes('# 讲章预备\n\n> 印象\n\n# 讲章正文', '')
  expect(pages()).toEqual(['讲章预备 hidden', 'hidden'])
  // The paste takes the headings of the preparation away together with the notes, so nothing is
  // left that would make the new text private.
  editor.commands.selectAll()
  editor.view.pasteText('# 神就是光\n\n> 光')
  expect(pages()).toEqual(['神就是光', ''])
})

test('a sermon whose preparation is on the wall already keeps it there, also when another text is taken back', async () => {
  writes(SERMON, '')
  const { item, projectionSlides, meta, body } = useSermon.getState()
  // Their ids were made of other words.
  const shown = projectionSlides.map(({ hidden: _, isNote: __, ...page }) => ({ ...page, id: `${page.id}x` }))
  const manuscript = combineMarkdown(meta, body)
  loadSermon({
    mark: 'mark',
    slideId: 'old',
    manuscript,
    projectionSlides: shown,
    manuscriptFilePath: '',
    meta,
  })
  // Makes sure that the load took place; otherwise the test would go on with the sermon before it.
  expect(useSermon.getState().item).not.toBe(item)
  setEditor(editor)
  const before = ['', '', '一']
  expect(pages()).toEqual(before)
  // The new heading moves every block down, and the notes have to stay shown in their new places.
  editor.commands.insertContentAt(0, { type: 'heading', content: [{ type: 'text', text: '零' }] })
  expect(pages()).toEqual(['零', ...before])
  editor.commands.undo()
  file = { content: '# 讲章预备\n\n> 悄悄话\n\n# 讲章正文', filePath: '/新.md' }
  await openMarkdown()
  // That notes were shown belongs to the text before. Those of the opened file begin hidden.
  expect(pages()).toEqual(['讲章预备 hidden', 'hidden'])
  editor.commands.undo()
  expect(pages()).toEqual(before)
})

test.each([
  ['that has passed', '2027-01-03', '2027-01-10'],
  ['of this morning', '2027-01-05', '2027-01-05'],
  ['that somebody has put into words', '元旦', '元旦'],
])('another sermon in last week’s place has its own day instead of one %s', (_name, last, date) => {
  // A Tuesday, so the Sunday before is January 3 and the next one January 10.
  vi.setSystemTime('2027-01-05T09:00')
  writes(LIGHT, `title: 光\ndate: ${last}`)
  const day = () => {
    makePages()
    return useSermon.getState().meta.date
  }
  // Two more signs leave it the same sermon, so even a day that has passed stays.
  editor.commands.insertContentAt(1, '再说')
  expect(day()).toBe(last)
  paste(HOPE)
  expect(day()).toBe(date)
  // The day goes through the history with the text: back to last week's, and forward again to the
  // new one.
  editor.commands.undo()
  expect(day()).toBe(last)
  editor.commands.redo()
  expect(day()).toBe(date)
  // So does one that begins where a template has waited since then.
  writes(SERMON_TEMPLATES.at(-1)!.body, `date: ${last}`)
  expect(day()).toBe(date)
  // Typed for this sermon, it stays, whatever day that is.
  writes(LIGHT, `title: 光\ndate: ${last}`)
  changeMeta({ ...useSermon.getState().meta, date: '2026-12-25' })
  paste(HOPE)
  expect(day()).toBe('2026-12-25')
})

test('what stands above “讲章正文” in a file is hidden until somebody says that it is no note', async () => {
  writes('# 旧', '')
  file = { content: '> 约翰一书 1:5\n\n# 讲章正文\n\n# 一', filePath: '/新.md' }
  // The quotation stands above the heading of the sermon without a heading of notes, so it may be
  // a note or the beginning. It is hidden, and the caller is told.
  expect(await openMarkdown()).toEqual({ lacksOpening: true })
  expect(pages()).toEqual(['约翰一书 1:5 hidden', '一'])
  // Changes the text between the opening and the answer, which must not be lost when the opening
  // is shown.
  editor.commands.insertContentAt(editor.state.doc.content.size - 1, '！')
  showOpening()
  expect(pages()).toEqual(['约翰一书 1:5', '一！'])
  types('阿们', editor.state.doc.content.size - 1)
  expect(pages()).toEqual(['约翰一书 1:5', '一！阿们'])
  // One undo takes back the letters typed afterwards together with the showing. The exclamation
  // mark from before stays.
  editor.commands.undo()
  expect(pages()).toEqual(['约翰一书 1:5 hidden', '一！'])
})

test('what the operator hid of a manuscript from a file is hidden when it is opened here', () => {
  // Every block has bold words in it, so pages made from the text and pages made from the document
  // have to agree on what the markup leaves.
  writes('# **一**\n\n- **二**\n- 三\n\n> **四**', '')
  const { meta, body } = useSermon.getState()
  const manuscript = combineMarkdown(meta, body)
  // These pages are made from the Markdown, without an editor. The ones below are made from the
  // document and have to find them.
  const hidden = parseManuscript(manuscript).projectionSlides.map((page) => ({ ...page, hidden: true }))
  loadSermon({
    mark: 'mark',
    slideId: 'read',
    manuscript,
    projectionSlides: hidden,
    manuscriptFilePath: '',
    meta,
  })
  setEditor(editor)
  makePages()
  expect(useSermon.getState().projectionSlides.map((page) => page.hidden)).toEqual([true, true, true])
})

test('a pinned paragraph keeps its page through every correction, and takes it along', () => {
  writes('一\n\n神爱示人\n\n三', '')
  const { from } = select('神爱示人')
  togglePinned(from, '神爱示人')
  // Ordinary paragraphs make no page, so the pinned one is the only page. Its id shows whether it
  // is still the same.
  const [{ id }] = useSermon.getState().projectionSlides
  const read = () => {
    makePages()
    return useSermon.getState().projectionSlides.map((page) => [page.id, page.content, page.pmPos])
  }
  // The text begins at from + 1, so this replaces the third letter, 示.
  editor.commands.insertContentAt({ from: from + 3, to: from + 4 }, '世')
  expect(read()).toEqual([[id, '神爱世人', from]])
  editor
    .chain()
    .setTextSelection(from + 1)
    .splitBlock()
    .insertContentAt(from + 1, '二')
    .run()
  // The split leaves an empty paragraph above, which 二 fills. It takes up three places, so the
  // pinned text begins three further down, and the page goes with it instead of staying at the old
  // place.
  expect(read()).toEqual([[id, '神爱世人', from + 3]])
  editor.commands.undo()
  expect(read()).toEqual([[id, '神爱世人', from]])
  // Corrected and moved before the pages are made again.
  editor.commands.insertContentAt(from + 5, '。')
  editor.commands.insertContentAt(0, { type: 'paragraph', content: [{ type: 'text', text: '零' }] })
  expect(read()).toEqual([[id, '神爱世人。', from + 3]])
  // With its paragraph gone the page goes too; the undo brings it back with the same id.
  editor.commands.deleteRange(select('神爱世人。'))
  expect(read()).toEqual([])
  editor.commands.undo()
  expect(read()).toEqual([[id, '神爱世人。', from + 3]])
})

test.each<[name: string, make: () => void]>([
  ['a heading', () => editor.commands.setNode('heading', { level: 1 })],
  ['a list', () => editor.commands.toggleBulletList()],
  ['a quotation', () => editor.commands.toggleBlockquote()],
])('a pinned paragraph that is made %s for a moment keeps its page', (_name, make) => {
  writes('一\n\n神爱世人\n\n三', '')
  const { from } = select('神爱世人')
  togglePinned(from, '神爱世人')
  editor.commands.setTextSelection(from + 1)
  make()
  // The pinned page and the one that a heading, a list or a quotation has anyway.
  expect(pages()).toHaveLength(2)
  editor.commands.undo()
  expect(pages()).toEqual(['神爱世人 pinned'])
})

test('of quick edits no heading is hidden instead of another', () => {
  writes('# 一\n\n# 二\n\n# 三\n\n# 四', '')
  toggleHidden(0)
  toggleHidden(2)
  // All before the pages are made again.
  editor.commands.deleteRange(select('一'))
  editor.commands.insertContentAt(select('二').to - 1, '点')
  editor.commands.insertContentAt(select('三').to - 1, '点')
  // 二点 is now the first page, where the hidden 一 stood. Handing decisions on by index would hide
  // it and show 三点.
  expect(pages()).toEqual(['二点', '三点 hidden', '四'])
})

test('a heading that begins like one that was hidden and deleted is shown', () => {
  writes('# 回应\n\n光', '')
  toggleHidden(0)
  editor.commands.deleteRange(select('回应'))
  expect(pages()).toEqual([])
  // Put in like typed words, from neither the history nor the clipboard, so what was decided about
  // the old heading isn't looked up.
  editor.commands.insertContentAt(0, { type: 'heading', content: [{ type: 'text', text: '回应' }] })
  expect(pages()).toEqual(['回应'])
})

test.each([
  ['# 标题', '一\n二\n\n三', '# 标题一\n\n二\n\n三'],
  ['前', '一\r\n二', '前一\\\n二'],
  ['- 点', '一\n二', '- 点一\\\n  二'],
])('into %j the lines %j are pasted as lines', (body, text, expected) => {
  writes(body)
  editor.commands.setTextSelection(editor.state.doc.content.size - 1)
  // The first line goes on where the cursor stands. After a heading the second is a paragraph of
  // its own; in a paragraph or a point it is a line break, written as a backslash at the end of
  // the line.
  editor.view.pasteText(text)
  expect(useSermon.getState().body).toBe(expected)
})

test.each([
  ['2 * 3 * 4', '2 \\* 3 \\* 4'],
  ['God is __ and __ .', 'God is __ and __ .'],
  ['a == b == c', 'a == b == c'],
  ['God *is* __light__ ', 'God *is* **light** '],
])('%j is the same typed and pasted', async (text, expected) => {
  const type = (letter: string) => {
    const { view } = editor
    const { from, to } = view.state.selection
    const insert = () => view.state.tr.insertText(letter, from, to)
    // A letter is offered to the plugins first, as with real typing, so rules that turn signs into
    // markup can take it. Only when none does is it put in as it is.
    if (!view.someProp('handleTextInput', (handle) => handle(view, from, to, letter, insert))) {
      view.dispatch(insert())
    }
  }
  writes('')
  for (const letter of text) type(letter)
  const typed = useSermon.getState().body
  editor.commands.clearContent()
  editor.view.pasteHTML(`<p>${text}</p>`)
  await vi.advanceTimersByTimeAsync(0)
  // Blanks at the ends are left out of the comparison; it is about the signs that become markup or
  // are escaped.
  expect([typed.trim(), useSermon.getState().body.trim()]).toEqual([expected.trim(), expected.trim()])
})

test('a text from Word has no blanks where its markup goes on with another line', () => {
  writes('')
  editor.view.pasteHTML(
    `<h1>神就是<b>光\n，在他</b></h1><p>他说：“神\n爱世人。”\n\r\n约翰一书\n1:5 God is\nlight</p>`,
  )
  // A line end between Chinese signs vanishes, also at the edge of bold words, while one before a
  // number or between English words becomes a single blank.
  expect(useSermon.getState().body).toBe(
    '# 神就是**光，在他**\n\n他说：“神爱世人。”约翰一书 1:5 God is light',
  )
  editor.commands.selectAll()
  // In preformatted text a line end is meant, so it stays as a line break.
  editor.view.pasteHTML('<pre>神\n爱</pre>')
  expect(useSermon.getState().body).toBe('神\\\n爱')
})

test('a hidden part of a long passage stays hidden while its words are being looked up', async () => {
  // Two verses of 200 signs each, too much for one page, so the passage takes two once its words
  // are there.
  const verses = ['一', '二'].map((letter, index) => ({ Verse: index + 1, Scripture: letter.repeat(200) }))
  vi.stubGlobal('church', { ...church, getBibleVerses: async () => verses })
  writes('> 诗篇 119:1-2', '')
  await vi.advanceTimersByTimeAsync(100)
  expect(pages()).toHaveLength(2)
  toggleHidden(1)
  const { projectionSlides, item, meta, body } = useSermon.getState()
  const manuscript = combineMarkdown(meta, body)
  // Another window later, which knows no verses yet.
  knownPassages.clear()
  // Without the words only one page can be made at first. What was decided about the second has to
  // wait until the lookup has brought it back.
  loadSermon({
    mark: 'mark',
    slideId: 'later',
    manuscript,
    projectionSlides,
    manuscriptFilePath: '',
    meta: null,
  })
  expect(useSermon.getState().item).not.toBe(item)
  setEditor(editor)
  await vi.advanceTimersByTimeAsync(100)
  expect(useSermon.getState().projectionSlides.map(({ hidden }) => hidden)).toEqual([undefined, true])
})

test('a sermon that is opened again quotes the Bible it was written with, whatever was chosen since', async () => {
  const versions = ['ASV', 'KJV'].map((id) => ({ id, name: id, language: 'en', downloaded: true }))
  vi.stubGlobal('church', {
    ...church,
    getBibleVersions: async () => versions,
    // Each version answers with its own name, so the page tells which Bible was asked.
    getBibleVerses: async ({ version }: BibleVerseQuery) => [{ Verse: 16, Scripture: `The ${version}` }],
  })
  const quoted = () => useSermon.getState().projectionSlides.map(({ verseRef }) => verseRef?.resolvedText)
  chooseVersion('KJV')
  writes('> John 3:16', '')
  await vi.advanceTimersByTimeAsync(100)
  expect(quoted()).toEqual(['The KJV'])

  const { projectionSlides, meta, body } = useSermon.getState()
  chooseVersion('ASV')
  const manuscript = combineMarkdown(meta, body)
  loadSermon({ mark: 'mark', slideId: 'again', manuscript, projectionSlides, manuscriptFilePath: '', meta })
  setEditor(editor)
  await vi.advanceTimersByTimeAsync(100)
  // The pages came in with the words of KJV, and choosing ASV in the meantime doesn't change them.
  // A sermon without earlier pages, as below, takes the version chosen now.
  expect(quoted()).toEqual(['The KJV'])

  writes('> John 3:16', '')
  await vi.advanceTimersByTimeAsync(100)
  expect(quoted()).toEqual(['The ASV'])
})

test('behind a table there is always a line to go on with, and it alone changes nothing', () => {
  const table = '| 甲 | 乙 |\n| --- | --- |\n| 丙 | 丁 |'
  writes(table)
  editor.commands.focus(3)
  // The empty line behind the table is there for the cursor only. It must neither count as a
  // change to be saved nor be written into the Markdown.
  expect(isChanged(useSermon.getState())).toBe(false)
  expect(useSermon.getState().projectionSlides).toHaveLength(2)
  editor.commands.focus('end')
  editor.commands.insertContent('之后')
  expect(useSermon.getState().body).toBe(`${table}\n\n之后`)
  editor.commands.undo()
  editor.commands.undo()
  expect(writeMarkdown(editor.state.doc)).toBe(table)
})

test('what the operator hides stays hidden, wherever its text is pasted later', () => {
  writes('# 一\n\n# 二\n\n三')
  const { item, projectionSlides } = useSermon.getState()
  // The first page is that of the title and the second that of 一, so the third is 二.
  const [, , { id }] = projectionSlides
  const pages = projectionSlides.map((page) => (page.id === id ? { ...page, hidden: true } : page))
  // News from the running order: the operator has hidden 二. It is taken over without counting as a
  // change made here.
  followItem({ slideId: item!.slideId!, isInProgram: true, projectionSlides: pages, toggled: [id] })
  expect(isChanged(useSermon.getState())).toBe(false)
  const [, second] = editor.state.doc.children
  const start = editor.state.doc.firstChild!.nodeSize
  editor.commands.deleteRange({ from: start, to: start + second.nodeSize })
  // Pages are made while 二 is missing, so what was decided about it has to be kept apart until the
  // paste brings it back.
  makePages()
  editor.commands.focus('end')
  editor.view.pasteText('四\n\n# 二\n\n五')
  makePages()
  expect(useSermon.getState().projectionSlides.map(({ title, hidden }) => [title, hidden])).toEqual([
    ['旧的', undefined],
    ['一', undefined],
    ['二', true],
  ])
})

test('pictures on the web that came with a text wait to be asked for, and those put in here don’t', async () => {
  // Each request with its address and whether somebody asked for it. The checks below empty the
  // list as they read it, so each sees only what is new.
  const asked: [string, boolean][] = []
  vi.stubGlobal('sermonDesk', {
    keepDraft: () => {},
    fetchPicture: async (address: string, isAsked: boolean) => {
      asked.push([address, isAsked])
      // Without being asked for, the picture isn't fetched, and the one that came with the text
      // goes on waiting.
      return isAsked ? '/copies/1.png' : null
    },
  })
  writes('![](https://example.org/theirs.png)')
  await vi.advanceTimersByTimeAsync(0)
  expect(asked.splice(0)).toEqual([['https://example.org/theirs.png', false]])
  editor.commands.focus('end')
  editor.view.pasteText('![](https://example.org/mine.png)')
  await vi.advanceTimersByTimeAsync(0)
  expect(asked.splice(0)).toEqual([['https://example.org/mine.png', true]])
  // The button on the waiting picture asks for it.
  editor.view.dom.querySelector('button')!.click()
  await vi.advanceTimersByTimeAsync(0)
  expect(asked.splice(0)).toEqual([['https://example.org/theirs.png', true]])
  expect(editor.view.dom.querySelectorAll('img[src="file:////copies/1.png"]')).toHaveLength(2)
})

/** A title by hand, as it is typed: letter by letter, with the cursor in it. */
function types(text: string, at: number): void {
  editor.commands.setTextSelection(at)
  for (const letter of text) editor.commands.insertContent(letter)
}
/**
 * Empties a heading and types its new words, so it goes through every unfinished name on the way.
 */
function names(heading: string, text: string): void {
  const { from, to } = select(heading)
  editor.commands.deleteRange({ from: from + 1, to: to - 1 })
  types(text, from + 1)
}
/** The programme has none of the private pages, and the window makes all of them anew. */
function opensAnotherDay(): void {
  pages()
  const { meta, body, projectionSlides } = useSermon.getState()
  const manuscript = combineMarkdown(meta, body)
  const shown = projectionSlides.filter((page) => !isPrivate(page))
  // The window is closed and a new one opened: no history and no earlier decisions are left, only
  // the manuscript and the pages that aren't private.
  setEditor(null)
  editor.destroy()
  writes(body, '')
  const item = { mark: 'mark', slideId: `another day ${++count}`, manuscriptFilePath: '', meta }
  loadSermon({ ...item, manuscript, projectionSlides: shown })
  setEditor(editor)
}
const NOTES = '# 讲章预备\n\n## 印象\n\n王姊妹的婚姻\n\n> 难点'
const seen = () => pages().filter((page) => !page.endsWith('hidden'))
const move = (from: string, to: string) => {
  const range = select(from)
  const { tr, doc } = editor.state
  const block = doc.nodeAt(range.from)!
  tr.delete(range.from, range.to)
  // Both halves are one change. The place is looked up in the document as it was, so it has to be
  // mapped past the deletion.
  editor.view.dispatch(tr.insert(tr.mapping.map(select(to).from), block))
}

test.each<[name: string, change: () => void, sermon?: string[], line?: string]>([
  ['that of the notes is deleted', () => editor.commands.deleteRange(select('讲章预备'))],
  ['it gets a longer name', () => types('（马可五章）', select('讲章预备').to - 1)],
  [
    'that of the notes is deleted, and that of the sermon renamed another day',
    () => {
      // By then no heading has its usual name, and the window of the other day knows only what the
      // manuscript says.
      names('不要怕', '讲章正文')
      editor.commands.deleteRange(select('讲章预备'))
      opensAnotherDay()
      names('讲章正文', '不要怕')
    },
  ],
  ['it becomes a paragraph', () => editor.chain().setTextSelection(2).setNode('paragraph').run()],
  ['no line stands below the notes', () => names('讲章预备', '马可五章'), undefined, ''],
  [
    'that of the sermon stands among the notes',
    () => {
      // The heading that usually begins the sermon now stands above a note. The notes below it
      // must stay private, and 一 is the only page left.
      names('不要怕', '讲章正文')
      move('讲章正文', '王姊妹的婚姻')
    },
    ['一'],
  ],
  [
    'both have other names, and the cursor in one of them takes away the line above it',
    () => {
      names('讲章预备', '马可五章')
      editor.commands.setTextSelection(select('不要怕').from + 1)
      editor.commands.deleteRange({ from: select('不要怕').from - 1, to: select('不要怕').from })
    },
  ],
  [
    'they are taken back, and changed again',
    () => {
      names('讲章预备', '马可五章')
      // This also takes back the name that the test gave the sermon before the change, so both
      // headings have to be named again.
      while (editor.can().undo()) editor.commands.undo()
      names('讲章正文', '不要怕')
      names('讲章预备', '马可五章')
    },
  ],
  [
    'the whole sermon is deleted',
    () => {
      editor.commands.deleteRange({ from: select('不要怕').from, to: editor.state.doc.content.size })
      names('讲章预备', '马可五章')
    },
    [],
  ],
])(
  'notes stay private whatever becomes of the headings: %s',
  (_name, change, sermon = ['不要怕', '一'], line = '---\n\n') => {
    writes(`${NOTES}\n\n${line}# 讲章正文\n\n# 一\n\n阿`, '')
    // From here on the sermon's heading doesn't say where it begins.
    names('讲章正文', '不要怕')
    change()
    // Each round opens the sermon anew and types a little more, so a mark that got lost on the way
    // through the manuscript would show in the next one.
    for (let day = 0; day < 3; day++) {
      expect(seen()).toEqual(sermon)
      expect(readSermon(useSermon.getState().body)).not.toMatch(/王姊妹|难点/)
      opensAnotherDay()
      types('们', editor.state.doc.content.size - 1)
    }
  },
)

test('a note that is moved below the end of the notes is seen, and a new heading of the sermon tells where it begins', () => {
  writes(`${NOTES}\n\n---\n\n# 讲章正文\n\n# 一`, '')
  names('讲章正文', '不要怕')
  names('讲章预备', '马可五章')
  // Puts the heading 印象 below the line that ends the notes, where it is part of the sermon.
  move('印象', '一')
  expect(seen()).toEqual(['不要怕', '印象', '一'])
  names('不要怕', '讲章正文')
  const text = { type: 'text', text: NOTES_END_LINE }
  editor.commands.insertContentAt(editor.state.doc.content.size, { type: 'paragraph', content: [text] })
  // The end line stands behind the whole sermon as well, and yet it makes no notes of the pages
  // above it. 不要怕 is missing because 讲章正文 has no page.
  expect(seen()).toEqual(['印象', '一'])
  opensAnotherDay()
  expect(seen()).toEqual(['印象', '一'])
})

test('a copied manuscript keeps its notes private, and a single note hides nothing elsewhere', () => {
  writes(`${NOTES}\n\n# 讲章正文\n\n# 一`, '')
  names('讲章正文', '不要怕')
  names('讲章预备', '马可五章')
  const { doc, schema } = editor.state
  const copy = (from: number) =>
    editor.view.serializeForClipboard(doc.slice(from, doc.content.size)).dom.innerHTML
  // The whole manuscript, and a part that begins with the last note and goes on into the sermon.
  const [all, part] = [copy(0), copy(select('难点').from)]
  writes('', '')
  editor.view.pasteHTML(all)
  expect(seen()).toEqual(['不要怕', '一'])
  // Put over itself, it is still the same.
  editor.commands.selectAll()
  editor.view.pasteHTML(all)
  expect(seen()).toEqual(['不要怕', '一'])
  writes('# 零\n\n二', '')
  // An empty paragraph at the end takes the paste, so 二 isn't joined to it.
  editor.view.dispatch(editor.state.tr.insert(editor.state.doc.content.size, schema.node('paragraph')))
  editor.commands.focus('end')
  editor.view.pasteHTML(part)
  // The empty string is the quotation 难点: without the rest of its notes it is an ordinary page,
  // and 零 above it stays shown.
  expect(seen()).toEqual(['零', '', '不要怕', '一'])
})

test('a sermon is seen that takes the place of notes alone, and one that begins with a list', () => {
  writes(NOTES, '')
  editor.commands.selectAll()
  editor.view.pasteText('# 一\n\n阿\n\n# 二')
  expect(seen()).toEqual(['一', '二'])
  // The text right below the line is made a list, which gives the first block of the sermon a new
  // beginning. The sermon must still start with it.
  writes(`${NOTES}\n\n---\n\n阿们\n\n# 一`, '')
  editor
    .chain()
    .setTextSelection(select('阿们').from + 1)
    .toggleBulletList()
    .run()
  expect(readSermon(useSermon.getState().body)).toBe('- 阿们\n\n# 一')
})

test('an undo brings the headings back, and a sermon without notes may lose them', () => {
  writes(`${NOTES}\n\n# 讲章正文\n\n# 一`, '')
  const { body } = useSermon.getState()
  editor.commands.deleteRange(select('讲章预备'))
  editor.commands.deleteRange(select('讲章正文'))
  expect(seen()).toEqual(['一'])
  editor.commands.undo()
  editor.commands.undo()
  expect(useSermon.getState().body).toBe(body)
  // Here no notes stand above 讲章正文, so 不要怕 is seen, and deleting the heading changes nothing about
  // that.
  writes('# 不要怕\n\n# 讲章正文\n\n# 一', '')
  expect(seen()).toEqual(['不要怕', '一'])
  editor.commands.deleteRange(select('讲章正文'))
  opensAnotherDay()
  expect(seen()).toEqual(['不要怕', '一'])
})

test('a heading that begins like that of notes hides nothing once it is typed', () => {
  writes('# 一\n\n# 二', '')
  editor.commands.insertContentAt(0, { type: 'heading' })
  // Letter by letter the heading reads 讲章预备 for a moment, and 讲章正文 does so below. What that would
  // hide must not stay hidden when the words go on.
  types('讲章预备的意义', 1)
  names('二', '讲章正文的意义')
  expect(seen()).toEqual(['讲章预备的意义', '一', '讲章正文的意义'])
})

test.each([
  ['- 信\n- 望\n- 爱', '望', '- 信！\n- 爱'],
  ['1. 信\n   - 心\n2. 望\n3. 爱', '望', '1. 信\n   - 心！\n2. 爱'],
  ['- 信\n- 爱', '信', '！\n\n- 爱'],
  ['- 信\n- 爱', '爱', '- 信\n\n！'],
])('Backspace in the emptied point splits no list: of %j without %s', (before, word, after) => {
  writes(before, '')
  let at = 0
  editor.state.doc.descendants((node, position) => {
    if (node.text === word) at = position
  })
  editor.commands.deleteRange({ from: at, to: at + 1 })
  editor.commands.setTextSelection(at)
  editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'Backspace', bubbles: true }))
  // The sign shows where Backspace has left the cursor: at the end of the point above, nested or
  // not, or in a paragraph outside the list.
  editor.commands.insertContent('！')
  expect(writeMarkdown(editor.state.doc)).toBe(after)
})
