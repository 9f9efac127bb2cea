import type { Editor } from '@tiptap/core'
import { cursorNear } from './blocks/move-block'
import type { OutlineEntry } from './blocks/outline'
import { useSermon } from './sermon-document'
import type { Pages } from './sermon-pages'
import { getEditor } from './text-editor'
import { useWindowView } from './window-view'

/** Marks the heading and the page in which the cursor stands. */
export function followCursor(position: number): void {
  const { outline, projectionSlides } = useSermon.getState()
  const active = useWindowView.getState()
  const activeOutlineIdx = outline.length > 0 ? findHeading(outline, position) : active.activeOutlineIdx
  const activeSlideIdx = findPage(projectionSlides, position)
  if (activeOutlineIdx === active.activeOutlineIdx && activeSlideIdx === active.activeSlideIdx) return
  useWindowView.setState({ activeOutlineIdx, activeSlideIdx })
}

const findHeading = (outline: readonly OutlineEntry[], position: number) =>
  Math.max(
    0,
    outline.findLastIndex(({ line }) => line <= position),
  )

/** Long passages have several pages, which share the text evenly. */
function findPage(pages: Pages, position: number): number | null {
  const found = pages.findLastIndex(({ pmPos = -1 }) => pmPos <= position)
  if (found < 0) return null
  const { pmPos = 0, pmNodeSize, splitPageTotal = 1 } = pages[found]
  if (splitPageTotal < 2 || !pmNodeSize) return found
  const first = pages.findIndex((page) => page.pmPos === pmPos && page.splitPageTotal === splitPageTotal)
  const part = Math.floor(((position - pmPos) / pmNodeSize) * splitPageTotal)
  return first + Math.max(0, Math.min(part, splitPageTotal - 1))
}

/** Goes to the text from which a page is made. */
export function goToPage(index: number): void {
  useWindowView.setState({ activeSlideIdx: index })
  const editor = getEditor()
  const page = useSermon.getState().projectionSlides[index]
  if (!editor || !page) return
  const { projectionType, pmPos = 0, pmNodeSize, splitPageIndex = 0, splitPageTotal = 1 } = page
  if (projectionType === 'title' || pmPos === 0) {
    placeCursor(editor, 1)
    editor.commands.scrollIntoView()
    return
  }
  const isPart = splitPageTotal > 1 && pmNodeSize
  // The first place that counts as this part's.
  const share = isPart ? Math.ceil((splitPageIndex / splitPageTotal) * pmNodeSize) : 0
  placeCursor(editor, pmPos + Math.max(1, share))
  scrollToCursor(editor)
}

/** Goes to a heading; the cursor stands in it, not before it. */
export function goToHeading(index: number): void {
  const editor = getEditor()
  const heading = useSermon.getState().outline[index]
  if (!editor || !heading) return
  placeCursor(editor, heading.line + 1)
  scrollToCursor(editor)
}

/** Back to where somebody was writing. */
export function goToText(): void {
  const editor = getEditor()
  editor?.view.focus()
  editor?.commands.scrollIntoView()
}

function placeCursor(editor: Editor, position: number): void {
  editor.view.focus()
  editor.view.dispatch(editor.state.tr.setSelection(cursorNear(editor.state.doc, position)))
}

/** Brings the cursor to a third of the height, where one reads on. */
function scrollToCursor(editor: Editor): void {
  requestAnimationFrame(() => {
    if (editor.isDestroyed) return
    const area = editor.view.dom.closest('[data-scroller]')
    if (!area) return
    const cursor = editor.view.coordsAtPos(editor.state.selection.from).top
    const offset = area.scrollTop + cursor - area.getBoundingClientRect().top - area.clientHeight / 3
    area.scrollTo({ top: Math.max(0, offset), behavior: 'smooth' })
  })
}
