// What the tests call in a real page: the sanitiser needs a browser's own reading of HTML.

export { isOtherSermon } from '../program/sermon-text/other-sermon'
export { keepLines, renderBlockMarkdown, renderChatMarkdown, sanitizeHtml } from './markdown-html'
export { parseManuscript } from './parse-manuscript'
export { writeReadingText } from './reading-text'
