import { Extension, markInputRule, wrappingInputRule } from '@tiptap/core'

/** Chinese keyboards have "》" and "＞" where others have ">", and no sentence begins with them. */
const QUOTATION = /^\s*[>》＞]\s$/

/** Chinese has no blanks that could stand before the stars. */
const BOLD = /(?<=[\p{Script=Han}\u3000-\u303f\uff00-\uffef‘’“”—…·])\*\*(?!\s)([^*]+)(?<!\s)\*\*$/u

/** Understands what is typed for a quotation and for bold letters as Chinese writers type it. */
export const TypedMarks = Extension.create({
  name: 'typedMarks',
  // Before the kit's own rules, which would join a quotation to the one above it: both are to have their pages.
  priority: 1000,
  addInputRules() {
    const { blockquote } = this.editor.schema.nodes
    const { bold } = this.editor.schema.marks
    return [
      wrappingInputRule({ find: QUOTATION, type: blockquote, joinPredicate: () => false }),
      markInputRule({ find: BOLD, type: bold }),
    ]
  },
})
