import { readNumeral } from '../../scripture/written-references'

/** A number, as in "1." or "（一）"; bullets are letters of a symbol font and have nothing behind them. */
const NUMBER = /[\da-z一二三四五六七八九十]\s*[.)、．）]/i

/** What "2." or "（二）" counts. Letters and Roman numbers look alike, and tell nothing. */
function readNumber(bullet: string): number | undefined {
  const [, digits, numeral] = /(?:(\d{1,9})|([一二三四五六七八九十]+))\s*[.)、．）]\s*$/.exec(bullet) ?? []
  return digits ? Number(digits) : numeral ? readNumeral(numeral) : undefined
}

/** As Word and PowerPoint mark them. */
const BULLET = '[style*="mso-list:Ignore"], [style*="mso-special-format"]'

/**
 * Word and PowerPoint give the points of a list as paragraphs that begin with their bullet, the letter "l" in a font of
 * symbols. They become lists again: their points are pages of the sermon. Numbers stay what they are, also where a
 * paragraph stands between them.
 */
export function restoreLists(html: string): string {
  if (!/mso-list|mso-special-format/.test(html)) return html
  const page = new DOMParser().parseFromString(html, 'text/html')
  /** those that are open, the outermost first */
  const lists: Element[] = []
  const nextNumbers = new Map<Element, number>()
  for (const paragraph of page.querySelectorAll('p, div')) {
    const bullet = paragraph.querySelector(BULLET)
    // Slides have their points in a frame.
    const isPoint = paragraph.matches('p[style*="mso-list"]') || bullet?.closest('p, div') === paragraph
    if (!isPoint) continue
    const mark = bullet?.textContent ?? ''
    const kind = NUMBER.test(mark) ? 'ol' : 'ul'
    const number = kind === 'ol' ? readNumber(mark) : undefined
    bullet?.remove()

    if (paragraph.previousElementSibling !== lists[0]) lists.length = 0
    const level = Number(/level(\d)/.exec(paragraph.getAttribute('style') ?? '')?.[1] ?? 1)
    const depth = Math.min(level, lists.length + 1)
    const open = lists[depth - 1]
    const isNext = number === undefined || number === nextNumbers.get(open)
    if (open?.localName !== kind || !isNext) {
      const list = page.createElement(kind)
      if (number !== undefined) list.setAttribute('start', `${number}`)
      const outerPoint = lists[depth - 2]?.lastElementChild
      if (outerPoint) outerPoint.append(list)
      else paragraph.before(list)
      lists[depth - 1] = list
    }
    lists.length = depth
    const point = page.createElement('li')
    lists[depth - 1].append(point)
    if (number !== undefined) nextNumbers.set(lists[depth - 1], number + 1)
    point.append(paragraph)
  }
  return page.body.innerHTML
}
