import createPurifier, { type Config, type DOMPurify } from 'dompurify'
import { bringInto, RANGES } from '../../bridge/checks/limits'
import { inkOn } from '../program/contrast'
import { escapeHtml } from '../program/scripture-html'
import {
  countParts,
  isOwnPart,
  isReadable,
  leaveOutHiddenPictures,
  MOST_PARTS,
  simplify,
} from './drawing-size'
import { isHeavyMarkup } from './markup-weight'
import { countPixels, readDataAddress } from './picture-inside'

const PAGE_MARKUP: Config = {
  ALLOWED_TAGS: [
    ...['p', 'br', 'sup', 'span', 'div', 'u', 'b', 'i', 'strong', 'em', 'code', 'mark'],
    ...['table', 'tbody', 'tr', 'th', 'td'],
  ],
  ALLOWED_ATTR: ['class', 'colspan', 'rowspan', 'style'],
  ALLOW_ARIA_ATTR: false,
  ALLOW_DATA_ATTR: false,
  // An element that isn't allowed leaves its text behind, but for these, whose content was never text.
  FORBID_CONTENTS: [
    ...['script', 'style', 'template', 'iframe', 'object', 'embed', 'svg', 'math'],
    ...['noscript', 'noembed', 'noframes', 'xmp', 'plaintext'],
  ],
}

const SVG_MARKUP: Config = {
  USE_PROFILES: { svg: true, svgFilters: true },
  ADD_TAGS: ['animate', 'animateTransform', 'animateMotion', 'set'],
  ADD_ATTR: ['from', 'to', 'repeatCount', 'keyPoints', 'calcMode'],
}

/** What verses are marked up with. Without attributes of their own these tags can't do anything. */
const VERSE_TAGS = /<\/?(?:u|b|i|strong|em|sup)>|<sup class="verse-number">/g

let pagePurifier: DOMPurify | undefined
let svgPurifier: DOMPurify | undefined

/**
 * Markup that may be put into a page: the formatting that Bible text, titles and sermon tables carry, and
 * nothing that runs, loads or links. Everything that becomes part of a page as markup goes through here.
 */
export function sanitiseMarkup(markup: string): string {
  // Most lines are plain text or verses, and pages are drawn again at every step.
  if (!/[<&]/.test(markup.replace(VERSE_TAGS, ''))) return markup
  pagePurifier ??= createPagePurifier()
  // A "<" that nothing closes is a character: read as a tag, it would swallow the rest of the line.
  const end = markup.lastIndexOf('>') + 1
  const closed = markup.slice(0, end) + markup.slice(end).replaceAll('<', '&lt;')
  return pagePurifier.sanitize(closed, PAGE_MARKUP)
}

/**
 * For what people type (lyrics, announcements, sermon titles): formatting works as in `sanitiseMarkup`, but
 * a "<" that starts no HTML element, as in "<Chorus>" or "I <3 you", is a character of the text. So is everything where
 * there is more of it than a browser can read in no time.
 */
export function sanitiseText(text: string): string {
  const markup = text.replace(/<(?=\/?([^\s/<>]*)([^<>]*)(>?))/g, (sign, name: string, rest: string, end) =>
    end && isHtmlElement(name) && mayBeAttributes(rest) ? sign : '&lt;',
  )
  return isHeavyMarkup(markup) ? escapeHtml(text) : sanitiseMarkup(markup)
}

/** Whoever writes "a <b, and c> d" means no tag. */
const mayBeAttributes = (text: string) => text.includes('=') || /^[\s/]*$/.test(text)

function isHtmlElement(name: string): boolean {
  // A page's <title> would take the line with it into the page's head; in a song it heads the text.
  if (name.toLowerCase() === 'title') return false
  return /^[a-z][a-z0-9]*$/i.test(name) && !(document.createElement(name) instanceof HTMLUnknownElement)
}

/**
 * The address of a drawing, with its animations but without scripts or HTML inside it. As part of the page its style
 * rules would hold for everything around it, and could turn a whole screen black; a picture keeps them to itself.
 */
export function svgAddress(markup: string): string | undefined {
  if (!drawings.has(markup)) {
    const [oldest] = drawings.keys()
    if (drawings.size === MOST_DRAWINGS) drawings.delete(oldest)
    drawings.set(markup, readDrawing(markup)?.address)
  }
  return drawings.get(markup)
}
/** The same one stands on page after page, and a large one takes long to be read. */
const drawings = new Map<string, string | undefined>()
const MOST_DRAWINGS = 10

/** As many take as long to be read as one part of a drawing to be drawn. */
const PIXELS_OF_PART = 2000

interface Picture {
  readonly address: string
  /** how many parts a drawing could have that takes as long */
  readonly parts: number
}

/** Nothing for what is no drawing, and for one that would hold the screens up. */
function readDrawing(markup: string, few = MOST_PARTS): Picture | undefined {
  if (!isReadable(markup)) return undefined
  svgPurifier ??= createPurifier(window)
  const drawing = svgPurifier
    .sanitize(markup, { ...SVG_MARKUP, RETURN_DOM_FRAGMENT: true })
    ?.querySelector('svg')
  if (!drawing) return undefined
  const inside = new Map<Element, number>()
  for (const element of drawing.querySelectorAll('image, feImage')) {
    const address = element.getAttribute('href') ?? element.getAttribute('xlink:href') ?? ''
    if (element.localName === 'feImage' && isOwnPart(address)) continue
    const picture = readPicture(address)
    if (picture) {
      inside.set(element, picture.parts)
      if (picture.address !== address) element.setAttribute('href', picture.address)
    }
    // Drawing programs link photos by where they lay. Here nothing is there, and the browser's mark for that would be shown.
    else element.remove()
  }
  leaveOutHiddenPictures(drawing)
  let parts = countParts(drawing, inside, few)
  if (parts > MOST_PARTS) {
    if (!simplify(drawing)) return undefined
    parts = countParts(drawing, new Map(), few)
  }
  if (parts > MOST_PARTS) return undefined
  const address = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(drawing))}`
  return { address, parts }
}

/** A photo or another drawing that a drawing has inside. */
function readPicture(address: string): Picture | undefined {
  const file = readDataAddress(address)
  if (!file) return undefined
  const pixels = countPixels(file)
  if (pixels !== undefined) return { address, parts: pixels / PIXELS_OF_PART }
  if (!/^\s*data:image\/svg/i.test(address)) return undefined
  // There may be several, whose parts are added up.
  return readDrawing(new TextDecoder().decode(file), MOST_PARTS / 10)
}

function createPagePurifier(): DOMPurify {
  const purifier = createPurifier(window)
  // A style could cover the page or load an address; table cells and marks only need their colour.
  purifier.addHook('afterSanitizeAttributes', (element) => {
    for (const name of ['colspan', 'rowspan']) {
      const span = Number(element.getAttribute(name))
      if (span > RANGES.cellSpan.max) element.setAttribute(name, String(bringInto(RANGES.cellSpan, span)))
    }
    if (!element.hasAttribute('style')) return
    const { style } = element as HTMLElement
    const { backgroundColor: colour } = style
    if (!colour || colour === 'initial') element.removeAttribute('style')
    // The page's white text can't be read in a yellow cell.
    else if (/^T[DH]$/.test(element.tagName) && colour.startsWith('rgb(')) {
      element.setAttribute('style', `background-color: ${colour}; color: ${inkOn(colour)}; text-shadow: none`)
    } else if (style.length > 1) element.setAttribute('style', `background-color: ${colour}`)
  })
  return purifier
}
