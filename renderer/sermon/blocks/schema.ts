import { type Extensions, getSchema } from '@tiptap/core'
import Highlight from '@tiptap/extension-highlight'
import Image from '@tiptap/extension-image'
import { TableKit } from '@tiptap/extension-table'
import StarterKit from '@tiptap/starter-kit'
import { NotesEnd } from './notes-end'
import { CustomTableCell, CustomTableHeader } from './tables/cells'
import { NumberedDocument } from './text-number'
import { keepLooseSigns } from './tight-marks'

/** What a sermon is made of. All of it but colours, underlines and merged cells has a form in Markdown. */
export const contentExtensions: Extensions = [
  NumberedDocument,
  NotesEnd,
  StarterKit.extend({
    addExtensions() {
      return (this.parent?.() ?? []).map(keepLooseSigns)
    },
  }).configure({
    document: false,
    heading: { levels: [1, 2, 3, 4] },
    codeBlock: false,
    link: false,
    strike: false,
    // It would add an empty last paragraph at the first click, and a sermon only looked at would count as changed.
    trailingNode: false,
    dropcursor: { color: 'var(--qz-blue)', width: 2 },
    undoRedo: { depth: 500 },
  }),
  keepLooseSigns(Highlight),
  // Alone in its paragraph a picture gets a page.
  Image.configure({ inline: true }),
  TableKit.configure({ table: { resizable: false }, tableCell: false, tableHeader: false }),
  CustomTableCell,
  CustomTableHeader,
]

export const schema = getSchema(contentExtensions)
