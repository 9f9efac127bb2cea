/**
 * Looks anew whenever a scrolled element shows another part of what it holds, or it or its content has another size.
 * Answers how to stop that.
 */
export function followSight(scroller: HTMLElement, look: () => void, content = scroller): () => void {
  const observer = new ResizeObserver(look)
  observer.observe(scroller)
  observer.observe(content)
  scroller.addEventListener('scroll', look, { passive: true })
  return () => {
    observer.disconnect()
    scroller.removeEventListener('scroll', look)
  }
}
