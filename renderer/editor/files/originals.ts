import type { Slide } from '../../../bridge/records/program'
import { fileNameOf } from '../../system/file-name'

/** Opened programme files lie extracted in folders of this name. */
const EXTRACTED_PACKAGES = /[\\/]qz-packages[\\/]/

let lastChoice: boolean | undefined

/** The documents and films that came with their file, or that a save has spoken of. */
let known: ReadonlySet<string> = new Set()

const filmsOf = (program: readonly Slide[]) =>
  program.flatMap((slide) => (slide.type === 'video' && slide.filePath ? slide.filePath : []))

const documentsOf = (program: readonly Slide[]) =>
  program.flatMap((slide) => (slide.type === 'ppt' || slide.type === 'pdf' ? slide.filePath || [] : []))

/** From here on nobody is asked about the documents and films that this programme has now. */
export function knowDocuments(program: readonly Slide[]): void {
  known = new Set([...documentsOf(program), ...filmsOf(program)])
}

/** Whether there is a document that nobody has decided about. */
export const hasNewDocument = (program: readonly Slide[]): boolean =>
  documentsOf(program).some((filePath) => !known.has(filePath))

/** The names of films that stay behind when the programme is taken elsewhere, and that no save has named yet. */
export const nameNewFilms = (program: readonly Slide[]): string =>
  filmsOf(program)
    .filter((filePath) => !known.has(filePath))
    .map(fileNameOf)
    .join('、')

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
