/** What a shape takes up. Widths and heights are shares of the drawing's own. */
export interface Surface {
  readonly width: number
  readonly height: number
  /** How long one unit of the drawing is at this place, as a share of its width. */
  readonly unit: number
  /** Of its outline. */
  readonly dashes: number
  /** How broad the outline is, as a share of the drawing's width. */
  readonly edge: number
  /** Whether all that lies below it, or all that it holds, has to be put together anew for it. */
  readonly isLayer: boolean
}

export const EVERYTHING: Surface = { width: 1, height: 1, unit: 1, dashes: 0, edge: 0, isLayer: false }
export const NOTHING: Surface = { width: 0, height: 0, unit: 0, dashes: 0, edge: 0, isLayer: false }

/** Where nothing is loaded, no rule of the drawing reaches the page around it, and nobody sees it. */
const ROOM = 'position: fixed; visibility: hidden; width: 800px; height: 800px; border: 0'
const LOADS_NOTHING = "default-src 'none'; style-src 'unsafe-inline'"

/**
 * Lays the drawing out without drawing it: only a browser knows how large its shapes are after all styles and turns.
 * Each is measured when `count` asks for it.
 */
export function measureSurfaces(
  drawing: Element,
  count: (surfaceOf: (element: Element) => Surface) => number,
): number {
  const frame = document.createElement('iframe')
  frame.style.cssText = ROOM
  document.body.append(frame)
  try {
    const room = frame.contentDocument
    if (!room) return count(() => EVERYTHING)
    const rule = room.createElement('meta')
    rule.httpEquiv = 'Content-Security-Policy'
    rule.content = LOADS_NOTHING
    const still = room.createElement('style')
    still.textContent = '* { animation: none !important; transition: none !important }'
    room.head.append(rule, still)

    const copy = room.importNode(drawing, true)
    const shapes = [copy, ...copy.querySelectorAll('*')]
    // What grows out of nothing would have no size yet.
    for (const change of copy.querySelectorAll('animate, animateTransform, animateMotion, set'))
      change.remove()
    room.body.append(copy)

    const whole = copy.getBoundingClientRect()
    if (!whole.width || !whole.height) return count(() => EVERYTHING)
    const copies = new Map(
      [drawing, ...drawing.querySelectorAll('*')].map((element, index) => [element, shapes[index]]),
    )
    return count((element) => {
      const shape = copies.get(element)
      return shape ? measure(shape, whole) : EVERYTHING
    })
  } finally {
    frame.remove()
  }
}

function measure(shape: Element, whole: DOMRect): Surface {
  const { width, height } = shape.getBoundingClientRect()
  // Gradients, filters and their like aren't drawn themselves.
  if (!width && !height) return NOTHING
  const style = shape.ownerDocument.defaultView?.getComputedStyle(shape)
  const { a = 1, b = 0, c = 0, d = 1 } = (shape as SVGGraphicsElement).getScreenCTM?.() ?? {}
  const scale = Math.sqrt(Math.abs(a * d - b * c))
  const hasStroke = style !== undefined && style.stroke !== 'none'
  const edge = hasStroke ? Number.parseFloat(style.strokeWidth) * scale || 0 : 0
  const isGroup = shape.localName === 'g' || shape.localName === 'svg'
  return {
    width: Math.min(1, (width + edge) / whole.width),
    height: Math.min(1, (height + edge) / whole.height),
    unit: scale / whole.width,
    dashes: hasStroke ? countDashes(shape, style.strokeDasharray) : 0,
    edge: edge / whole.width,
    isLayer: (style?.mixBlendMode ?? 'normal') !== 'normal' || (isGroup && Number(style?.opacity) < 1),
  }
}

function countDashes(shape: Element, pattern: string): number {
  const dashes = pattern.split(',').map((dash) => Number.parseFloat(dash))
  const period = dashes.reduce((sum, dash) => sum + dash, 0)
  // "none" is no number.
  if (!(period > 0)) return 0
  return (lengthOf(shape) / period) * dashes.length
}

function lengthOf(shape: Element): number {
  const given = Number(shape.getAttribute('pathLength'))
  if (given > 0) return given
  return (shape as Partial<SVGGeometryElement>).getTotalLength?.() ?? 0
}
