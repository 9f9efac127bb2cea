/** Of its own size: nobody reads smaller letters. */
export const SMALLEST = 0.25

export function draw(blocks: readonly HTMLElement[], size: number): void {
  for (const { style } of blocks) style.zoom = size === 1 ? '' : String(size)
}

/** Draws the text as large as it fits, and smaller than `tooLarge`. */
export function drawAsLarge(blocks: readonly HTMLElement[], tooLarge: number, fits: () => boolean): number {
  let [fitting, unfitting] = [SMALLEST, tooLarge]
  for (let step = 0; step < 6; step++) {
    const size = (fitting + unfitting) / 2
    draw(blocks, size)
    if (fits()) fitting = size
    else unfitting = size
  }
  draw(blocks, fitting)
  return fitting
}
