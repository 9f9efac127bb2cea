import type { Editor } from '@tiptap/core'

/** How far before the cursor a "/" still counts. */
const REACH = 20

/** Pop-ups stand this far from what they belong to. */
const POPUP_GAP = 4

/** Where a pop-up begins, in window coordinates. */
export interface Place {
  readonly top: number
  readonly left: number
  /** where it ends when there is no room below */
  readonly above?: number
}

export interface SlashCommand {
  /** the position of the "/" */
  readonly from: number
  readonly query: string
  readonly place: Place
}

/** The command being typed before the cursor, if there is one. */
export function checkSlashCommand(editor: Editor): SlashCommand | null {
  const { doc, selection } = editor.state
  const cursor = selection.from
  const before = doc.textBetween(Math.max(0, cursor - REACH), cursor, '\n', '\n')
  const query = /\/([^\s/]*)$/.exec(before)?.[1]
  if (query === undefined) return null
  return { from: cursor - 1 - query.length, query, place: placeBelowCursor(editor) }
}

export function placeBelowCursor(editor: Editor): Place {
  const { top, bottom, left } = editor.view.coordsAtPos(editor.state.selection.from)
  return { top: bottom + POPUP_GAP, above: top - POPUP_GAP, left }
}

export function placeBelow(element: Element): Place {
  const { bottom, left } = element.getBoundingClientRect()
  return { top: bottom + POPUP_GAP, left }
}
