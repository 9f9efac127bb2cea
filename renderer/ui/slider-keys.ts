/**
 * A held arrow key moves a slider faster than a slow computer draws the window. React takes some fifty steps that wait in
 * a row for an endless loop and gives the window up, so a step that comes before the last one is drawn is left out.
 */
export function keepSlidersInStep(): void {
  let isDrawing = false
  const onKeyDown = (event: KeyboardEvent) => {
    if (!event.repeat || !(event.target as Element).matches('[role="slider"]')) return
    if (isDrawing) {
      event.preventDefault()
      event.stopImmediatePropagation()
      return
    }
    isDrawing = true
    requestAnimationFrame(() => setTimeout(() => (isDrawing = false)))
  }
  window.addEventListener('keydown', onKeyDown, { capture: true })
}
