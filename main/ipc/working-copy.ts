import type { workingCopy } from '../../bridge/contract'
import type { Handlers, Sender } from '../../bridge/handlers'
import type { WorkingCopy } from '../../bridge/records'
import { noteOpenProgram } from '../open-program'
import { findSetAside, forgetSetAside, listSetAside, setAside } from '../set-aside'
import { findLeftWork, keepUnsavedWork, settleLeftWork } from '../unsaved-work'
import { confirmLastEdit, expectEdits } from '../windows/last-edit'
import { reportOutputs } from '../windows/output-windows'
import { reportProjector } from '../windows/projector-window'
import { getRunningCountdowns } from '../windows/running-countdowns'
import { finishSermonWindow, reportSermonWindow } from '../windows/sermon-window'

/** A window keeps its entry through crashes of its page and of the browser, and takes it along when it closes. */
const copies = new WeakMap<Sender, WorkingCopy>()

export const workingCopyHandlers: Handlers<typeof workingCopy> = {
  keep: ({ sender }, copy) => {
    copies.set(sender, copy)
    noteOpenProgram(copy)
    keepUnsavedWork(copy)
  },
  confirmLastEdit: ({ sender }) => confirmLastEdit(sender),
  recover: ({ sender }) => {
    expectEdits(sender)
    reportProjector()
    reportOutputs()
    reportSermonWindow()
    const copy = copies.get(sender)
    return copy ? { ...copy, countdowns: getRunningCountdowns() } : null
  },
  findLeft: findLeftWork,
  settleLeft: (_page, isTaken) => settleLeftWork(isTaken),
  setAside: (_page, copy, isOffered) => void setAside(copy, isOffered),
  listSetAside,
  findSetAside: (_page, mark) => findSetAside(mark),
  forgetSetAside: (_page, mark) => forgetSetAside(mark),
  finishSermon: finishSermonWindow,
}
