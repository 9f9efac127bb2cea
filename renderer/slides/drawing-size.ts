/** Far more than any ornament has, and drawn in no time, also where all of them move. */
const MOST_PARTS = 50_000
const REFERENCE = /url\(\s*["']?#([^"')\s]+)/gi
/** What is said of a group holds for each shape in it. */
const INHERITED = /^(?:fill|stroke|marker)/

/** A part of the drawing that is used for another one: `fill: url("#waves")`. */
interface Use {
  readonly property: string
  readonly id: string
}

/** Whether it can be read in no time, so that its parts can be looked at. */
export const isReadable = (markup: string): boolean => (markup.match(/<\w/g)?.length ?? 0) <= MOST_PARTS

/**
 * Whether a browser can draw this in no time. A pattern can be filled with others, a mask be masked, and so on: a few
 * lines then stand for more parts than anybody can wait for.
 */
export function isDrawable(drawing: Element): boolean {
  const uses = findUses(drawing)
  if (!uses) return false
  const known = new Map<string, number>()

  const count = (element: Element): number => {
    let parts = 1
    for (const child of element.children) parts += count(child)
    for (const { property, id } of uses.get(element) ?? []) {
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
  return count(drawing) <= MOST_PARTS
}

/** What each element uses; nothing where that could hide from a reader. No drawing program writes such things. */
function findUses(drawing: Element): Map<Element, readonly Use[]> | undefined {
  const found = new Map<Element, readonly Use[]>()
  let isHidden = false
  const add = (element: Element, property: string, value: string) => {
    const uses = [...value.matchAll(REFERENCE)].map(([, id]) => ({ property: property.trim(), id }))
    if (uses.length === 0) return
    // A variable, or a change in time, may put it anywhere.
    isHidden ||= property.trim().startsWith('--') || /^(?:animate|set)/.test(element.localName)
    found.set(element, [...(found.get(element) ?? []), ...uses])
  }
  const addStyle = (element: Element, text: string) => {
    for (const declaration of text.split(';')) {
      const [property, ...value] = declaration.split(':')
      add(element, property, value.join(':'))
    }
  }

  for (const element of [drawing, ...drawing.querySelectorAll('*')]) {
    for (const { localName, value } of element.attributes) {
      // With codes in it, an address can be written in any number of ways.
      isHidden ||= value.includes('\\') && value.includes('(')
      if (localName === 'style') addStyle(element, value)
      else add(element, localName, localName === 'href' ? `url(${value})` : value)
    }
  }
  for (const { textContent } of drawing.querySelectorAll('style')) {
    for (const rule of readRules(textContent ?? '')) {
      // As the browser has read it: there are no codes any more.
      if (rule.cssText.search(REFERENCE) < 0) continue
      if (!(rule instanceof CSSStyleRule) || rule.cssRules?.length) return undefined
      for (const element of drawing.querySelectorAll(rule.selectorText)) addStyle(element, rule.style.cssText)
    }
  }
  return isHidden ? undefined : found
}

/** In a document that nobody sees: older phones can't make a style sheet by itself. */
function readRules(text: string): Iterable<CSSRule> {
  const { head } = document.implementation.createHTMLDocument('')
  const style = head.appendChild(head.ownerDocument.createElement('style'))
  style.textContent = text
  return style.sheet?.cssRules ?? []
}
