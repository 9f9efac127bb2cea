import type { arrangement } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { push } from '../../bridge/push'
import { asAnswer, describe } from '../../bridge/say'
import { cancelArrangement, startArrangement } from '../ai/arrangement'
import { getWorshipTemplates } from '../ai/worship-templates'

export const arrangementHandlers: Handlers<typeof arrangement> = {
  getWorshipTemplates,
  /** Tells the page that asked, and no other. The access to the AI goes no further than the request itself. */
  async startArrangement({ sender }, { _aiConfig, _embeddingConfig, ...request }) {
    try {
      const result = await startArrangement(request, _aiConfig, (progress) =>
        push(sender, 'onArrangementProgress', progress),
      )
      push(sender, 'onArrangementResult', result)
    } catch (error) {
      push(sender, 'onArrangementProgress', {
        currentStep: 'intent',
        completedSteps: [],
        ...asAnswer(describe(error)),
      })
    }
  },
  cancelArrangement,
}
