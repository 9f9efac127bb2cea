import { listMediaLeftBehind } from '../../../bridge/program-media'
import type { ProgramDocument, Slide } from '../../../bridge/records/program'
import { say } from '../../../bridge/say'
import { listImportedFamilies } from '../../fonts/font-faces'
import { decodeAddress } from '../../manuscript/pictures'
import { fileNameOf } from '../../system/file-name'
import { putIntoWords } from '../../texts/from-main'
import { listNames } from '../../texts/list-names'

/** Opened programme files lie extracted in folders of this name. */
const EXTRACTED_PACKAGES = /[\\/]qz-packages[\\/]/

let lastChoice: boolean | undefined

/** The documents, files and fonts that came with their programme, or that a save has spoken of. */
let known: ReadonlySet<string> = new Set()

const documentsOf = (program: readonly Slide[]) =>
  program.flatMap((slide) => (slide.type === 'ppt' || slide.type === 'pdf' ? slide.filePath || [] : []))

/** What a saved programme only names: the files that it shows from this computer, and the fonts that were brought here. */
function listLeftBehind(programme: ProgramDocument): readonly string[] {
  const text = JSON.stringify(programme)
  const fonts = listImportedFamilies().filter((family) =>
    text.includes(`"fontFamily":${JSON.stringify(family)}`),
  )
  return [...listMediaLeftBehind(programme), ...fonts]
}

/** From here on nobody is asked or told about what this programme has now. */
export function knowDocuments(programme: ProgramDocument): void {
  known = new Set([...documentsOf(programme.program), ...listLeftBehind(programme)])
}

/** Whether there is a document that nobody has decided about. */
export const hasNewDocument = (program: readonly Slide[]): boolean =>
  documentsOf(program).some((filePath) => !known.has(filePath))

/** A sermon may have as many pictures as a show: the notice has room for some lines. */
const MOST_NAMED = 12

/**
 * The names of what stays behind when the programme is taken elsewhere, and that no save has named yet. A copy may be on
 * its way to another computer: there all of it counts, each time.
 */
export function nameLeftBehind(programme: ProgramDocument, isCopy = false): string {
  const left = listLeftBehind(programme).filter((name) => isCopy || !known.has(name))
  // Pictures of sermons have the addresses of files, in which Chinese letters are codes.
  const names = left.map((path) => fileNameOf(path.startsWith('file:') ? decodeAddress(path) : path))
  if (names.length <= MOST_NAMED) return listNames(names)
  return putIntoWords(say('some-files', { names: names.slice(0, MOST_NAMED), count: names.length }))
}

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
