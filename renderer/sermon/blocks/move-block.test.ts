// @vitest-environment happy-dom
import { Editor } from '@tiptap/core'
import { afterEach, describe, expect, test } from 'vitest'
import { insertVerseToEditor } from './insert-verse'
import { readMarkdown } from './markdown/read'
import { writeMarkdown } from './markdown/write'
import { moveBlockAt, stepTextBlock } from './move-block'
import { contentExtensions } from './schema'
import { checkSlashCommand } from './slash-command'
import { findMeantItem, findSlashItems } from './slash-items'

/**
 * The helpers below share this one editor, so a test has to call write before find, text or ahead
 * have a document to read.
 */
let editor: Editor
afterEach(() => editor?.destroy())

/** An editor with the cursor before the word "here". */
function write(text: string): Editor {
  editor = new Editor({ element: document.createElement('div'), extensions: contentExtensions })
  editor.commands.setContent(readMarkdown(text, editor.schema).toJSON())
  editor.commands.setTextSelection(find('here'))
  return editor
}
/**
 * A text node's position is the place before its first character, so adding the index gives the
 * place before the word. The last text node that has the word wins; without one the result stays
 * 1, just inside the first block.
 */
function find(word: string): number {
  let found = 1
  editor.state.doc.descendants((node, position) => {
    const index = node.isText ? node.text!.indexOf(word) : -1
    if (index >= 0) found = position + index
  })
  return found
}
const text = () => writeMarkdown(editor.state.doc)
/** The words behind the cursor. */
const ahead = () => {
  const { doc, selection } = editor.state
  // The end is held within the document: before "f6" in the last paragraph only three positions
  // are left, not four.
  return doc.textBetween(selection.from, Math.min(selection.from + 4, doc.content.size), '|')
}

describe('moving a block', () => {
  // A list moves as one block, whichever point holds the cursor. In the first case the block
  // starts at 3 and "here" at 6; once the block is at 0 the cursor goes to 0 + 3, which is before
  // "here" again.
  test.each<['up' | 'down', string, string]>([
    ['up', 'a\n\nb here', 'b here\n\na'],
    ['up', 'here\n\na', 'here\n\na'],
    ['down', 'here\n\na\n\nb', 'a\n\nhere\n\nb'],
    ['down', 'a\n\nhere', 'a\n\nhere'],
    ['up', 'a\n\n- b\n- c here\n\nd', '- b\n- c here\n\na\n\nd'],
    ['up', 'a\n\n---\n\nhere', 'a\n\n---\n\nhere'],
    ['down', 'here\n\n---', 'here\n\n---'],
  ])('%s: %j', (direction, before, after) => {
    write(before)
    moveBlockAt(editor, editor.state.selection.from, direction)
    expect(text()).toBe(after)
    expect(ahead()).toBe('here')
  })
})

test('the cursor steps from text to text, and stays at the end', () => {
  write('here\n\n- a1\n\n| b2 | c3 |\n| --- | --- |\n| d4 | e5 |\n\nf6')
  // Six texts follow "here", so the seventh step finds no later start and leaves the cursor in
  // "f6".
  const seen = Array.from({ length: 7 }, () => {
    stepTextBlock(editor, 1)
    return ahead().slice(0, 2)
  })
  expect(seen).toEqual(['a1', 'b2', 'c3', 'd4', 'e5', 'f6', 'f6'])
  stepTextBlock(editor, -1)
  expect(ahead().slice(0, 2)).toBe('e5')
})

/**
 * The dot is escaped because "16. " at the start of a line would open a numbered list in Markdown.
 * The last word is typed after the verse went in, so its place outside the quotation shows where
 * the cursor was left.
 */
const VERSE = '> 约翰福音 3:16\n>\n> 16\\. 神爱世人\n\n然后'

test.each([
  ['a text', 'a here b\n\nc', `a here b\n\n${VERSE}\n\nc`],
  ['a point', '- here\n- b\n\nc', `- here\n- b\n\n${VERSE}\n\nc`],
  ['a quotation', '> here', `> here\n\n${VERSE}`],
  ['a table', '| here |\n| --- |', `| here |\n| --- |\n\n${VERSE}`],
])('Scripture goes below %s, with room to write on', (_place, before, after) => {
  write(before)
  insertVerseToEditor(editor, '约翰福音 3:16', '16. 神爱世人')
  editor.commands.insertContent('然后')
  expect(text()).toBe(after)
})

test.each([
  ['here', VERSE],
  ['> here', VERSE],
  ['- a\n- here\n- b', `- a\n- b\n\n${VERSE}`],
  ['| here |\n| --- |', `| here |\n| --- |\n\n${VERSE}`],
])('a line selected as a whole gives way to it, as in %j, but no cell does', (before, after) => {
  write(before)
  const { from } = editor.state.selection
  // Four positions cover "here", which is all the text of its block in each of these cases.
  editor.commands.setTextSelection({ from, to: from + 4 })
  insertVerseToEditor(editor, '约翰福音 3:16', '16. 神爱世人')
  editor.commands.insertContent('然后')
  expect(text()).toBe(after)
})

// An empty query is still a command, while undefined means there is none. The last two cases set
// the limit: 19 characters after the sign pass, 20 don't.
test.each([
  ['/', ''],
  ['词 /h', 'h'],
  ['、经文', '经文'],
  ['词 、', undefined],
  ['一、二', undefined],
  ['今天和/或', undefined],
  ['2027/3/1', undefined],
  ['//经文', undefined],
  ['/h ', undefined],
  [`/${'x'.repeat(19)}`, 'x'.repeat(19)],
  [`/${'x'.repeat(20)}`, undefined],
])('after typing %j the command is %j', (typed, query) => {
  write('here')
  // There is no real layout in happy-dom, so fixed coordinates stand in for measured ones.
  editor.view.coordsAtPos = () => ({ top: 0, bottom: 0, left: 0, right: 0 })
  editor.commands.insertContentAt(1, { type: 'text', text: typed })
  editor.commands.setTextSelection(1 + typed.length)
  expect(checkSlashCommand(editor)?.query).toBe(query)
})

test.each([
  ['h', ['heading1', 'heading2', 'heading3', 'heading4', 'horizontalRule']],
  ['经文', ['blockquote', 'bible']],
  ['TABLE', ['table']],
  ['?', []],
])('"%s" finds %j', (query, ids) => {
  expect(findSlashItems(query).map(({ id }) => id)).toEqual(ids)
})

test.each([
  ['', true, '一级标题'],
  ['h2', true, '二级标题'],
  ['要', true, '要点列表'],
  // Its description has the word, but no command is called so.
  ['或', true, undefined],
  ['', false, undefined],
  ['经', false, undefined],
  ['经文', false, '经文/引用'],
])('whoever types "/%s" and Enter, alone in the line: %s, means %s', (query, isAlone, label) => {
  const items = findSlashItems(query)
  // When no item is meant, the index hits nothing in the list and the label comes out as
  // undefined.
  expect(items[findMeantItem(items, query, isAlone)]?.label).toBe(label)
})
