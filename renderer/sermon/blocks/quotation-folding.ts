import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView, NodeView, ViewMutationRecord } from '@tiptap/pm/view'
import { findSermonInDoc } from '../../manuscript/document-pages'

const COLLAPSED_HEIGHT = 96
/** A little more than that isn't worth folding. */
const TOLERANCE = 20

const quotations = new WeakMap<Node, Quotation>()

/** Long Scripture shows its beginning. That is display alone: neither the text nor its history know of it. */
export const QuotationFolding = Extension.create({
  name: 'quotationFolding',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: { nodeViews: { blockquote: (_node, view, getPos) => new Quotation(view, getPos) } },
      view: () => ({ update: revealCursor }),
    }),
  ],
})

/** Tells the heights of all that have changed at once: asking each for its own would lay out the text for each. */
const heights = new ResizeObserver((entries) => {
  for (const { target, borderBoxSize } of entries) {
    quotations.get(target.parentNode!)?.measure(borderBoxSize[0].blockSize)
  }
})

class Quotation implements NodeView {
  readonly dom = document.createElement('blockquote')
  readonly contentDOM = document.createElement('div')
  private readonly label = document.createElement('button')
  /** Whoever has folded or unfolded it decides, from the first time it is long. */
  private isDecided = false

  constructor(
    private readonly view: EditorView,
    private readonly findPosition: () => number | undefined,
  ) {
    this.label.type = 'button'
    this.label.contentEditable = 'false'
    this.label.tabIndex = -1
    this.label.addEventListener('mousedown', (event) => event.preventDefault())
    this.label.addEventListener('click', () => this.fold(!this.isFolded))
    this.dom.append(this.contentDOM, this.label)
    quotations.set(this.dom, this)
    heights.observe(this.contentDOM)
    this.fold(false)
  }

  get isFolded() {
    return this.dom.dataset.fold === 'closed'
  }

  fold(isFolded: boolean): void {
    this.dom.dataset.fold = isFolded ? 'closed' : 'open'
    const unfold = isFolded && this.isNote() ? '展开 ▼' : '展开经文 ▼'
    this.label.textContent = isFolded ? unfold : '收起 ▲'
  }

  measure(height: number): void {
    const isLong = height > COLLAPSED_HEIGHT + TOLERANCE
    this.label.hidden = !isLong
    if (!isLong) {
      if (this.isFolded) this.fold(false)
    } else if (!this.isDecided) {
      this.isDecided = true
      // Nobody wants to see the line disappear in which they are writing.
      this.fold(!this.holdsCursor())
    }
  }

  /** What a preacher notes before the sermon stands in boxes like Scripture. */
  private isNote(): boolean {
    return (this.findPosition() ?? 0) < (findSermonInDoc(this.view.state.doc) ?? 0)
  }

  private holdsCursor(): boolean {
    const { node } = this.view.domAtPos(this.view.state.selection.head)
    return this.view.hasFocus() && this.dom.contains(node)
  }

  stopEvent = (event: Event) => event.target === this.label
  ignoreMutation = (mutation: ViewMutationRecord) =>
    mutation.type !== 'selection' && !this.contentDOM.contains(mutation.target)

  destroy(): void {
    heights.unobserve(this.contentDOM)
  }
}

/** A cursor that goes into the folded part brings it out. */
function revealCursor(view: EditorView): void {
  const { $head } = view.state.selection
  for (let depth = $head.depth; depth > 0; depth--) {
    if ($head.node(depth).type.name !== 'blockquote') continue
    const dom = view.nodeDOM($head.before(depth))
    const quotation = dom && quotations.get(dom)
    if (!quotation?.isFolded || !view.hasFocus()) continue
    if (view.coordsAtPos($head.pos).bottom > quotation.dom.getBoundingClientRect().bottom)
      quotation.fold(false)
  }
}
