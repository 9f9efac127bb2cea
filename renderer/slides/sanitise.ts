import createPurifier, { type Config, type DOMPurify } from 'dompurify'
import { bringInto, RANGES } from '../../bridge/checks/limits'
import { inkOn } from '../program/contrast'
import { escapeHtml } from '../program/scripture-html'
import { isHeavyMarkup } from './markup-weight'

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

/** What verses are marked up with. Without attributes of their own these tags can't do anything. */
const VERSE_TAGS = /<\/?(?:u|b|i|strong|em|sup)>|<sup class="verse-number">/g

let pagePurifier: DOMPurify | undefined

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
