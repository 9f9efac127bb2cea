/*
 * Splits pasted text into header and body, lets only the body into the document, and fills the
 * heading from the header once the transaction that puts the text in arrives. The header waits
 * between these two steps in a variable of the plugin.
 */
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import type { SermonMeta } from '../../../bridge/records/program'
import { normaliseManuscript, splitMarkdown } from '../../program/sermon-text/manuscript'
import { withPlainBreaks } from '../../ui/input/pasted-lines'
import { fillHeading } from '../writing'
import { writeMarkdown } from './markdown/write'
import { getTurns, HEADING_NUMBER, isPutIn } from './text-number'

/** A manuscript that is put in as text may have a header: that belongs above the text, and comes and goes with it. */
export const PastedHeader = Extension.create({
  name: 'pastedHeader',
  addProseMirrorPlugins() {
    let header: SermonMeta | undefined
    return [
      new Plugin({
        props: {
          transformPastedText(text) {
            const { meta, body } = splitMarkdown(normaliseManuscript(withPlainBreaks(text)))
            header = meta
            return body
          },
        },
        appendTransaction: (transactions, _before, { tr }) => {
          if (!header || !transactions.some(isPutIn)) return null
          const turn = fillHeading(header, writeMarkdown(tr.doc))
          // Cleared at once, so that a later transaction can't fill the heading a second time from
          // the same paste.
          header = undefined
          return turn ? tr.setDocAttribute(HEADING_NUMBER, getTurns(this.editor).push(turn)) : null
        },
      }),
    ]
  },
})
