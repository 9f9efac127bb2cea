import type { CSSProperties } from 'react'

export interface Size {
  readonly width: number
  readonly height: number
}

/** A canvas fills the window as far as its proportions allow and stands in the middle. Without one, the window is it. */
export function placeCanvas(canvas: Size | undefined, window: Size): CSSProperties | undefined {
  if (!canvas) return undefined
  const { width, height } = canvas
  const scale = Math.min(window.width / width, window.height / height)
  const left = (window.width - width * scale) / 2
  const top = (window.height - height * scale) / 2
  return { width, height, transform: `translate(${left}px, ${top}px) scale(${scale})` }
}
