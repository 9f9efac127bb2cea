import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'

/** The texts in which an input method is making a word, as they were before. */
const finishedTexts = new WeakMap<EditorView, Node>()

export const isMakingWord = ({ view }: Editor): boolean => finishedTexts.has(view)

/**
 * The text without the letters of a word that isn't there yet: "永yuan" is for nobody but the one who types it, however
 * long that takes.
 */
export const readFinishedText = ({ view, state }: Editor): Node => finishedTexts.get(view) ?? state.doc

/** Knows each word from its first letter on. `onWord` is called when it stands in the text. */
export function followWords(onWord: () => void) {
  const finish = (view: EditorView) => {
    const before = finishedTexts.get(view)
    finishedTexts.delete(view)
    if (before && !before.eq(view.state.doc)) onWord()
  }
  return {
    compositionstart(view: EditorView): void {
      finish(view)
      finishedTexts.set(view, view.state.doc)
    },
    compositionend(view: EditorView): void {
      const before = finishedTexts.get(view)
      // The surface takes the word in only after this event.
      setTimeout(() => {
        if (before && finishedTexts.get(view) === before) finish(view)
      })
    },
    /** Some input methods end without a word about it. The surface knows by the next key. */
    keydown(view: EditorView): void {
      if (!view.composing) finish(view)
    },
  }
}
