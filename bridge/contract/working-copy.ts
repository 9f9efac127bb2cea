import type { RecoveredCopy, WorkingCopy } from '../records/working-copy'
import { message, request } from './rows'

/** What the editor works on, safe from a crash of its page; the editor reaches it as `workingCopy`. */
export const workingCopy = {
  keep: message<(copy: WorkingCopy) => void>('KEEP_WORKING_COPY'),
  /** What the page had kept before it was lost. Every output that is still open reports itself again too. */
  recover: request<() => RecoveredCopy | null>('RECOVER_WORKING_COPY'),
}
