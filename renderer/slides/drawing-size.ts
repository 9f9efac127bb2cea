/** Far more than any ornament has, and drawn in no time, also where all of them move. */
export const MOST_PARTS = 50_000
/** Each may be a picture of its own, laid over the one around it. */
const MOST_LEVELS = 100
/** Of elements with the rules of a style sheet. */
const MOST_COMPARISONS = 5_000_000
const REFERENCE = /url\(\s*["']?#([^"')\s]+)/gi
/** What is said of a group holds for each shape in it. */
const INHERITED = /^(?:fill|stroke|marker)/

/** Blurs and their like reckon a whole shape anew: as many parts could be drawn meanwhile. */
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
const countEffects = (value: string) => {
  const { length } = value.match(EFFECT) ?? []
  return length ? 200 * 2 ** length : 0
}

/** A part of the drawing that is used for another one: `fill: url("#waves")`. */
interface Use {
  readonly property: string
  readonly id: string
}

/** Whether it can be read in no time, so that its parts can be looked at. */
export const isReadable = (markup: string): boolean => (markup.match(/<\w/g)?.length ?? 0) <= MOST_PARTS

/**
 * How many parts a browser has to draw. A pattern can be filled with others, a mask be masked, and so on: a few lines
 * then stand for more than anybody can wait for. `inside`: what the pictures cost that the drawing has inside.
 */
export function countParts(drawing: Element, inside: ReadonlyMap<Element, number>): number {
  const uses = findUses(drawing)
  if (!uses) return Infinity
  const known = new Map<string, number>()

  const count = (element: Element, level = 0): number => {
    if (level > MOST_LEVELS) return Infinity
    let parts = 1 + (EFFECTS[element.localName] ?? 0) + (inside.get(element) ?? 0)
    for (const child of element.children) parts += count(child, level + 1)
    for (const use of uses.get(element) ?? []) {
      if (typeof use === 'number') {
        parts += use
        continue
      }
      const { property, id } = use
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
    const used = drawing.querySelector(`#${CSS.escape(id)}`)
    const parts = used ? count(used) : 0
    known.set(id, parts)
    return parts
  }
  return count(drawing)
}

/**
 * The same drawing without what costs most: its blurs and shadows, and the pictures inside. Its shapes alone still tell
 * what it is.
 */
export function simplify(drawing: Element): void {
  for (const costly of drawing.querySelectorAll('filter, image, [attributeName="filter"]')) costly.remove()
  for (const element of [drawing, ...drawing.querySelectorAll<SVGElement>('*')]) {
    ;(element as SVGElement).style?.removeProperty('filter')
  }
  const withoutEffects = (rule: CSSRule): CSSRule => {
    const { style, cssRules = [] } = rule as CSSStyleRule
    style?.removeProperty('filter')
    for (const inner of cssRules) withoutEffects(inner)
    return rule
  }
  for (const sheet of drawing.querySelectorAll('style')) {
    const rules = readRules(sheet.textContent ?? '')
    sheet.textContent = Array.from(rules, (rule) => withoutEffects(rule).cssText).join('\n')
  }
}

/**
 * What each element uses, and how many parts its own effects stand for; nothing where that could hide from a reader. No
 * drawing program writes such things.
 */
function findUses(drawing: Element): Map<Element, readonly (Use | number)[]> | undefined {
  const found = new Map<Element, (Use | number)[]>()
  const note = (element: Element, use: Use | number) => {
    const uses = found.get(element)
    if (uses) uses.push(use)
    else found.set(element, [use])
  }
  let isHidden = false
  const add = (element: Element, property: string, value: string) => {
    const effects = countEffects(value)
    if (effects) note(element, effects)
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
  /** What moves may take up any of them. */
  const inTime = others.reduce((sum, { cssText }) => sum + countEffects(cssText), 0)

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
        if (inTime && value.includes('animation')) note(element, inTime)
      }
    }
  }
  let comparisons = 0
  for (const rule of rules.filter(isOfElements)) {
    const { cssText, style, selectorText } = rule
    if (holdsPicture(cssText)) return undefined
    const isMoving = inTime > 0 && cssText.includes('animation')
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
