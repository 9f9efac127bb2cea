import { messageOf } from '../../../bridge/message-of'
import type { ArrangementRequest } from '../../../bridge/records'
import { says } from '../../../bridge/say'
import { useProgramStore } from '../../program/store'
import { getAIProviderForFeature } from '../../settings/ai/providers'
import { aiAPI } from '../../system/ai'

/** Lets go of the run that is listened to. It belongs to the programme and not to a card, which may be closed. */
let stopListening = () => {}

/** Until songs come of it, it can be asked for again, and nobody has to type it twice. */
let unanswered: ArrangementRequest | undefined
export const getUnansweredRequest = () => unanswered

export const arrangeAgain = () => unanswered && arrangeSongs(unanswered)

/** Has the songs of a service proposed. How far it is, the result and a failure appear in the programme store. */
export function arrangeSongs(request: ArrangementRequest): void {
  const provider = getAIProviderForFeature('arrangement')
  if (!provider) return
  stopListening()
  unanswered = request
  const { updateArrangementProgress, setArrangementResult } = useProgramStore.getState()
  const subscriptions = [
    aiAPI.onArrangementProgress((progress) => {
      // How a run ends that was given up is no news to whoever gave it up, and none to the run after it.
      if (!says(progress, 'arrangement-cancelled')) updateArrangementProgress(progress)
    }),
    aiAPI.onArrangementResult((result) => {
      unanswered = undefined
      setArrangementResult(result)
    }),
  ]
  let isListening = true
  const stop = () => {
    isListening = false
    for (const unsubscribe of subscriptions) unsubscribe()
  }
  stopListening = stop

  const start = { currentStep: 'intent', completedSteps: [] } as const
  updateArrangementProgress(start)
  const { apiKey, baseUrl, model } = provider.config
  aiAPI
    .startArrangement({
      ...request,
      _aiConfig: { providerId: provider.id, apiKey, baseUrl, model },
      _embeddingConfig: {},
    })
    .catch((error) => {
      if (isListening) updateArrangementProgress({ ...start, error: messageOf(error) })
    })
    .finally(stop)
}

/** Goes back to the lyrics at once, whatever the model is still writing. */
export function cancelArrangement(): void {
  stopListening()
  aiAPI.cancelArrangement().catch(() => {})
  useProgramStore.getState().clearArrangement()
}
