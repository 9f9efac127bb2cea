/** How many pixels on the screen one pixel of the element takes, with the operator's zoom. */
export const zoomOf = (element: HTMLElement | null) =>
  (element && element.getBoundingClientRect().width / element.offsetWidth) || 1
