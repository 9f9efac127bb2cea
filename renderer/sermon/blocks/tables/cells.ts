/*
 * Adds a background colour to body and header cells alike, written to HTML and read back from it.
 */
import type { Attributes } from '@tiptap/core'
import { TableCell, TableHeader } from '@tiptap/extension-table'
import { inkOn } from '../../../program/contrast'

const STORED_COLOR = 'data-background-color'

const backgroundColor: Attributes = {
  backgroundColor: {
    default: null,
    // The stored attribute goes first, since browsers rewrite colours in a style: `#ff4d4f` comes
    // back as `rgb(255, 77, 79)`. Cells from elsewhere may have only the style.
    parseHTML: (cell) => cell.getAttribute(STORED_COLOR) || cell.style.backgroundColor || null,
    renderHTML: ({ backgroundColor: color }) =>
      color ? { [STORED_COLOR]: color, style: `background-color: ${color}; color: ${inkOn(color)}` } : {},
  },
}

export const CustomTableCell = TableCell.extend({
  addAttributes() {
    // Without the parent's attributes cells would lose their spans.
    return { ...this.parent?.(), ...backgroundColor }
  },
})

export const CustomTableHeader = TableHeader.extend({
  addAttributes() {
    return { ...this.parent?.(), ...backgroundColor }
  },
})
