// What the tests call in a real page: the sanitiser needs a browser's own reading of HTML.
export { keepLines, renderBlockMarkdown, renderChatMarkdown, sanitizeHtml } from './markdown-html'
export { parseManuscript } from './parse-manuscript'
