/*
 * Lets a top-level block be dragged by a grip and dropped between others. Pressing the grip starts
 * a drag that follows the pointer and scrolls near the edges; both ways end in `look`, which asks
 * `findGap` for the nearest boundary and shows it as `gap`. Only letting go changes the document,
 * through `moveBlock`.
 */
import type { Editor } from '@tiptap/core'
import { type PointerEvent, type RefObject, useRef, useState } from 'react'

/** This close to its edge the text scrolls along, this much a frame. */
const SCROLL_ZONE = 48
const SCROLL_STEP = 12

/** Drags a block to another place among the others. `gap` is where it would go, as a height in the area. */
export function useBlockDragging(editor: Editor, area: RefObject<HTMLElement | null>) {
  // null while there is no gap to show.
  const [gap, setGap] = useState<number | null>(null)
  const pointer = useRef(0)

  const grip = (event: PointerEvent, from: number) => {
    if (event.button !== 0) return
    const grip = event.currentTarget as HTMLElement
    const scroller = editor.view.dom.closest('[data-scroller]')
    // Stays null until the pointer first moves, so a mere click on the grip neither scrolls nor
    // moves anything.
    let target: number | null = null
    let frame = 0
    // From here on the grip gets the pointer's events even when it is far away, which is why the
    // listeners sit on the grip.
    grip.setPointerCapture(event.pointerId)
    pointer.current = event.clientY

    const look = () => {
      const found = findGap(editor, pointer.current)
      target = found.position
      // `findGap` answers in window coordinates; the area's top is taken off because the marker is
      // placed inside it.
      setGap(found.y - area.current!.getBoundingClientRect().top)
    }
    const scroll = () => {
      // The next frame is asked for before the early returns, so the loop lives on while the
      // pointer is away from the edges, until `end` cancels it.
      frame = requestAnimationFrame(scroll)
      if (!scroller || target === null) return
      const { top, bottom } = scroller.getBoundingClientRect()
      // In a scroller from 100 to 700, a pointer above 148 scrolls up and one below 652 scrolls
      // down.
      const step = pointer.current < top + SCROLL_ZONE ? -1 : pointer.current > bottom - SCROLL_ZONE ? 1 : 0
      if (step === 0) return
      scroller.scrollTop += step * SCROLL_STEP
      // The blocks have moved under a pointer that may be still, so no event would bring the gap
      // up to date.
      look()
    }
    const follow = ({ clientY }: globalThis.PointerEvent) => {
      pointer.current = clientY
      look()
    }
    const end = ({ type }: Event) => {
      cancelAnimationFrame(frame)
      grip.removeEventListener('pointermove', follow)
      grip.removeEventListener('pointerup', end)
      grip.removeEventListener('pointercancel', end)
      setGap(null)
      // A cancelled pointer cleans up in the same way but leaves the block where it was.
      if (type === 'pointerup' && target !== null) moveBlock(editor, from, target)
    }
    grip.addEventListener('pointermove', follow)
    grip.addEventListener('pointerup', end)
    grip.addEventListener('pointercancel', end)
    frame = requestAnimationFrame(scroll)
  }
  return { grip, gap }
}

/** The boundary between two blocks that is nearest to a height in the window. */
function findGap(editor: Editor, y: number): { readonly position: number; readonly y: number } {
  const { doc } = editor.state
  let best = { position: 0, y: 0, distance: Number.POSITIVE_INFINITY }
  doc.forEach((block, position) => {
    const element = editor.view.nodeDOM(position) as HTMLElement | null
    if (!element?.getBoundingClientRect) return
    const { top, bottom } = element.getBoundingClientRect()
    // Neighbours share a position but not a height. With one block ending at 140 and the next
    // starting at 160, pointers at 145 and 155 give the same position, drawn at 140 and at 160.
    for (const edge of [
      { position, y: top },
      { position: position + block.nodeSize, y: bottom },
    ]) {
      const distance = Math.abs(edge.y - y)
      if (distance < best.distance) best = { ...edge, distance }
    }
  })
  return best
}

function moveBlock(editor: Editor, from: number, to: number): void {
  const { doc, tr } = editor.state
  const block = doc.nodeAt(from)
  // Both boundaries of the block itself, and all between them, would leave it in its place.
  if (!block || (to >= from && to <= from + block.nodeSize)) return
  tr.delete(from, from + block.nodeSize)
  // `to` was measured before the deletion. A block of size 5 moved from 10 to 30 has to go in at
  // 25; a target before the block stays the same.
  tr.insert(tr.mapping.map(to), block)
  editor.view.dispatch(tr)
}
