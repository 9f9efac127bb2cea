import type { FileFilter, MessageBoxOptions } from '../types'

/** A file dialog as each system's own way of showing one gets it. */
export interface FileRequest {
  readonly kind: 'open' | 'save'
  readonly title: string
  readonly buttonLabel?: string
  /** Exists. */
  readonly folder: string
  /** Proposed for saving. */
  readonly name: string
  readonly filters: readonly FileFilter[]
  readonly wantsFolder: boolean
  readonly allowsSeveral: boolean
}

export type MessageRequest = Required<MessageBoxOptions>

/**
 * What a system can show itself. Undefined: it can't, and the program shows a dialog of its own. `started` hears of
 * programs whose dialogs don't know our windows.
 */
export interface SystemDialogs {
  /** The chosen paths; none when cancelled. */
  chooseFiles(request: FileRequest, started: (processId: number) => void): Promise<string[] | undefined>
  /** The index of the pressed button. */
  showMessage(request: MessageRequest, started: (processId: number) => void): Promise<number | undefined>
}
