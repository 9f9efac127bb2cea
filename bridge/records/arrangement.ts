import type { Refused } from '../say'

export interface WorshipTemplate {
  readonly id: string
  readonly name: string
  readonly englishName: string
  readonly description: string
  readonly slots: readonly WorshipTemplateSlot[]
}

export interface WorshipTemplateSlot {
  readonly slotId: string
  readonly name: string
  readonly englishName: string
  readonly songCount: number
  readonly order: number
  readonly guidance: string
  readonly moodHint: readonly string[]
}

export interface ArrangementRequest {
  /** passage, theme or free text */
  readonly inputText: string
  readonly templateId: string
  readonly stylePreference?: 'traditional' | 'contemporary' | 'blended'
  readonly languagePreference?: 'zh' | 'en' | 'mixed'
  readonly occasion?: string
  /** what people read the proposal in; Chinese unless it is said */
  readonly answerIn?: 'en'
}

/** The request as a page sends it: the two private fields are taken out before anything is kept. */
export interface ArrangementStart extends ArrangementRequest {
  readonly _aiConfig: ArrangementAIConfig
  readonly _embeddingConfig?: Readonly<Record<string, unknown>>
}

export interface ArrangementAIConfig {
  readonly providerId: string
  readonly apiKey: string
  readonly baseUrl: string
  readonly model: string
}

export type ArrangementStep = 'intent' | 'search' | 'arrange' | 'assemble'

export interface ArrangementProgress extends Partial<Refused> {
  readonly currentStep: ArrangementStep
  readonly completedSteps: readonly ArrangementStep[]
}

export interface ArrangementResult {
  readonly request: ArrangementRequest
  readonly templateName: string
  readonly overallNarrative?: string
  readonly slots: readonly ArrangementSlot[]
  /** the model's reading of the request, as it came */
  readonly intentJson: unknown
  /** ISO 8601 */
  readonly createdAt: string
}

export interface ArrangementSlot {
  readonly slotId: string
  readonly slotName: string
  readonly songs: readonly ArrangedSong[]
  readonly alternatives: readonly ArrangedSong[]
  /** whether the operator takes the slot into the programme */
  readonly checked: boolean
}

export interface ArrangedSong {
  /** as the model gave it */
  readonly songId: number | string
  readonly title: string
  readonly authorName?: string
  readonly reason: string
  /** 0 to 1 */
  readonly confidence: number
  readonly lyricsContent?: string
}
