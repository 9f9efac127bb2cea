import { type Canvas, createCanvas, type SKRSContext2D } from '@napi-rs/canvas'

/** How bright each colour looks. */
const [RED, GREEN, BLUE] = [0.3, 0.59, 0.11]

/** Stands as a context's filter for: the brightness of what is drawn becomes its opacity. */
const LUMINOSITY = 'luminosity'

/** What the library paints where a page has a kind of shading that it doesn't know. Pages name colours by numbers. */
const UNKNOWN_SHADING = 'hotpink'

type Transfer = readonly number[]
const transfers = new Map<string, Transfer>()

/**
 * Masks of pages are pictures whose brightness tells how much shows through. Browsers do that with a filter of the
 * page, which there is none of here: the PDF library gets names for its filters, and the mended canvas knows them.
 */
export class MaskFilters {
  addFilter = () => 'none'
  addHCMFilter = () => 'none'
  addHighlightHCMFilter = () => 'none'
  addAlphaFilter = () => 'none'
  addLuminosityFilter(transfer?: Transfer): string {
    if (!transfer) return LUMINOSITY
    const name = `${LUMINOSITY}-${[...transfer].join()}`
    transfers.set(name, transfer)
    return name
  }
  destroy(): void {
    transfers.clear()
  }
}

let lacksShading = false

/** Whether a picture drawn since the last question has a shading missing. */
export function askForMissingShading(): boolean {
  const answer = lacksShading
  lacksShading = false
  return answer
}

/** Makes every canvas of this thread do what the PDF library expects of one. */
export function mendCanvases(): void {
  const prototype: SKRSContext2D = Object.getPrototypeOf(createCanvas(1, 1).getContext('2d'))
  rememberColours(prototype)
  noticeUnknownShadings(prototype)
  drawMasks(prototype)
}

/** After `restore` the canvas draws in the right colour, but tells the one before; the library copies what it tells. */
function rememberColours(prototype: SKRSContext2D): void {
  const { save, restore, reset } = prototype
  const saved = new WeakMap<SKRSContext2D, [fill: unknown, stroke: unknown][]>()
  prototype.save = function () {
    const stack = saved.get(this) ?? []
    saved.set(this, stack)
    stack.push([this.fillStyle, this.strokeStyle])
    save.call(this)
  }
  prototype.restore = function () {
    restore.call(this)
    const colours = saved.get(this)?.pop()
    if (colours) [this.fillStyle, this.strokeStyle] = colours as [string, string]
  }
  prototype.reset = function () {
    saved.delete(this)
    reset.call(this)
  }
}

function noticeUnknownShadings(prototype: SKRSContext2D): void {
  for (const name of ['fillStyle', 'strokeStyle'] as const) {
    const { get, set } = Object.getOwnPropertyDescriptor(prototype, name) ?? {}
    Object.defineProperty(prototype, name, {
      configurable: true,
      get,
      set(this: SKRSContext2D, style: unknown) {
        lacksShading ||= style === UNKNOWN_SHADING
        set?.call(this, style)
      },
    })
  }
}

function drawMasks(prototype: SKRSContext2D): void {
  const { get, set } = Object.getOwnPropertyDescriptor(prototype, 'filter') ?? {}
  const drawImage = prototype.drawImage as (...args: unknown[]) => void
  const masking = new WeakMap<SKRSContext2D, string>()
  Object.defineProperty(prototype, 'filter', {
    configurable: true,
    get,
    set(this: SKRSContext2D, filter: string) {
      if (filter.startsWith(LUMINOSITY)) masking.set(this, filter)
      else {
        masking.delete(this)
        set?.call(this, filter)
      }
    },
  })
  prototype.drawImage = function (this: SKRSContext2D, ...args: unknown[]) {
    const filter = masking.get(this)
    if (!filter || args.length !== 9) return drawImage.apply(this, args)
    const [source, x, y, width, height, ...target] = args as [Canvas, ...number[]]
    masking.delete(this)
    const mask = readMask(source, x, y, width, height, transfers.get(filter))
    drawImage.call(this, mask, 0, 0, width, height, ...target)
  } as SKRSContext2D['drawImage']
}

function readMask(
  source: Canvas,
  x: number,
  y: number,
  width: number,
  height: number,
  transfer?: Transfer,
): Canvas {
  const mask = createCanvas(width, height)
  const context = mask.getContext('2d')
  const picture = source.getContext('2d').getImageData(x, y, width, height)
  const { data } = picture
  for (let at = 0; at < data.length; at += 4) {
    const light = RED * data[at] + GREEN * data[at + 1] + BLUE * data[at + 2]
    const opacity = Math.round((light * data[at + 3]) / 255)
    data[at + 3] = transfer ? transfer[opacity] : opacity
  }
  context.putImageData(picture, 0, 0)
  return mask
}
