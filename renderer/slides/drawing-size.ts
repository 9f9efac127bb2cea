import { EVERYTHING, measureSurfaces, NOTHING, type Surface } from './drawing-surface'

/** Far more than any ornament has, and drawn in no time, also where all of them move. */
export const MOST_PARTS = 50_000
/** Each may be a picture of its own, laid over the one around it. */
const MOST_LEVELS = 100
/** Of elements with the rules of a style sheet. */
const MOST_COMPARISONS = 5_000_000
const REFERENCE = /url\(\s*["']?#([^"')\s]+)/gi
/** What is said of a group holds for each shape in it. */
const INHERITED = /^(?:fill|stroke|marker)/

/** Of a line's dashes, or of a style's text where it can't be read: a single shape may then be millions. */
const MAY_BE_DASHED = /dasharray(?!["'\s:=]*(?:none|null))|\\/i

/** What could be drawn meanwhile, for a shape as large as the whole drawing. */
const IS_SHAPE = /^(?:rect|circle|ellipse|path|polygon|polyline|line|text)$/
const WHOLE_SHAPE = 10
const WHOLE_LAYER = 40
/** However small a shape is, its blur has to be prepared: as a share of what it costs for the whole drawing. */
const ANY_EFFECT = 1 / 25
/** A few are drawn along with their line. The more there are, the more each has to be told from the others. */
const countDashes = (dashes: number) => Math.min(dashes ** 2 / 1000, 2 * dashes)
/** On a straight line each is one small shape more, and a large one on a broad line. */
const countDashesOfLine = (dashes: number, edge: number) => dashes * (1 / 8 + 8 * edge)
/** Each step of a filter goes through those before it again. */
const countSteps = (steps: number) => steps ** 2 / 6

/** Blurs and their like reckon a whole surface anew: as many parts could be drawn meanwhile. */
const EFFECTS: Readonly<Record<string, number>> = {
  feGaussianBlur: 400,
  feDropShadow: 400,
  feDisplacementMap: 400,
  feDiffuseLighting: 100,
  feSpecularLighting: 100,
  feTurbulence: 2000,
  feMorphology: 4000,
  feConvolveMatrix: 4000,
}
/** The same in a style, one for each "blur(4px)". Each takes up what the one before has made, and a shadow twice. */
const EFFECT = /\b(?:blur|drop-shadow|brightness|contrast|grayscale|hue-rotate|invert|saturate|sepia)\(/gi
/** Up to the end of the declaration. */
const REACHING = /\b(?:blur|drop-shadow)\([^;]*/gi
/** Colours and turns have digits, too. */
const LENGTH = /#\w+|[\d.]+(?:deg|g?rad|turn)|([\d.]+)([a-z]+)/gi

interface Effect {
  /** for a shape as large as the whole drawing */
  readonly parts: number
  /** how far it reaches beyond its shape, in units of the drawing */
  readonly reach: number
}
const NO_EFFECT: Effect = { parts: 0, reach: 0 }

function readEffect(value: string): Effect {
  const { length } = value.match(EFFECT) ?? []
  if (!length) return NO_EFFECT
  const reaching = value.match(REACHING)?.join(' ') ?? ''
  const lengths = Array.from(reaching.matchAll(LENGTH), ([, size, unit]) => {
    if (!unit) return 0
    return unit.toLowerCase() === 'px' ? Number(size) : Infinity
  })
  return { parts: 200 * 2 ** length, reach: 3 * lengths.reduce((sum, length) => sum + length, 0) }
}

/** A part of the drawing that is used for another one: `fill: url("#waves")`. */
interface Use {
  readonly property: string
  readonly id: string
}

/** Whether it can be read in no time, so that its parts can be looked at. */
export const isReadable = (markup: string): boolean =>
  (markup.match(/<\w/g)?.length ?? 0) <= MOST_PARTS && !hasEndlessText(markup)

const hasEndlessText = (markup: string) =>
  Array.from(markup.matchAll(/<text\b[^<>]*>([^<]*)/gi)).some(([, letters]) => letters.length > MOST_PARTS)

/**
 * How many parts a browser has to draw. A pattern can be filled with others, a mask be masked, and so on: a few lines
 * then stand for more than anybody can wait for. `inside`: what the pictures cost that the drawing has inside. `few`:
 * up to where a rough number will do.
 */
export function countParts(drawing: Element, inside: ReadonlyMap<Element, number>, few = MOST_PARTS): number {
  const uses = findUses(drawing)
  if (!uses) return Infinity
  const countWith = (surfaceOf: (element: Element) => Surface) => countDrawn(drawing, inside, uses, surfaceOf)
  // To lay it out takes time, too: that is only done where it matters how large the shapes are.
  const most = countWith(() => EVERYTHING)
  if (most <= few && !MAY_BE_DASHED.test(drawing.outerHTML)) return most
  const least = countWith(() => NOTHING)
  return least > MOST_PARTS ? least : measureSurfaces(drawing, countWith)
}

function countDrawn(
  drawing: Element,
  inside: ReadonlyMap<Element, number>,
  uses: ReadonlyMap<Element, readonly (Use | Effect)[]>,
  surfaceOf: (element: Element) => Surface,
): number {
  const known = new Map<string, number>()
  // The first of a name is meant.
  const named = new Map<string, Element>()
  for (const part of drawing.querySelectorAll('[id]')) if (!named.has(part.id)) named.set(part.id, part)

  const count = (element: Element, level = 0): number => {
    if (level > MOST_LEVELS) return Infinity
    const surface = surfaceOf(element)
    let parts =
      1 + (EFFECTS[element.localName] ?? 0) + (inside.get(element) ?? 0) + countSurface(element, surface)
    for (const child of element.children) {
      // What is too much already needs no further look.
      if (parts > MOST_PARTS) return parts
      // A filter is drawn for what it is used for.
      if (child.localName !== 'filter') parts += count(child, level + 1)
    }
    for (const use of uses.get(element) ?? []) {
      if ('reach' in use) {
        parts += use.parts * Math.max(ANY_EFFECT, shareOf(surface, use.reach))
        continue
      }
      const { property, id } = use
      if (property === 'filter') {
        parts += countUsed(id) * Math.max(ANY_EFFECT, shareOfFilter(named.get(id), surface))
        continue
      }
      const shapes = INHERITED.test(property) ? 1 + element.querySelectorAll('*').length : 1
      // A marker stands at every point of a line.
      const points = property.startsWith('marker') ? 1 + (element.outerHTML.match(/\d+/g) ?? []).length : 1
      parts += countUsed(id) * shapes * points
    }
    return parts
  }
  const countUsed = (id: string): number => {
    const before = known.get(id)
    if (before !== undefined) return before
    // What uses itself isn't drawn at all.
    known.set(id, 0)
    const used = named.get(id)
    const steps = used?.localName === 'filter' ? used.children.length : 0
    const parts = used ? count(used) + countSteps(steps) : 0
    known.set(id, parts)
    return parts
  }
  return count(drawing)
}

/** What a shape costs by its size, its dashes and its letters. */
function countSurface(element: Element, surface: Surface): number {
  // Each letter is a shape of its own.
  const letters = element.localName === 'text' ? (element.textContent ?? '').length : 0
  const whole = surface.isLayer ? WHOLE_LAYER : IS_SHAPE.test(element.localName) ? WHOLE_SHAPE : 0
  const { dashes, edge } = surface
  // Never more than on a curve.
  const isStraight = element.localName === 'line'
  const dashed = isStraight
    ? Math.min(countDashesOfLine(dashes, edge), countDashes(dashes))
    : countDashes(dashes)
  return whole * shareOf(surface) + dashed + letters
}

/** How much of the drawing is taken up, with what reaches beyond the shape. */
function shareOf({ width, height, unit }: Surface, reach = 0): number {
  const edge = unit && 2 * reach * unit
  return Math.min(1, width + edge) * Math.min(1, height + edge)
}

/** A filter says itself how far it reaches: in units of the drawing, or as a share of its shape. */
function shareOfFilter(filter: Element | undefined, { width, height, unit }: Surface): number {
  const isOfDrawing = filter?.getAttribute('filterUnits') === 'userSpaceOnUse'
  const sideOf = (name: string, size: number) => {
    const value = filter?.getAttribute(name) ?? '120%'
    const share = Number.parseFloat(value) / (value.includes('%') ? 100 : 1)
    if (!isOfDrawing) return Math.min(1, share * size)
    return Math.min(1, value.includes('%') ? share : share * unit)
  }
  return sideOf('width', width) * sideOf('height', height) || 0
}

/**
 * The same drawing without what costs most: its blurs and shadows, and the pictures inside. Its shapes alone still tell
 * what it is. Says whether there was any of it.
 */
export function simplify(drawing: Element): boolean {
  const costly = drawing.querySelectorAll('filter, image, [attributeName="filter"]')
  for (const element of costly) element.remove()
  let isSimpler = costly.length > 0
  changeStyles(drawing, (style) => {
    if (style.removeProperty('filter')) isSimpler = true
  })
  return isSimpler
}

/** In a style nobody would find a picture again, nor know how large it is. What else the style says stays. */
export function leaveOutHiddenPictures(drawing: Element): void {
  if (!/data:/i.test(drawing.outerHTML)) return
  const elements = [drawing, ...drawing.querySelectorAll('*')]
  for (const element of elements) {
    for (const { name, localName, value } of [...element.attributes]) {
      if (localName !== 'href' && localName !== 'style' && holdsPicture(value)) element.removeAttribute(name)
    }
  }
  const hasAny = elements.some((element) => {
    const text = element.localName === 'style' ? element.textContent : element.getAttribute('style')
    return holdsPicture(text ?? '')
  })
  if (!hasAny) return
  changeStyles(drawing, (style) => {
    for (const property of [...style]) {
      if (holdsPicture(style.getPropertyValue(property))) style.removeProperty(property)
    }
  })
}

/** Those of its elements and those of its style sheets. */
function changeStyles(drawing: Element, change: (style: CSSStyleDeclaration) => void): void {
  for (const element of [drawing, ...drawing.querySelectorAll<SVGElement>('*')]) {
    const { style } = element as SVGElement
    if (style?.length) change(style)
  }
  const changeRule = (rule: CSSRule) => {
    const { style, cssRules = [] } = rule as CSSStyleRule
    // A font is no picture.
    if (style && !(rule instanceof CSSFontFaceRule)) change(style)
    for (const inner of cssRules) changeRule(inner)
  }
  for (const sheet of drawing.querySelectorAll('style')) {
    const rules = [...readRules(sheet.textContent ?? '')]
    const write = () => rules.map(({ cssText }) => cssText).join('\n')
    const before = write()
    for (const rule of rules) changeRule(rule)
    const after = write()
    if (after !== before) sheet.textContent = after
  }
}

/**
 * What each element uses, and how many parts its own effects stand for; nothing where that could hide from a reader. No
 * drawing program writes such things.
 */
function findUses(drawing: Element): Map<Element, readonly (Use | Effect)[]> | undefined {
  const found = new Map<Element, (Use | Effect)[]>()
  const note = (element: Element, use: Use | Effect) => {
    const uses = found.get(element)
    if (uses) uses.push(use)
    else found.set(element, [use])
  }
  let isHidden = false
  const add = (element: Element, property: string, value: string) => {
    const effect = readEffect(value)
    if (effect.parts) note(element, effect)
    for (const [, id] of value.matchAll(REFERENCE)) {
      // A variable, or a change in time, may put it anywhere.
      isHidden ||= property.trim().startsWith('--') || /^(?:animate|set)/.test(element.localName)
      note(element, { property: property.trim(), id })
    }
  }
  const addStyle = (element: Element, text: string) => {
    for (const declaration of text.split(';')) {
      const [property, ...value] = declaration.split(':')
      add(element, property, value.join(':'))
    }
  }

  const elements = [drawing, ...drawing.querySelectorAll('*')]
  const rules = Array.from(drawing.querySelectorAll('style'), ({ textContent }) => [
    ...readRules(textContent ?? ''),
  ]).flat()
  const isOfElements = (rule: CSSRule): rule is CSSStyleRule =>
    rule instanceof CSSStyleRule && !rule.cssRules?.length
  const others = rules.filter((rule) => !isOfElements(rule) && !(rule instanceof CSSFontFaceRule))
  // As the browser has read it: there are no codes any more.
  if (others.some(({ cssText }) => cssText.search(REFERENCE) >= 0 || holdsPicture(cssText))) return undefined
  /** What moves may take up any of them, but only one at a time. */
  const inTime = others
    .flatMap((rule) => [...((rule as CSSKeyframesRule).cssRules ?? [rule])])
    .map(({ cssText }) => readEffect(cssText))
    .reduce((costliest, effect) => (effect.parts > costliest.parts ? effect : costliest), NO_EFFECT)

  for (const element of elements) {
    for (const { localName, value } of element.attributes) {
      // Pictures have an element of their own, and are looked into there.
      if (localName === 'href') {
        if (isOwnPart(value)) add(element, localName, `url(${value.trim()})`)
        continue
      }
      // With codes in it, an address can be written in any number of ways.
      isHidden ||= (value.includes('\\') && value.includes('(')) || holdsPicture(value)
      if (localName !== 'style') add(element, localName, value)
      else {
        addStyle(element, value)
        if (inTime.parts && value.includes('animation')) note(element, inTime)
      }
    }
  }
  let comparisons = 0
  for (const rule of rules.filter(isOfElements)) {
    const { cssText, style, selectorText } = rule
    if (holdsPicture(cssText)) return undefined
    const isMoving = inTime.parts > 0 && cssText.includes('animation')
    if (!isMoving && cssText.search(REFERENCE) < 0 && cssText.search(EFFECT) < 0) continue
    comparisons += elements.length
    if (comparisons > MOST_COMPARISONS) return undefined
    for (const element of drawing.querySelectorAll(selectorText)) {
      addStyle(element, style.cssText)
      if (isMoving) note(element, inTime)
    }
  }
  return isHidden ? undefined : found
}

/** Whether an address leads to another part of the drawing. */
export const isOwnPart = (address: string) => /^\s*#/.test(address)

/** In a style nobody would find it again. */
const holdsPicture = (style: string) =>
  /url\(/i.test(style) && /url\(["']?data:/i.test(style.replace(/\s/g, ''))

/** In a document that nobody sees: older phones can't make a style sheet by itself. */
function readRules(text: string): Iterable<CSSRule> {
  const { head } = document.implementation.createHTMLDocument('')
  const style = head.appendChild(head.ownerDocument.createElement('style'))
  style.textContent = text
  return style.sheet?.cssRules ?? []
}
