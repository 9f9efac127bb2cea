/*
 * Draws a two-line border as a widget at the position where the sermon starts, worked out anew
 * from the document and never written into it. With no start, or a start at 0, nothing is drawn.
 */
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { findSermonInDoc } from '../../manuscript/document-pages'
import i18n from '../../texts'

/** Shows where the preacher's notes end: what stands above is private, and what stands below is for everybody. */
export const SermonBorder = Extension.create({
  name: 'sermonBorder',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        decorations: ({ doc }) => {
          const start = findSermonInDoc(doc)
          if (!start) return null
          const isOpen = start > doc.content.size
          const lines = [
            i18n.t('editor:sermon.notesEnd'),
            isOpen ? i18n.t('editor:sermon.sermonToCome') : i18n.t('editor:sermon.sermonBegins'),
          ]
          // Notes without an end yet put the start beyond the document, even at infinity, so the
          // border then goes to the document's end.
          const place = Math.min(start, doc.content.size)
          return DecorationSet.create(doc, [
            Decoration.widget(place, () => drawBorder(lines), { side: -1, key: lines.join() }),
          ])
        },
      },
    }),
  ],
})

function drawBorder([first, second]: readonly string[]): HTMLElement {
  const border = document.createElement('div')
  border.dataset.border = ''
  border.contentEditable = 'false'
  border.append(first, document.createElement('br'), second)
  return border
}
