/** What somebody has typed into the form of one item, and no item holds yet. */
export interface FormDraft {
  /** the form's own fields, as far as they were changed; the others show what the item holds */
  readonly fields: Readonly<Record<string, unknown>>
  /** what the item held in these fields then: it may have been corrected since */
  readonly before?: Readonly<Record<string, unknown>>
  /** the programme's file has them, too */
  readonly isKept?: boolean
  /** a new item that has been taken off the preview, so that the service can go on; the next change shows it again */
  readonly isAside?: boolean
}

/** By the item's id, or by the kind while the item is new. */
export type FormDrafts = Readonly<Record<string, FormDraft>>
