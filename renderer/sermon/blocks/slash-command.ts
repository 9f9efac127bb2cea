import type { Editor } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'

/** A command has no longer name. */
const LONGEST_QUERY = 19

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
  /** the position of the "/", or of what stands for it */
  readonly from: number
  readonly query: string
  /** the line begins with it */
  readonly isAlone: boolean
  readonly place: Place
}

/**
 * The command being typed before the cursor, if there is one. In the midst of a word a "/" is part of the text. Chinese
 * keyboards have "、" on that key, with which no line begins.
 */
export function checkSlashCommand(editor: Editor): SlashCommand | null {
  const found = readSlashCommand(editor.state.selection.$from)
  return found && { ...found, place: placeBelowCursor(editor) }
}

function readSlashCommand(cursor: ResolvedPos): Omit<SlashCommand, 'place'> | null {
  const { parent, parentOffset, pos } = cursor
  const before = parent.textBetween(0, parentOffset, '\n', '\n')
  const [, lead, query] = /((?:^|\s)(?=\/)|(?:^|\n)(?=、))[/、]([^\s/、]*)$/.exec(before) ?? []
  if (query === undefined || query.length > LONGEST_QUERY) return null
  return { from: pos - 1 - query.length, query, isAlone: lead === '' || lead === '\n' }
}

export function placeBelowCursor(editor: Editor): Place {
  const { top, bottom, left } = editor.view.coordsAtPos(editor.state.selection.from)
  return { top: bottom + POPUP_GAP, above: top - POPUP_GAP, left }
}

export function placeBelow(element: Element): Place {
  const { bottom, left } = element.getBoundingClientRect()
  return { top: bottom + POPUP_GAP, left }
}
