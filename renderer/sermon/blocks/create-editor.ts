import { Editor } from '@tiptap/core'
import { Placeholder, TrailingNode } from '@tiptap/extensions'
import { closeHistory } from '@tiptap/pm/history'
import { Fragment, type Node, Slice } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { findPlaceForSermon } from '../first-words'
import { EmptyPoint } from './empty-point'
import { bracketFootnotes } from './footnotes'
import { readMarkdown } from './markdown/read'
import { writeBlocks } from './markdown/write'
import { PastedHeader } from './pasted-header'
import { Pictures } from './pictures'
import { PrivateNotes } from './private-notes'
import { QuotationFolding } from './quotation-folding'
import { readIncoming } from './replace-body'
import { contentExtensions } from './schema'
import { SermonBorder } from './sermon-border'
import { TextTurns } from './text-number'
import { TypedMarks } from './typed-marks'
import { followWords } from './unfinished-word'
import { restoreLists } from './word-lists'
import { joinWrappedLines } from './wrapped-lines'

const HEADING_HINTS = ['输入大标题...', '输入子标题...', '输入小标题...', '输入细标题...']

const placeholder = Placeholder.configure({
  placeholder: ({ node }) =>
    node.type.name === 'heading' ? HEADING_HINTS[node.attrs.level - 1] : '输入讲章内容... 输入 / 插入块',
})

/** No key and no click leads out of a table or past a rule: there has to be a line behind it to go on with. */
const lastLine = TrailingNode.configure({ notAfter: ['heading', 'bulletList', 'orderedList', 'blockquote'] })

/**
 * An input method lets the browser type over what is selected. Of several blocks it would leave the empty shells, and an
 * empty quotation is an empty wall.
 */
function deleteBlocks(view: EditorView): false {
  const { selection, tr } = view.state
  const { $from, $to } = selection
  const isInOneBlock = $from.parent.isTextblock && $from.sameParent($to)
  if (!selection.empty && !isInOneBlock) view.dispatch(tr.deleteSelection())
  return false
}

/** A manuscript names its pictures, and can't hold those that come without an address. */
function losesPicture(data: DataTransfer | null, { size }: Slice): boolean {
  if (!data) return false
  const isFile = size === 0 && [...data.files].some(({ type }) => type.startsWith('image/'))
  return isFile || /<img\b[^>]*\ssrc=["']?(?:data|blob):/i.test(data.getData('text/html'))
}

/** The same with a paragraph for each line. */
function partLines(blocks: Fragment): Fragment {
  return Fragment.from(
    blocks.content.flatMap((block) => {
      if (block.type.name !== 'paragraph') return [block]
      const lines: Node[][] = [[]]
      for (const node of block.children) {
        if (node.type.name === 'hardBreak') lines.push([])
        else lines[lines.length - 1].push(node)
      }
      return lines.map((line) => block.copy(Fragment.from(line)))
    }),
  )
}

function pasteSermon(view: EditorView, sermon: Slice): boolean {
  const { state } = view
  const place = findPlaceForSermon(state, sermon)
  if (place === undefined) return false
  const tr = state.tr.replaceWith(place.from, place.to, state.schema.node('paragraph'))
  tr.setSelection(TextSelection.create(tr.doc, place.from + 1)).replaceSelection(sermon)
  view.dispatch(closeHistory(tr).scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste'))
  return true
}

/** The writing surface for one sermon. What other programs give it as plain text is Markdown, and so is what it gives. */
export function createEditor(
  element: HTMLElement,
  body: string,
  onKey: (event: KeyboardEvent) => boolean,
  onPictureRefused: () => void,
): Editor {
  const tellRefused = (data: DataTransfer | null, pasted: Slice) => {
    const isRefused = losesPicture(data, pasted)
    if (isRefused) onPictureRefused()
    return isRefused && pasted.size === 0
  }
  const words = followWords(() =>
    editor.emit('update', { editor, transaction: editor.state.tr, appendedTransactions: [] }),
  )
  const editor: Editor = new Editor({
    element,
    extensions: [
      ...contentExtensions,
      placeholder,
      lastLine,
      EmptyPoint,
      QuotationFolding,
      PrivateNotes,
      SermonBorder,
      PastedHeader,
      Pictures,
      TextTurns,
      TypedMarks,
    ],
    editorProps: {
      attributes: {
        spellcheck: 'false',
        'aria-label': '讲章内容',
        role: 'textbox',
        'aria-multiline': 'true',
      },
      handleKeyDown: (_view, event) => onKey(event),
      handlePaste: (view, { clipboardData }, pasted) =>
        tellRefused(clipboardData, pasted) || pasteSermon(view, pasted),
      handleDrop: (_view, { dataTransfer }, dropped) => tellRefused(dataTransfer, dropped),
      handleDOMEvents: {
        ...words,
        compositionstart: (view) => {
          words.compositionstart(view)
          return deleteBlocks(view)
        },
        beforeinput: (view, { inputType }) => inputType === 'insertText' && deleteBlocks(view),
      },
      transformPastedHTML: (html) => restoreLists(bracketFootnotes(joinWrappedLines(html))),
      clipboardTextParser: (text, { parent }) => {
        const { content } = readMarkdown(text, editor.schema)
        // A heading has one line, and no file would keep a second one there.
        return Slice.maxOpen(parent.type.name === 'heading' ? partLines(content) : content)
      },
      clipboardTextSerializer: ({ content }) => writeBlocks(content.content),
    },
  })
  const { doc, tr } = editor.state
  const next = readIncoming(body, editor.schema)
  // What a sermon begins with is no step to undo.
  editor.view.dispatch(
    tr
      .replaceWith(0, doc.content.size, next.content)
      .setMeta('preventUpdate', true)
      .setMeta('addToHistory', false),
  )
  return editor
}
