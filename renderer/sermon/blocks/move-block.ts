import type { Editor } from '@tiptap/core'
import { Fragment, type Node } from '@tiptap/pm/model'
import { Selection, TextSelection } from '@tiptap/pm/state'

const clamp = (value: number, most: number) => Math.max(0, Math.min(value, most))

/**
 * Moves the top-level block at a position before or behind its neighbour, and the cursor with it. Rules stay where they
 * are, and nothing passes them.
 */
export function moveBlockAt(editor: Editor, position: number, direction: 'up' | 'down'): void {
  const { doc, tr } = editor.state
  const size = doc.content.size
  let inside = clamp(position, size - 1)
  while (doc.resolve(inside).depth === 0 && inside < size - 1) inside++
  const place = doc.resolve(inside)
  if (place.depth === 0) return

  const block = place.node(1)
  const start = place.before(1)
  const end = place.after(1)
  const neighbour = direction === 'up' ? doc.resolve(start).nodeBefore : doc.resolve(end).nodeAfter
  if (!neighbour || neighbour.isLeaf) return

  const isUp = direction === 'up'
  const from = isUp ? start - neighbour.nodeSize : start
  const order: Node[] = isUp ? [block, neighbour] : [neighbour, block]
  tr.replaceWith(from, from + block.nodeSize + neighbour.nodeSize, Fragment.from(order))
  const movedTo = isUp ? from : start + neighbour.nodeSize
  const cursor = movedTo + Math.max(1, inside - start)
  editor.view.dispatch(tr.setSelection(cursorNear(tr.doc, cursor)).scrollIntoView())
}

/** A text cursor there, or at the nearest place that can hold one. */
export const cursorNear = (doc: Node, position: number) =>
  Selection.near(doc.resolve(clamp(position, doc.content.size)))

/** From one text to the next or the previous one, through lists, quotations and cells. */
export function stepTextBlock(editor: Editor, direction: 1 | -1): void {
  const { doc, tr, selection } = editor.state
  const starts: number[] = []
  doc.descendants((node, position) => {
    if (node.isTextblock) starts.push(position + 1)
    return !node.isTextblock
  })
  const target =
    direction === 1
      ? starts.find((start) => start > selection.from)
      : starts.findLast((start) => start < selection.from)
  if (target === undefined) return
  editor.view.dispatch(tr.setSelection(TextSelection.create(doc, target)).scrollIntoView())
}
