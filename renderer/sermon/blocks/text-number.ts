import { type Editor, Extension, Node } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'

/** Which of the texts that were put into the editor this is, counted from 0. The history takes it back with the text. */
export const TEXT_NUMBER = 'textNumber'

export const NumberedDocument = Node.create({
  name: 'doc',
  topNode: true,
  content: 'block+',
  addAttributes: () => ({ [TEXT_NUMBER]: { default: 0, rendered: false } }),
})

/** For each text after the first: called when it is taken back, and when it comes in again. */
type Turns = (() => void)[]

export const getTurns = (editor: Editor): Turns =>
  (editor.storage as unknown as { [TEXT_NUMBER]: { turns: Turns } })[TEXT_NUMBER].turns

/** What stands above a text isn't part of the document, but goes and comes back with it. */
export const TextTurns = Extension.create({
  name: TEXT_NUMBER,
  addStorage: () => ({ turns: [] as Turns }),
  onTransaction({ editor, transaction }) {
    const [before, now] = [transaction.before, transaction.doc].map(({ attrs }) => attrs[TEXT_NUMBER])
    // One step of the history holds one text: the later of the two is what it takes back or brings in.
    if (before !== now && isHistoryTransaction(transaction)) {
      getTurns(editor)[Math.max(before, now) - 1]?.()
    }
  },
})
