/*
 * Gives pages short names for the bridge's AI operations. Listeners passed to the members that
 * begin with "on" are wrapped, so their events also come in the page's language.
 */
import { bridgeMembers } from './members'

export const aiAPI = bridgeMembers({
  analyzeBackground: 'analyzeBackground',
  getConfig: 'getAIConfig',
  setConfig: 'setAIConfig',
  sermonChat: 'sermonAIChat',
  onSermonChatStream: 'onSermonAIChatStream',
  fetchModels: 'fetchAIModels',
  startArrangement: 'startArrangement',
  cancelArrangement: 'cancelArrangement',
  onArrangementProgress: 'onArrangementProgress',
  onArrangementResult: 'onArrangementResult',
  getWorshipTemplates: 'getWorshipTemplates',
})
