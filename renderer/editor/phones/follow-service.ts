import { syncClientAPI } from '../../system/sync-client'
import { showPageToNewPhones } from '../outputs/on-air'
import { useProjectorStore } from '../outputs/projector-store'

const POLL_MS = 5000

/** The whole editor learns from here whether phones have to be fed. Answers how to stop. */
export function followPhoneService(): () => void {
  const poll = () =>
    syncClientAPI.getStatus().then(
      ({ isRunning }) => {
        const { syncRunning, setSyncRunning } = useProjectorStore.getState()
        if (isRunning === syncRunning) return
        setSyncRunning(isRunning)
        if (isRunning) showPageToNewPhones()
      },
      // Asked again soon.
      () => {},
    )
  void poll()
  const timer = setInterval(poll, POLL_MS)
  return () => clearInterval(timer)
}
