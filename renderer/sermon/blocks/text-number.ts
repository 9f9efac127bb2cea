import { type Editor, Extension, Node } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Transaction } from '@tiptap/pm/state'

/** Whether the clipboard, the mouse or another text has made the change, and nobody has typed it. */
export const isPutIn = (transaction: Transaction): boolean =>
  transaction.getMeta('uiEvent') !== undefined || transaction.getMeta('preventUpdate') === true

/** Grows with every text that is put in place of the editor's. The history takes it back with the text. */
export const TEXT_NUMBER = 'textNumber'
/** The same for parts of a text that brought something of what stands above it. */
export const HEADING_NUMBER = 'headingNumber'

export const NumberedDocument = Node.create({
  name: 'doc',
  topNode: true,
  content: 'block+',
  addAttributes: () => ({
    [TEXT_NUMBER]: { default: 0, rendered: false },
    [HEADING_NUMBER]: { default: 0, rendered: false },
  }),
})

/** Under each number: called when what has it is taken back, and when it comes in again. */
type Turns = (() => void)[]

export const getTurns = (editor: Editor): Turns =>
  (editor.storage as unknown as { [TEXT_NUMBER]: { turns: Turns } })[TEXT_NUMBER].turns

/** What stands above a text isn't part of the document, but goes and comes back with it. */
export const TextTurns = Extension.create({
  name: TEXT_NUMBER,
  addStorage: () => ({ turns: [] as Turns }),
  onTransaction({ editor, transaction }) {
    if (!isHistoryTransaction(transaction)) return
    for (const number of [TEXT_NUMBER, HEADING_NUMBER]) {
      const [before, now] = [transaction.before, transaction.doc].map(({ attrs }) => attrs[number])
      // One step of the history holds one text: the later of the two is what it takes back or brings in.
      if (before !== now) getTurns(editor)[Math.max(before, now) - 1]?.()
    }
  },
})
