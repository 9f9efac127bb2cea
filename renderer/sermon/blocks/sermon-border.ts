import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { findSermonInDoc } from '../../manuscript/document-pages'
import { keepNotesPrivate } from './notes-end'

const PRIVATE = '以上是预备，除非您在“投影”里显示它，别人看不到。'

/** Shows where the preacher's notes end: what stands above is private, and what stands below is for everybody. */
export const SermonBorder = Extension.create({
  name: 'sermonBorder',
  addProseMirrorPlugins: () => [
    keepNotesPrivate(),
    new Plugin({
      props: {
        decorations: ({ doc }) => {
          const start = findSermonInDoc(doc)
          if (!start) return null
          const isOpen = start > doc.content.size
          const text = PRIVATE + (isOpen ? '写讲章时，请先加上标题“讲章正文”' : '讲章从这里开始')
          const place = Math.min(start, doc.content.size)
          return DecorationSet.create(doc, [
            Decoration.widget(place, () => drawBorder(text), { side: -1, key: text }),
          ])
        },
      },
    }),
  ],
})

function drawBorder(text: string): HTMLElement {
  const border = document.createElement('div')
  border.dataset.border = ''
  border.contentEditable = 'false'
  border.textContent = text
  return border
}
