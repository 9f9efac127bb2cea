import { sameJson } from '../../program/plain-data'
import { syncClientAPI } from '../../system/sync-client'
import { showPageToNewPhones } from '../outputs/on-air'
import { useProjectorStore } from '../outputs/projector-store'

const POLL_MS = 5000

/** A phone that asks for something is there, also when the next look at the service is still to come. */
export function notePhone(): void {
  const { syncRunning, phoneOutputs, setSyncRunning } = useProjectorStore.getState()
  if (syncRunning) return
  setSyncRunning(true, phoneOutputs)
  showPageToNewPhones()
}

/** The whole editor learns from here whether phones have to be fed. Answers how to stop. */
export function followPhoneService(): () => void {
  const poll = () =>
    syncClientAPI.getStatus().then(
      ({ isRunning, followedOutputs }) => {
        const { syncRunning, phoneOutputs, setSyncRunning } = useProjectorStore.getState()
        if (isRunning === syncRunning && sameJson(followedOutputs, phoneOutputs)) return
        setSyncRunning(isRunning, followedOutputs)
        if (isRunning && !syncRunning) showPageToNewPhones()
      },
      // Asked again soon.
      () => {},
    )
  void poll()
  const timer = setInterval(poll, POLL_MS)
  return () => clearInterval(timer)
}
