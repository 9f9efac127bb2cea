import { DEFAULT_LAYOUT } from '../../bridge/records/defaults'
import type { BackgroundConfig, GlassPanel, LayoutStyle, PartialSlideStyle } from '../../bridge/records/style'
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
 * The layout on a canvas of this size. Margins are in px: beside a face in the background, those that were chosen for a
 * larger one would leave a column as wide as a word here, or a song in letters that nobody can read. All of them shrink
 * alike then.
 */
export function fitLayout<Layout extends Partial<Paddings>>(
  layout: Layout,
  { width, height }: CanvasSize,
  chosenFor = BUILT_IN_CANVAS,
): Layout {
  const { paddingTop = 0, paddingRight = 0, paddingBottom = 0, paddingLeft = 0 } = layout
  const share = Math.min(
    findShare(paddingLeft + paddingRight, width, chosenFor.width),
    findShare(paddingTop + paddingBottom, height, chosenFor.height),
  )
  if (share === 1) return layout
  const paddings = SIDES.flatMap((side) => {
    const padding = layout[`padding${side}`]
    return padding === undefined ? [] : [[`padding${side}`, Math.round(padding * share)]]
  })
  return { ...layout, ...Object.fromEntries(paddings) }
}

/** How much of two margins there is room for. */
function findShare(margins: number, length: number, lengthBefore: number): number {
  const room = length * (1 - LEAST_TEXT)
  return length < lengthBefore && margins > room ? room / margins : 1
}

/** The same for a whole style: its glass panel stays where the text stands. */
export function fitStyle<Style extends Pick<PartialSlideStyle, 'background' | 'layout'>>(
  style: Style,
  canvas: CanvasSize,
  chosenFor?: CanvasSize,
): Style {
  const { background, layout } = style
  const fitted = layout && fitLayout(layout, canvas, chosenFor)
  if (fitted === layout) return style
  return {
    ...style,
    layout: fitted,
    background: background && layOver<BackgroundConfig>(background, followText(style, fitted ?? {})),
  }
}

/** Where a glass panel goes that is linked to the text behind which it lies; nothing for any other. */
export function followText(
  { background, layout }: Pick<PartialSlideStyle, 'background' | 'layout'>,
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
