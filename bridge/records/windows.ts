import type { SermonMeta, SermonProjectionSlide } from './program'
import type { ProgramMark } from './program-mark'

export interface DisplayInfo {
  readonly id: number
  /** its own name, else `nameDisplay`'s */
  readonly label: string
  /** place in logical pixels, size in physical ones */
  readonly bounds: { readonly x: number; readonly y: number; readonly width: number; readonly height: number }
  readonly logicalWidth: number
  readonly logicalHeight: number
  readonly scaleFactor: number
  /** the computer's built-in screen; no display has it on a computer without one */
  readonly isPrimary: boolean
  /** The editor window is on it: whoever works there must not find it covered. */
  readonly isOperators: boolean
}

/** What a display is called that doesn't tell its name. Pages say it in their language. */
export const nameDisplay = (isBuiltIn: boolean, number: number) =>
  isBuiltIn ? '主显示器' : `显示器 ${number}`

/** How the hall's window is to be placed. */
export interface ProjectorOptions {
  readonly displayId?: number
  readonly windowed?: boolean
  readonly fullscreenOnPrimary?: boolean
}

/** What happened to the projector window of one output. */
export interface ProjectorInstanceStatus {
  readonly profileId: string
  readonly isOpen: boolean
  /** The window is about to return. */
  readonly crashed?: boolean
  readonly unresponsive?: boolean
  /** The window returns with its display. */
  readonly displayDisconnected?: boolean
  /** Another output covers it. */
  readonly displayTaken?: boolean
  /** the display that the window fills, or would fill if it were there */
  readonly displayId?: number
  /** the output that the window looks like: the hall's may be on the display of another */
  readonly look?: string
}

export type NavigateDirection = 'next' | 'prev'

/** A key press as a `KeyboardEvent` names it. */
export interface PressedKey {
  readonly key: string
  readonly code?: string
}

/** Colours of the window buttons that the system draws into the page. */
export interface TitleBarOverlay {
  readonly color: string
  readonly symbolColor: string
}

/** What the editor hands the sermon window to write on. */
export interface SermonWindowData {
  /** the programme that the sermon belongs to */
  readonly mark: ProgramMark
  /** null for a new sermon */
  readonly slideId: string | null
  /** Markdown */
  readonly manuscript: string
  /** empty when the manuscript has no file of its own */
  readonly manuscriptFilePath: string
  readonly projectionSlides: readonly SermonProjectionSlide[]
  readonly meta: SermonMeta | null
  /** Its page was lost in the midst of writing, and the editor may not hold this text yet. See `SermonSavePayload`. */
  readonly draftId?: string
  /** The pages are those of this text, where `manuscript` is newer, and perhaps another sermon. */
  readonly decidedFor?: string
}

/** What the sermon window hands back to the programme. */
export interface SermonSavePayload {
  /** the programme that the sermon belongs to, which may have left the editor since */
  readonly mark: ProgramMark
  readonly slideId: string | null
  /** tells one sermon from others while none of them has an item */
  readonly draftId: string
  readonly title: string
  readonly manuscript: string
  readonly manuscriptMeta: SermonMeta | null
  readonly manuscriptFilePath: string
  /** See `SermonSlide`. */
  readonly notesAreNamed?: boolean
  readonly projectionSlides: readonly SermonProjectionSlide[]
  /** Nobody has written anything yet: the template may be there, but nothing for people to see. */
  readonly placeholder?: true
}

/** What the operator has done to the item of the sermon that is being written. */
export interface SermonItemNews {
  readonly slideId: string
  readonly isInProgram: boolean
  readonly projectionSlides: readonly SermonProjectionSlide[]
  /** ids of the pages that were hidden there, or shown again */
  readonly toggled: readonly string[]
}

/**
 * What somebody wants of a save in the sermon window: as it was decided for the programme's file; or the answer to the
 * question about that, which is all of the programme in this file, in another one, or in none.
 */
export type SermonSaveWish = 'as decided' | 'this file' | 'another file' | 'no file'

/** Where the words are that somebody has saved. Nothing was written while nobody has said what the file is to get. */
export type SermonSaveOutcome = 'in the running order' | 'in the file' | 'undecided' | 'failed'

/** The file of the programme whose sermon is being written. */
export interface SermonFile {
  /** null while the programme has none */
  readonly name: string | null
  /** It has the sermon as the running order has it. */
  readonly holdsSermon: boolean
}

export interface SermonMarkdownFile {
  readonly content: string
  readonly filePath: string
}
