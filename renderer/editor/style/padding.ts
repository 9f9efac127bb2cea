import type { BackgroundResource } from '../../../bridge/records/resources'
import type { BackgroundConfig, LayoutStyle, SlideStyle } from '../../../bridge/records/style'
import type { CanvasSize } from '../../program/canvas'
import { fitLayout, followText, type Paddings } from '../../program/margins'
import { layOver } from '../../program/plain-data'
import { DEFAULT_LAYOUT } from '../../program/style'

/**
 * Changes the layout. A linked glass panel moves with the text it lies behind, from where both stood at the start: a
 * number that is typed passes others on its way, which may push the panel to the edge.
 */
export function withLayout(style: SlideStyle, changes: Partial<LayoutStyle>, start = style): SlideStyle {
  const layout = layOver(style.layout ?? DEFAULT_LAYOUT, changes)
  const { background } = style
  return {
    ...style,
    layout,
    background: background && layOver<BackgroundConfig>(background, followText(start, changes)),
  }
}

/**
 * The paddings that keep the text inside the calm area of a background, as it shows on the canvas: the picture
 * covers it and loses what stands out. On a small one they leave room for text all the same. Nothing when the area or the
 * picture's size isn't known.
 */
export function recommendedPadding(
  resource: Pick<BackgroundResource, 'width' | 'height' | 'metadata'> | undefined,
  canvas: CanvasSize,
): Paddings | undefined {
  const { width, height, metadata } = resource ?? {}
  const safeZone = metadata?.contentArea?.safeZone
  if (!safeZone || !width || !height) return undefined
  const scale = Math.max(canvas.width / width, canvas.height / height)

  const padding = (length: number, visible: number, share: string) => {
    const cropped = (length * scale - visible) / 2
    return Math.max(0, Math.round((length * scale * Number.parseFloat(share)) / 100 - cropped) || 0)
  }
  const paddings = {
    paddingTop: padding(height, canvas.height, safeZone.top),
    paddingBottom: padding(height, canvas.height, safeZone.bottom),
    paddingLeft: padding(width, canvas.width, safeZone.left),
    paddingRight: padding(width, canvas.width, safeZone.right),
  }
  return fitLayout(paddings, canvas)
}
