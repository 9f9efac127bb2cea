import type { workingCopy } from '../../bridge/contract'
import type { Handlers, Sender } from '../../bridge/handlers'
import type { WorkingCopy } from '../../bridge/records'
import { reportOutputs } from '../windows/output-windows'
import { reportProjector } from '../windows/projector-window'

/** A window keeps its entry through crashes of its page and of the browser, and takes it along when it closes. */
const copies = new WeakMap<Sender, WorkingCopy>()

export const workingCopyHandlers: Handlers<typeof workingCopy> = {
  keep: ({ sender }, copy) => void copies.set(sender, copy),
  recover: ({ sender }) => {
    reportProjector()
    reportOutputs()
    return copies.get(sender) ?? null
  },
}
