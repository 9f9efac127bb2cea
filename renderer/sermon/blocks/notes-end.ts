import { Extension } from '@tiptap/core'
import { NOTES_END } from '../../program/sermon-text/preparation'

/** The last block of the notes may say so itself. */
export const NotesEnd = Extension.create({
  name: NOTES_END,
  addGlobalAttributes: () => [
    {
      types: ['paragraph', 'heading', 'blockquote', 'bulletList', 'orderedList', 'horizontalRule', 'table'],
      attributes: {
        [NOTES_END]: {
          default: false,
          keepOnSplit: false,
          // The clipboard takes it along.
          parseHTML: (element: HTMLElement) => element.dataset.notesEnd !== undefined,
          renderHTML: ({ [NOTES_END]: isEnd }: Record<string, unknown>) =>
            isEnd ? { 'data-notes-end': '' } : {},
        },
      },
    },
  ],
})
