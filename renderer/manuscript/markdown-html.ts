import createPurifier, { type DOMPurify } from 'dompurify'
import MarkdownIt from 'markdown-it'
import cjkFriendly from 'markdown-it-cjk-friendly'
import { DANGEROUS_TAGS, escapeHtml, withoutDangerousElements } from '../program/scripture-html'
import { isHeavyMarkup } from '../slides/markup-weight'

// Without the plugin, bold text that ends in a Chinese quotation mark keeps its asterisks.
const markdown = new MarkdownIt({ html: true, linkify: true }).use(cjkFriendly)
// "第3章.md" or "诗篇.我" is no web address.
markdown.linkify.set({ fuzzyLink: false })

/** For a whole window, from then on: what people write in lines is shown in lines. */
export function keepLines(): void {
  markdown.set({ breaks: true })
}

/** Whatever an element would load. */
const LOADING_ATTRIBUTES = ['src', 'srcset', 'poster', 'background', 'style']

const renderPicture = markdown.renderer.rules.image!
markdown.renderer.rules.image = (tokens, index, options, env, renderer) => {
  if (!env?.isTalk) return renderPicture(tokens, index, options, env, renderer)
  const address = escapeHtml(tokens[index].attrGet('src') ?? '')
  return `<a href="${address}">${escapeHtml(tokens[index].content) || address}</a>`
}

/**
 * What people and models write to each other. It loads nothing, and pictures are links: a model could be made to put the
 * sermon into the address of a picture, and so tell it to strangers.
 */
export function renderChatMarkdown(text: string): string {
  const html = markdown.render(text, { isTalk: true }).replace(/style="text-align:(\w+)"/g, 'align="$1"')
  return purify(html, LOADING_ATTRIBUTES)
}

/** One line without a paragraph around it. */
export function renderInlineMarkdown(text: string): string {
  return sanitizeHtml(markdown.renderInline(text))
}

export function renderBlockMarkdown(text: string): string {
  return sanitizeHtml(markdown.render(text))
}

const DANGEROUS_TAG = new RegExp(`</?(?:${DANGEROUS_TAGS.join('|')})\\b[^>]*(>?)`, 'gi')

let purifier: DOMPurify | undefined

/** Takes out what runs or loads and keeps all other markup. A place that shows it may allow less. */
export const sanitizeHtml = (html: string): string => purify(html)

function purify(html: string, forbiddenAttributes: string[] = []): string {
  if (!html.includes('<')) return html
  // Such a text stays to be read, as the letters that it is.
  if (isHeavyMarkup(html)) return escapeHtml(html)
  purifier ??= createPurifier(window)
  // A tag that nobody closes would take the rest of the text with it.
  const text = withoutDangerousElements(html).replace(DANGEROUS_TAG, (tag, end) => (end ? '' : tag))
  return purifier.sanitize(text, {
    USE_PROFILES: { html: true },
    FORBID_TAGS: [...DANGEROUS_TAGS],
    FORBID_ATTR: forbiddenAttributes,
  })
}
