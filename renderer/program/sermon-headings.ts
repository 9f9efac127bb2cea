import { toPlainWords } from '../../bridge/plain-words'

/** With these headings the sermon itself begins, and the notes end that stand before it. */
export const SERMON_HEADINGS: readonly string[] = ['讲章正文', '谈道大纲'].map(toPlainWords)

/** With these begin the notes, as the templates lay them out. */
export const NOTES_HEADINGS: readonly string[] = ['讲章预备', '谈道预备'].map(toPlainWords)

/** Among the notes of a template: by these they are known once their own heading has gone. */
export const STEP_HEADING = /^步骤[一二三四五六七]/
