/** What a drawing's file has to say, and what those don't say that people copy out of a web page. */
const NAMES: Readonly<Record<string, string>> = {
  xmlns: 'http://www.w3.org/2000/svg',
  'xmlns:xlink': 'http://www.w3.org/1999/xlink',
}
/** By this name browsers know the signs of web pages, such as "&nbsp;", and load nothing for it. */
const SIGNS = 'PUBLIC "-//W3C//DTD XHTML 1.0 Strict//EN" ""'
/** Drawing programs link photos by where they lay. Here nothing is there, and the browser would show its mark for that. */
const WITHOUT_LINKS = `<?xml-stylesheet href="data:text/css,image:not([*|href^='data:' i]) { display: none }"?>`

/** With a width and a height of its own, a drawing that can't be read would show that mark, too. */
const STYLE = `html, body { height: 100%; margin: 0; overflow: hidden }
img { display: block; min-width: 100%; max-width: 100%; min-height: 100%; max-height: 100%; object-fit: contain }`

/** The same drawing stands on page after page, and its address can be long. */
const pages = new Map<string, string | undefined>()
const MOST_PAGES = 10

/**
 * A page with nothing but a drawing on it; none for a text without one. As a picture it runs no scripts, loads nothing
 * and keeps its styles to itself.
 */
export function drawingPage(markup: string): string | undefined {
  if (!pages.has(markup)) {
    const [oldest] = pages.keys()
    if (pages.size === MOST_PAGES) pages.delete(oldest)
    const file = toFile(markup)
    const address = file && `data:image/svg+xml,${encodeURIComponent(file)}`
    pages.set(markup, address && `<!doctype html><style>${STYLE}</style><img alt="" src="${address}">`)
  }
  return pages.get(markup)
}

/** So many a browser reads in no time, however they stand inside one another. */
const FEW_TAGS = 1000

/**
 * Browsers forgive web pages much that they don't forgive a file. What was copied out of one, as a star or a logo, is read
 * as such.
 */
function toFile(markup: string): string | undefined {
  const file = completeFile(markup)
  const isShort = markup.split('<', FEW_TAGS + 1).length <= FEW_TAGS && !markup.includes('<!ENTITY')
  if (!isShort || (file && isSound(file))) return file
  const drawing = new DOMParser().parseFromString(markup, 'text/html').querySelector('svg')
  if (!drawing) return undefined
  return completeFile(withoutUnseen(new XMLSerializer().serializeToString(drawing)))
}

/** Some pages write all names in small letters, which a file takes for others. */
const isSound = (file: string) =>
  !/\sviewbox=/.test(file) &&
  !new DOMParser().parseFromString(file, 'image/svg+xml').querySelector('parsererror')

const NOTE = /<!--.*?-->/gs
const TAG = /<[^>]*>/g
const ATTRIBUTE = / ([^ ]+?)="[^"]*"/g

/**
 * Notes, and what a page's own scripts read, such as ":class" or "@click": a file may not hold all of that. Taken out of the
 * text as the browser writes it, with every sign in its place: a tag can have more attributes than it could look for one by
 * one.
 */
const withoutUnseen = (drawing: string) =>
  drawing
    .replace(NOTE, '')
    .replace(TAG, (tag) =>
      tag.replace(ATTRIBUTE, (whole, name) => (/^[a-z_][\w.-]*(:[a-z_][\w.-]*)?$/i.test(name) ? whole : '')),
    )

/** By its letters alone: a browser can take minutes to read a drawing, and all that time the window would stand still. */
function completeFile(markup: string): string | undefined {
  const start = markup.search(/<svg[\s>]/)
  const end = markup.lastIndexOf('</svg>')
  if (start < 0 || end < start) return undefined
  const ownSigns = markup.slice(0, start).match(/<!ENTITY[^<>]*>/g) ?? []
  const drawing = markup.slice(start + '<svg'.length, end).replace(/&(?![#\w]+;)/g, '&amp;')
  const names = new Set(['xmlns'])
  for (const [, prefix] of drawing.matchAll(/[\s</]([a-z][\w-]*):[a-z]/gi)) names.add(`xmlns:${prefix}`)
  const opening = drawing.slice(0, drawing.indexOf('>'))
  for (const known of ['xmlns:xml', 'xmlns:xmlns', ...(opening.match(/xmlns[\w:-]*/g) ?? [])])
    names.delete(known)
  const missing = Array.from(names, (name) => ` ${name}="${NAMES[name] ?? name}"`).join('')
  return `<!DOCTYPE svg ${SIGNS} [${ownSigns.join('')}]>${WITHOUT_LINKS}<svg${missing}${drawing}</svg>`
}
