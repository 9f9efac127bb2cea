/** How many songs can be ticked at once in the song library. */
export const MAX_SELECT = 10

/** The steps of an AI song arrangement in their order; the label is the editor text `arrangement.<value>`. */
export const STEP_LABELS = {
  intent: 'stepIntent',
  search: 'stepSearch',
  arrange: 'stepArrange',
  assemble: 'stepAssemble',
} as const
