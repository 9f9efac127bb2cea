import { toPlainWords } from '../../bridge/plain-words'

/** With these headings the sermon itself begins. Before them stands what its preacher thought about it. */
export const SERMON_HEADINGS: readonly string[] = ['讲章正文', '谈道大纲'].map(toPlainWords)

/** With these begin the notes, as the templates lay them out. */
export const NOTES_HEADINGS: readonly string[] = ['讲章预备', '谈道预备'].map(toPlainWords)
