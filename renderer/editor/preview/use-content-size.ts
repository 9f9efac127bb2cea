import { useLayoutEffect, useState } from 'react'
import type { CanvasSize } from '../../program/canvas'

/** The room inside an element, followed through every change; none before the first measurement. */
export function useContentSize(ref: { readonly current: HTMLElement | null }): CanvasSize {
  const [size, setSize] = useState<CanvasSize>({ width: 0, height: 0 })
  useLayoutEffect(() => {
    const element = ref.current
    if (!element) return
    const measure = () => setSize({ width: element.clientWidth, height: element.clientHeight })
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [ref])
  return size
}
