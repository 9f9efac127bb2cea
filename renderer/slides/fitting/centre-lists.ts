/**
 * A list with a long line is as wide as the page, even if that line ends early: what stands in the middle is its words.
 * They are only moved, so no line can end elsewhere afterwards.
 */
export function centreLists(layer: HTMLElement): void {
  const range = document.createRange()
  for (const list of layer.querySelectorAll<HTMLElement>('.slide-list[data-centred]')) {
    // Points still to come are drawn a little further left, each with its words.
    const free = Array.from(list.children, (line) => {
      range.selectNodeContents(line)
      const { left, width } = line.getBoundingClientRect()
      return 1 - (Math.max(...Array.from(range.getClientRects(), ({ right }) => right)) - left) / width
    })
    list.style.transform = `translateX(${50 * Math.max(0, Math.min(...free))}%)`
  }
}
