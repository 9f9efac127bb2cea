/** One step of preparing a sermon, on its day of the week before the service. */
export interface PreachingSection {
  readonly title: string
  readonly time: string
  /** one line that says what to do */
  readonly guide: string
  readonly content: string
  /** lines to fill in; those that begin with two blanks belong to the line above */
  readonly placeholder: string
}

/** A way of preaching, with the road of its preparation. */
export interface PreachingTypeInfo {
  readonly type: string
  readonly name: string
  readonly nameEn: string
  readonly icon: string
  readonly description: string
  readonly tags: readonly [string, string]
  readonly recommended?: true
  readonly explain: string
  readonly feature: string
  readonly pro: string
  readonly con: string
  readonly tip: string
  /** a paragraph of HTML with one strong phrase */
  readonly templateIntro: string
  readonly sections: readonly PreachingSection[]
}

/** Lines to fill in, as the preacher finds them on the page. */
export const toFillIn = (...lines: readonly string[]) => lines.join('\n')
