/*
 * Draws one output's share of a Bible slide in a box of the canvas's size, measures it and takes
 * it away again. All of this happens in one go, before the browser comes to its next frame, so
 * nothing that waits for a ResizeObserver has changed the text yet.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import type { BibleSlide } from '../../bridge/records/program'
import type { SlideStyle } from '../../bridge/records/style'
import type { CanvasSize } from '../program/canvas'
import { getBibleFrameTitle, getBibleSlideContent } from '../program/scripture-html'
import { CanvasContext } from './canvas'
import { SlideContentRenderer } from './SlideContentRenderer'

export { calculateAllFrames, calculatePassageFrames } from './bible-frames'

/** Draws what an output shows and tells which verses are there, how far they stick out of the paddings, and how high. */
export function drawScreen(slide: BibleSlide, outputId: string, style: SlideStyle, canvas: CanvasSize) {
  const screen = document.createElement('div')
  screen.style.cssText = `container-type: size; width: ${canvas.width}px; height: ${canvas.height}px`
  document.body.append(screen)
  const root = createRoot(screen)
  flushSync(() =>
    root.render(
      <CanvasContext value={canvas}>
        <SlideContentRenderer
          type="bible"
          title={getBibleFrameTitle(slide, outputId)}
          content={getBibleSlideContent(slide, outputId)}
          style={style}
        />
      </CanvasContext>,
    ),
  )
  const verses = [...screen.querySelectorAll('.verse-number')].map((number) => Number(number.textContent))
  const text = [...screen.querySelectorAll('p')].map((line) => line.textContent).join('\n')
  const blocks = [...screen.querySelectorAll('h1, p')].map((block) => block.getBoundingClientRect())
  // Content wider than its own block, such as a word too long for the line.
  const isTooWide = (block: Element) => block.scrollWidth > block.clientWidth
  const sticksOut = [...screen.querySelectorAll('h1, p')].some(isTooWide)
  const { paddingTop, paddingBottom } = style.layout
  const room = canvas.height - paddingTop - paddingBottom
  // Above zero is too much, below zero is room left: 1080 px less paddings of 40 each leave 1000,
  // so blocks spanning 1030 give 30. Needs at least one heading or paragraph.
  const overflow = blocks[blocks.length - 1].bottom - blocks[0].top - room
  // Only after measuring, as removed elements have no size.
  root.unmount()
  screen.remove()
  return { verses, overflow, sticksOut, text, firstHeight: blocks[0].height }
}
