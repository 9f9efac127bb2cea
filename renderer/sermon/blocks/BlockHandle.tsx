import {
  ArrowDownOutlined,
  ArrowUpOutlined,
  HolderOutlined,
  PushpinFilled,
  PushpinOutlined,
} from '@ant-design/icons'
import type { Editor } from '@tiptap/core'
import { type PointerEvent, type RefObject, useEffect, useState } from 'react'
import { readBlock } from '../../manuscript/document-pages'
import { escapeHtml } from '../../program/scripture-html'
import styles from './BlockHandle.module.css'
import { moveBlockAt } from './move-block'
import { useBlockDragging } from './use-block-dragging'

interface BlockHandleProps {
  readonly editor: Editor
  /** The pointer over this brings the handle up. It is also what the handle is placed in. */
  readonly area: RefObject<HTMLElement | null>
  /** the texts of the pages pinned by hand, as pages hold them */
  readonly pinnedTexts: ReadonlySet<string>
  onForceSlide(position: number, text: string): void
}

/** Stands beside the block under the pointer: moves it, drags it, or makes it a page of its own. */
export function BlockHandle({ editor, area, pinnedTexts, onForceSlide }: BlockHandleProps) {
  const [block, setBlock] = useState<HTMLElement | null>(null)
  const { grip, gap } = useBlockDragging(editor, area)

  useEffect(() => {
    const element = area.current!
    let lastPlace = ''
    const follow = ({ clientX, clientY, target, buttons }: globalThis.PointerEvent) => {
      // The browser repeats the last place whenever the text changes, and then it costs a look at the layout.
      const place = `${clientX} ${clientY}`
      if (buttons > 0 || place === lastPlace) return
      lastPlace = place
      if ((target as Element).closest(`.${styles.handle}`)) return
      const found = findBlockAt(editor, clientX, clientY)
      if (found) setBlock(found)
    }
    const hide = () => setBlock(null)
    element.addEventListener('pointermove', follow)
    element.addEventListener('pointerleave', hide)
    element.addEventListener('keydown', hide)
    return () => {
      element.removeEventListener('pointermove', follow)
      element.removeEventListener('pointerleave', hide)
      element.removeEventListener('keydown', hide)
    }
  }, [editor, area])

  if (!block?.isConnected) return gap !== null && <Gap top={gap} />
  const position = getPosition(editor, block)
  const node = editor.state.doc.nodeAt(position)
  const text = node ? readBlock(node) : ''
  const isPinned = pinnedTexts.has(escapeHtml(text))
  const pinText = isPinned ? '取消投影页' : '生成投影页'

  const move = (direction: 'up' | 'down') => {
    moveBlockAt(editor, position, direction)
    // The pointer is still here, and another block may lie beside it.
    setBlock(null)
  }
  return (
    <>
      {gap !== null && <Gap top={gap} />}
      <div
        className={styles.handle}
        style={{ top: block.offsetTop }}
        role="toolbar"
        aria-label="段落"
        // The text keeps the focus.
        onMouseDown={(event) => event.preventDefault()}
      >
        <HandleButton label="上移 (Alt+↑)" onClick={() => move('up')}>
          <ArrowUpOutlined aria-hidden />
        </HandleButton>
        <span
          className={styles.grip}
          title="拖动"
          onPointerDown={(event: PointerEvent) => grip(event, position)}
        >
          <HolderOutlined aria-hidden />
        </span>
        <HandleButton label="下移 (Alt+↓)" onClick={() => move('down')}>
          <ArrowDownOutlined aria-hidden />
        </HandleButton>
        <HandleButton label={pinText} isOn={isPinned} onClick={() => text && onForceSlide(position, text)}>
          {isPinned ? <PushpinFilled aria-hidden /> : <PushpinOutlined aria-hidden />}
        </HandleButton>
      </div>
    </>
  )
}

interface HandleButtonProps {
  readonly label: string
  readonly isOn?: boolean
  onClick(): void
  readonly children: React.ReactNode
}

const HandleButton = ({ label, isOn, onClick, children }: HandleButtonProps) => (
  <button type="button" tabIndex={-1} title={label} aria-label={label} aria-pressed={isOn} onClick={onClick}>
    {children}
  </button>
)

const Gap = ({ top }: { readonly top: number }) => <div className={styles.gap} style={{ top }} />

/** The block on the pointer's height, also when the pointer is beside the text. */
function findBlockAt(editor: Editor, x: number, y: number): HTMLElement | null {
  const { dom } = editor.view
  const { left, right } = dom.getBoundingClientRect()
  const inside = Math.max(left + 1, Math.min(x, right - 1))
  let found = document.elementFromPoint(inside, y)
  if (!dom.contains(found) || found === dom) return null
  while (found?.parentElement !== dom) found = found!.parentElement
  return found as HTMLElement
}

function getPosition(editor: Editor, block: HTMLElement): number {
  const inside = editor.state.doc.resolve(editor.view.posAtDOM(block, 0))
  return inside.depth > 0 ? inside.before(1) : inside.pos
}
