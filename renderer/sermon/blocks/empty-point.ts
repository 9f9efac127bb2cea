import { Extension } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'

/**
 * Whoever deletes a point between two others with Backspace goes on at the end of the one above. The kit would take it
 * out of its list, which then is two lists, and two pages: the points below would leave the wall.
 */
export const EmptyPoint = Extension.create({
  name: 'emptyPoint',
  // Before the kit's own key.
  priority: 1000,
  addKeyboardShortcuts: () => ({
    Backspace: ({ editor }) => {
      const { selection, tr } = editor.state
      const { $from, empty } = selection
      const point = $from.node(-1)
      const isEmptyPoint = empty && point?.type.name === 'listItem' && point.content.size === 2
      if (!isEmptyPoint) return false
      const [list, index] = [$from.node(-2), $from.index(-2)]
      if (index === 0 || index === list.childCount - 1) return false
      const start = $from.before(-1)
      tr.delete(start, $from.after(-1))
      editor.view.dispatch(tr.setSelection(Selection.near(tr.doc.resolve(start), -1)).scrollIntoView())
      return true
    },
  }),
})
