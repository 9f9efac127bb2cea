/*
 * Holds the style panel's height in px, read from localStorage at the start, changed step by step
 * during a drag and written back at its end.
 */
import { useCallback, useState } from 'react'

export const MIN_STYLE_PANEL_HEIGHT = 150
export const MAX_STYLE_PANEL_HEIGHT = 500
export const DEFAULT_STYLE_PANEL_HEIGHT = 280
const STYLE_PANEL_HEIGHT_KEY = 'selvane-style-panel-height'

/** What was stored at the last drag, unless it is no height this panel can have. */
function readStylePanelHeight(): number {
  // Text that is no number gives NaN, which fails both comparisons and so leads to the default.
  const stored = Number.parseFloat(localStorage.getItem(STYLE_PANEL_HEIGHT_KEY) ?? '')
  const isPossible = stored >= MIN_STYLE_PANEL_HEIGHT && stored <= MAX_STYLE_PANEL_HEIGHT
  return isPossible ? stored : DEFAULT_STYLE_PANEL_HEIGHT
}

export function useStylePanelHeight() {
  const [height, setHeight] = useState(readStylePanelHeight)
  const moveDivider = useCallback((deltaY: number) => {
    // The divider lies above the panel, so moving down shrinks it: 280 with a deltaY of 30 becomes
    // 250.
    setHeight((old) => Math.min(MAX_STYLE_PANEL_HEIGHT, Math.max(MIN_STYLE_PANEL_HEIGHT, old - deltaY)))
  }, [])
  const keepHeight = useCallback(() => {
    // The updater form reads the height after the last move, which this callback without
    // dependencies couldn't see otherwise.
    setHeight((current) => {
      localStorage.setItem(STYLE_PANEL_HEIGHT_KEY, String(current))
      return current
    })
  }, [])
  return { height, moveDivider, keepHeight }
}
