import { createContext, useContext, useMemo } from 'react'
import type { SlideStyle } from '../../bridge/records/style'
import type { Widget } from '../../bridge/records/widgets'
import { BUILT_IN_CANVAS, type CanvasSize } from '../program/canvas'
import { getPageStyles } from './text-styles'

/** What a page is drawn on, and what lies over it there. */
export interface Canvas extends CanvasSize {
  readonly widgets?: readonly Widget[]
}

/** Whoever draws a page says so here: the same page ends its lines elsewhere on a narrower output. */
export const CanvasContext = createContext<Canvas>(BUILT_IN_CANVAS)

/** How long the lines of a page are, in px. Words that stand on no page take it from those who draw them. */
export const LineLengthContext = createContext<number | undefined>(undefined)

/** Everything that a page takes from its style. */
export function usePageStyles({ text, layout }: Partial<SlideStyle>) {
  const { width } = useContext(CanvasContext)
  return useMemo(() => getPageStyles(text, layout, width), [text, layout, width])
}
