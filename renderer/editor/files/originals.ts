import type { Slide } from '../../../bridge/records/program'

/** Opened programme files lie extracted in folders of this name. */
const EXTRACTED_PACKAGES = /[\\/]qz-packages[\\/]/

let lastChoice: boolean | undefined

/** What the operator decided at the last save holds for saves that ask nothing. */
export function rememberOriginalsChoice(includeOriginals: boolean | undefined): void {
  lastChoice = includeOriginals
}

/** Whether a silent save has to embed source documents, so that it never drops what the file carried. */
export function includesOriginals(program: readonly Slide[]): boolean {
  return (
    lastChoice ??
    program.some(
      (slide) => (slide.type === 'ppt' || slide.type === 'pdf') && EXTRACTED_PACKAGES.test(slide.filePath),
    )
  )
}
