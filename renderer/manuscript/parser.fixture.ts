// What the tests call in a real page: the sanitiser needs a browser's own reading of HTML.
export { keepLines, renderBlockMarkdown, renderChatMarkdown, sanitizeHtml } from './markdown-html'
export { isOtherSermon } from './other-sermon'
export { parseManuscript } from './parse-manuscript'
export { writeReadingText } from './reading-text'
