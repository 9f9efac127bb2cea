import type { workingCopy } from '../../bridge/contract'
import type { Handlers, Sender } from '../../bridge/handlers'
import type { WorkingCopy } from '../../bridge/records'
import { findLeftWork, keepUnsavedWork, settleLeftWork } from '../unsaved-work'
import { confirmLastEdit, expectEdits } from '../windows/last-edit'
import { reportOutputs } from '../windows/output-windows'
import { reportProjector } from '../windows/projector-window'
import { getRunningCountdowns } from '../windows/running-countdowns'

/** A window keeps its entry through crashes of its page and of the browser, and takes it along when it closes. */
const copies = new WeakMap<Sender, WorkingCopy>()

export const workingCopyHandlers: Handlers<typeof workingCopy> = {
  keep: ({ sender }, copy) => {
    copies.set(sender, copy)
    keepUnsavedWork(copy)
  },
  confirmLastEdit: ({ sender }) => confirmLastEdit(sender),
  recover: ({ sender }) => {
    expectEdits(sender)
    reportProjector()
    reportOutputs()
    const copy = copies.get(sender)
    return copy ? { ...copy, countdowns: getRunningCountdowns() } : null
  },
  findLeft: findLeftWork,
  settleLeft: (_page, isTaken) => settleLeftWork(isTaken),
}
