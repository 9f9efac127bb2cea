const LETTER = '[\\p{Script=Han}\\u3000-\\u303f\\uff01-\\uff60]'
/** Chinese and English texts have these in common. */
const MARK = '[“”‘’—…·]'
const BETWEEN_LETTERS = new RegExp(
  `(?<=${LETTER})\\s*\\n\\s*(?=${LETTER}|${MARK})|(?<=${MARK})\\s*\\n\\s*(?=${LETTER})`,
  'gu',
)
/** Where a new line is one. */
const AS_TYPED = /<pre\b|white-space:\s*(?:pre|break-spaces)/i

/** Word ends the lines of its markup anywhere in a text. Between Chinese letters that is no blank. */
export const joinWrappedLines = (html: string): string =>
  AS_TYPED.test(html) ? html : html.replace(BETWEEN_LETTERS, '')
