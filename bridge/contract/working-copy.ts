import type { ProgramDocument } from '../records/program'
import type { ProgramMark } from '../records/program-mark'
import type { SermonFile, SermonItemNews, SermonSaveOutcome } from '../records/windows'
import type { LeftWork, RecoveredCopy, SetAsideProgram, WorkingCopy } from '../records/working-copy'
import { message, push, request } from './rows'

/** What the editor works on, safe from a crash of its page and from the end of the program; `workingCopy` in pages. */
export const workingCopy = {
  keep: message<(copy: WorkingCopy) => void>('KEEP_WORKING_COPY'),
  /**
   * The window is about to close, or the programme to be saved: what the page has not kept yet it keeps now, and then
   * says so.
   */
  onLastEditWanted: push('LAST_EDIT_WANTED'),
  confirmLastEdit: message<() => void>('LAST_EDIT_KEPT'),
  /** What the page had kept before it was lost. Every output that is still open reports itself again too. */
  recover: request<() => RecoveredCopy | null>('RECOVER_WORKING_COPY'),
  /**
   * What no file holds, and whoever is signed in has to be asked about: of the programme that was open when an earlier run
   * ended, which comes first, and of those that were set aside since. With `isAll` also those that wait in the menu.
   */
  listLeft: request<(isAll?: boolean) => readonly LeftWork[]>('LIST_LEFT_WORK'),
  /** The operator has the first of them back, or doesn't want it. */
  settleLeft: request<(isTaken: boolean) => void>('SETTLE_LEFT_WORK'),
  /** The operator goes on without an answer to the others: they are set aside, and wait in the menu. */
  keepLeft: request<() => void>('KEEP_LEFT_WORK'),
  /** A programme has left the editor. It is offered back when it has something that no file holds. */
  setAside: message<(copy: WorkingCopy, isOffered: boolean) => void>('SET_PROGRAM_ASIDE'),
  /** What is offered back, latest first. */
  listSetAside: request<() => SetAsideProgram[]>('LIST_SET_ASIDE_PROGRAMS'),
  findSetAside: request<(mark: ProgramMark) => RecoveredCopy | null>('FIND_SET_ASIDE_PROGRAM'),
  /** It is in the editor again. */
  forgetSetAside: request<(mark: ProgramMark) => void>('FORGET_SET_ASIDE_PROGRAM'),
  /**
   * Another programme is about to take the place: the sermon window saves into the one at hand and closes. Answers when
   * it has gone.
   */
  finishSermon: request<() => void>('FINISH_SERMON'),
  /** The sermon window saves into the programme at hand and stays open. Answers when its newest words are there, or soon. */
  saveSermon: request<() => void>('SAVE_SERMON'),
  /** For the sermon window: what became of its item in the running order. */
  tellSermonItem: message<(news: SermonItemNews) => void>('SERMON_ITEM_CHANGED'),
  /** For the sermon window: whether the programme's file has its words, and what became of a save there. */
  tellSermonFile: message<(file: SermonFile, outcome?: SermonSaveOutcome) => void>('SERMON_FILE_CHANGED'),
  /** Names the films of an opened programme that lie on another computer, as a load does for a file. */
  tellMissingMedia: message<(program: ProgramDocument) => void>('TELL_MISSING_MEDIA'),
  /** The sermon window writes this item from now on; null for a sermon that has none yet. */
  onSermonOpened: push<[slideId: string | null]>('SERMON_OPENED'),
}
