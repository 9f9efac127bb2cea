import { Editor } from '@tiptap/core'
import { Placeholder } from '@tiptap/extensions'
import { Slice } from '@tiptap/pm/model'
import { withPlainBreaks } from '../../ui/input/pasted-lines'
import { readMarkdown } from './markdown/read'
import { writeBlocks } from './markdown/write'
import { Pictures } from './pictures'
import { QuotationFolding } from './quotation-folding'
import { contentExtensions } from './schema'
import { restoreLists } from './word-lists'

const HEADING_HINTS = ['输入大标题...', '输入子标题...', '输入小标题...', '输入细标题...']

const placeholder = Placeholder.configure({
  placeholder: ({ node }) =>
    node.type.name === 'heading' ? HEADING_HINTS[node.attrs.level - 1] : '输入讲章内容... 输入 / 插入块',
})

/** The writing surface for one sermon. What other programs give it as plain text is Markdown, and so is what it gives. */
export function createEditor(
  element: HTMLElement,
  body: string,
  onKey: (event: KeyboardEvent) => boolean,
): Editor {
  const editor: Editor = new Editor({
    element,
    extensions: [...contentExtensions, placeholder, QuotationFolding, Pictures],
    editorProps: {
      attributes: {
        spellcheck: 'false',
        'aria-label': '讲章内容',
        role: 'textbox',
        'aria-multiline': 'true',
      },
      handleKeyDown: (_view, event) => onKey(event),
      transformPastedHTML: restoreLists,
      clipboardTextParser: (text) =>
        Slice.maxOpen(readMarkdown(withPlainBreaks(text).replace(/\r\n?/g, '\n'), editor.schema).content),
      clipboardTextSerializer: ({ content }) => writeBlocks(content.content),
    },
  })
  const { doc, tr } = editor.state
  const next = readMarkdown(body, editor.schema)
  // What a sermon begins with is no step to undo.
  editor.view.dispatch(
    tr
      .replaceWith(0, doc.content.size, next.content)
      .setMeta('preventUpdate', true)
      .setMeta('addToHistory', false),
  )
  return editor
}
