/** A way of preaching: what it is, what speaks for and against it, and how to prepare such a sermon. */
export interface PreachingTypeInfo {
  /** what a manuscript's `preachingType` holds */
  readonly type: string
  readonly name: string
  readonly nameEn: string
  readonly icon: string
  readonly description: string
  readonly tags: readonly [string, string]
  readonly recommended?: boolean
  readonly explain: string
  readonly feature: string
  readonly pro: string
  readonly con: string
  readonly tip: string
  /** HTML with one strong element */
  readonly templateIntro: string
  readonly sections: readonly PreachingSection[]
}

/** One step of the preparation. */
export interface PreachingSection {
  readonly title: string
  /** when in the week it comes */
  readonly time: string
  readonly guide: string
  readonly content: string
  /** lines to fill in */
  readonly placeholder: string
}

/** The date in UTC when this window was opened. */
export const today = new Date().toISOString().slice(0, 10)

/** In the order of the menu. */
export const PREACHING_TYPE_INFO: readonly PreachingTypeInfo[] = []

export const getPreachingTypeInfo = (type: string | undefined): PreachingTypeInfo | undefined =>
  PREACHING_TYPE_INFO.find((info) => info.type === type)
