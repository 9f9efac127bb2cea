import { DEFAULT_LAYOUT } from '../../bridge/records/defaults'
import type { BackgroundConfig, GlassPanel, LayoutStyle, SlideStyle } from '../../bridge/records/style'
import { BUILT_IN_CANVAS, type CanvasSize } from './canvas'
import { layOver } from './plain-data'

export const SIDES = ['Top', 'Right', 'Bottom', 'Left'] as const
export type Side = (typeof SIDES)[number]
export type Paddings = Pick<LayoutStyle, `padding${Side}`>

/** The glass panel's distance from the edge of the page, where none is set. */
export const USUAL_GLASS_MARGIN = 20

/** Of the width of an output, and of its height: text gets at least that much. */
const LEAST_TEXT = 0.5

/**
 * The layout as an output of this size has it. Margins are in px, and most were chosen for the usual canvas: beside a face
 * in the background, they would leave a smaller one a column as wide as a word, or a song in letters that nobody can read.
 * There all four shrink alike.
 */
export function fitLayout<Layout extends Paddings>(layout: Layout, { width, height }: CanvasSize): Layout {
  const { paddingTop, paddingRight, paddingBottom, paddingLeft } = layout
  const share = Math.min(
    findShare(paddingLeft + paddingRight, width, BUILT_IN_CANVAS.width),
    findShare(paddingTop + paddingBottom, height, BUILT_IN_CANVAS.height),
  )
  if (share === 1) return layout
  const paddings = SIDES.map((side) => [
    `padding${side}`,
    Math.round((layout[`padding${side}`] ?? 0) * share),
  ])
  return { ...layout, ...Object.fromEntries(paddings) }
}

/** How much of two margins there is room for. */
function findShare(margins: number, length: number, usualLength: number): number {
  const room = length * (1 - LEAST_TEXT)
  return length < usualLength && margins > room ? room / margins : 1
}

/** The background with its glass panel where the text of an output of this size stands. */
export function fitBackground(
  background: BackgroundConfig | null,
  layout: LayoutStyle | undefined,
  canvas: CanvasSize,
): BackgroundConfig | null {
  const fitted = layout && fitLayout(layout, canvas)
  if (!background || fitted === layout) return background
  return layOver<BackgroundConfig>(background, followText({ background, layout }, fitted ?? {}))
}

/** Where a glass panel goes that is linked to the text behind which it lies; nothing for any other. */
export function followText(
  { background, layout }: Partial<Pick<SlideStyle, 'background' | 'layout'>>,
  paddings: Partial<LayoutStyle>,
): Partial<GlassPanel> {
  if (!background?.glass || background.glassMarginLinked === false) return {}
  const margins: Partial<Record<`glassMargin${Side}`, number>> = {}
  for (const side of SIDES) {
    const padding = paddings[`padding${side}`]
    if (padding === undefined) continue
    const margin = background[`glassMargin${side}`] ?? USUAL_GLASS_MARGIN
    const moved = padding - (layout?.[`padding${side}`] ?? DEFAULT_LAYOUT[`padding${side}`])
    margins[`glassMargin${side}`] = Math.max(0, margin + moved)
  }
  return margins
}
