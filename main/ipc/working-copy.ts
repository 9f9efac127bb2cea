import type { workingCopy } from '../../bridge/contract'
import type { Handlers, Sender } from '../../bridge/handlers'
import type { RecoveredCopy, WorkingCopy } from '../../bridge/records'
import { noteHeldFile } from '../cloud/open-file-lock'
import { noteOrigin } from '../programs/old-files'
import { tellMissingMedia } from '../programs/package-reader'
import { confirmLastEdit, expectEdits } from '../unsaved/last-edit'
import { noteOpenProgram } from '../unsaved/open-program'
import { handOverAgain } from '../unsaved/sermon-drafts'
import { findSetAside, listSetAside } from '../unsaved/set-aside'
import {
  giveUpSetAside,
  keepLastWords,
  keepLeftWork,
  keepUnsavedWork,
  listLeftWork,
  makeRoom,
  settleLeftWork,
} from '../unsaved/unsaved-work'
import { noteOwner } from '../unsaved/work-owner'
import { pushToEditor } from '../windows/current-editor'
import { getRunningCountdowns } from '../windows/running-countdowns'
import { reportAnew } from '../windows/screens'
import {
  finishSermonWindow,
  reportSermonWindow,
  saveSermonWindow,
  tellSermonFile,
  tellSermonItem,
} from '../windows/sermon-window'

/** A window keeps its entry through crashes of its page and of the browser, and takes it along when it closes. */
const copies = new WeakMap<Sender, WorkingCopy>()

/** Whether there is something that a programme from a phone must not take the place of. */
const hasOwnWork = (copy: WorkingCopy | undefined) =>
  copy !== undefined && !copy.isUnasked && copy.document.program.length > 0

/** On the screens a countdown runs on, whatever becomes of its programme. */
const withCountdowns = (copy: WorkingCopy | null | undefined): RecoveredCopy | null =>
  copy ? { ...copy, countdowns: getRunningCountdowns() } : null

export const workingCopyHandlers: Handlers<typeof workingCopy> = {
  keep: ({ sender }, copy) => {
    noteOpenProgram(copy)
    noteHeldFile(copy.cloudFile)
    noteOwner(copy)
    void noteOrigin(copy)
    if (!copy.isUnasked || !hasOwnWork(copies.get(sender))) copies.set(sender, copy)
    if (!copy.isUnasked) keepUnsavedWork(copy)
  },
  confirmLastEdit: ({ sender }) => confirmLastEdit(sender),
  recover: ({ sender }) => {
    expectEdits(sender)
    reportAnew()
    reportSermonWindow()
    handOverAgain()
    return withCountdowns(copies.get(sender))
  },
  listLeft: (_page, isAll) => listLeftWork(isAll),
  settleLeft: (_page, isTaken) => settleLeftWork(isTaken),
  keepLeft: keepLeftWork,
  setAside: ({ sender }, copy, isOffered) => {
    // Its newest change may not have been told yet.
    noteOwner(copy)
    if (copies.get(sender)?.mark === copy.mark) {
      copies.set(sender, copy)
      keepLastWords(copy)
    }
    void makeRoom(copy, isOffered)
  },
  listSetAside,
  findSetAside: async (_page, mark) => withCountdowns(await findSetAside(mark)),
  forgetSetAside: (_page, mark) => giveUpSetAside(mark),
  finishSermon: finishSermonWindow,
  saveSermon: saveSermonWindow,
  tellMissingMedia: (_page, program) =>
    void tellMissingMedia(program, (progress) => pushToEditor('onLoadProgress', progress)),
  tellSermonItem: (_page, news) => void tellSermonItem(news),
  tellSermonFile: (_page, file, outcome) => tellSermonFile(file, outcome),
}
