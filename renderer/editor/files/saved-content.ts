import { isBlankManuscript } from '../../../bridge/blank-manuscript'
import type { ProgramMark } from '../../../bridge/records'
import type { ProgramDocument, Slide } from '../../../bridge/records/program'
import { findChosenSettings } from '../../program/film'
import { holdsSameItem, undoStateEquals } from '../../program/history'
import { sameJson } from '../../program/plain-data'
import { isPlaceholder } from '../../program/records'
import { useProgramStore } from '../../program/store'

const listFilmSettings = (program: readonly Slide[]) =>
  program.map((slide) => slide.type === 'video' && findChosenSettings(slide))

/** Whether a file with the one would hold all of the other, wherever their cursors stand. */
export const holdsSameContent = (one: ProgramDocument, other: ProgramDocument): boolean =>
  undoStateEquals(one, other) &&
  sameJson(listFilmSettings(one.program), listFilmSettings(other.program)) &&
  sameJson(one.globalWidgets ?? [], other.globalWidgets ?? []) &&
  sameJson(one.displayAssignments, other.displayAssignments)

type Content = ProgramDocument & { readonly mark: ProgramMark }

/**
 * The programme at hand as its file or its template has it, where nobody has anything to lose. Nothing while nobody knows
 * what the file holds.
 */
let safe: Content | undefined = useProgramStore.getState()

// Opened, saved, or begun anew.
useProgramStore.subscribe((now, before) => {
  if (!now.isDirty && (before.isDirty || now.mark !== before.mark)) safe = now
})

/**
 * The words at hand go into a file. The answer is called once that has them: it tells whether they still are what the
 * operator sees. An edit made during a long save isn't in the file and must not be shown as saved. Page turns don't count.
 */
export function watchContent(): () => boolean {
  const written = useProgramStore.getState()
  return () => {
    noteWritten(written)
    return holdsSameContent(written, useProgramStore.getState())
  }
}

function noteWritten(written: Content): void {
  if (written.mark === useProgramStore.getState().mark) safe = written
}

/** A space has the words now. That counts for a programme without a file on this computer. */
export function noteStored(mark: ProgramMark, programme: ProgramDocument): void {
  if (!useProgramStore.getState().currentFilePath) noteWritten({ ...programme, mark })
}

/** A template has been laid out. Its places are nobody's work until somebody changes one. */
export function noteNothingToLose(): void {
  safe = useProgramStore.getState()
}

/** The file has one more edit than the programme, whose form is still open. */
export function noteWrittenEdit(addTo: (programme: ProgramDocument) => ProgramDocument): void {
  if (safe) safe = { ...addTo(safe), mark: safe.mark }
}

/** The programme's own file is about to get the words at hand. Should they change meanwhile, it has others than before. */
export function noteWriting(): void {
  if (!isAsSafe()) safe = undefined
}

interface DecidedFile {
  readonly mark: ProgramMark
  readonly path: string
  /** Saves that nobody asks for go into it, too. */
  readonly takesSermons: boolean
}

/**
 * What somebody has said about the programme's file since it was opened. Many begin with last week's, and their words are
 * nothing for that one until somebody has saved them there.
 */
let decidedFile: DecidedFile | undefined

/** Somebody saves it there, or has said that the sermon window doesn't; nothing: another service has taken its place. */
export function decideFile(mark?: ProgramMark, path?: string | null, takesSermons = true): void {
  decidedFile = mark && path ? { mark, path, takesSermons } : undefined
}

/** Whether words of the sermon window go into the programme's file; nothing while nobody has said so. */
export function takesSermons(): boolean | undefined {
  const { mark, currentFilePath } = useProgramStore.getState()
  const isDecided = decidedFile?.mark === mark && decidedFile.path === currentFilePath
  return isDecided ? decidedFile?.takesSermons : undefined
}

/** Whether an item is in the programme's file as it is here. */
export function isItemSafe(id: string): boolean {
  const { mark, program } = useProgramStore.getState()
  const [now, before] = [program, safe?.mark === mark ? safe.program : []].map((items) =>
    items.find((slide) => slide.id === id),
  )
  return now !== undefined && before !== undefined && holdsSameItem(before, now)
}

/** What the window for sermons calls one that has no name yet. */
const UNNAMED = '讲章'

/** Whoever has only looked at a place for a sermon, or opened the window for a new one, has written nothing. */
function withoutEmptySermons(program: readonly Slide[], places: readonly Slide[]): readonly Slide[] {
  const known = new Set(places.map(({ id }) => id))
  return program.flatMap((slide) => {
    const isBlank = slide.type === 'sermon' && isBlankManuscript(slide.manuscript)
    // A template that somebody has only chosen makes pages.
    const isEmpty = slide.type === 'sermon' && (isPlaceholder(slide) || isBlank)
    if (!isEmpty) return [slide]
    const { id, type, title, style, widgets = [], placeholder } = slide
    const projectionSlides = placeholder ? [] : slide.projectionSlides
    const isUntouched = title === UNNAMED && !style && widgets.length + projectionSlides.length === 0
    if (!known.has(id) && isUntouched && !(placeholder && isBlank)) return []
    return [{ id, type, title, style, widgets, projectionSlides, manuscript: '', currentProjectionIndex: 0 }]
  })
}

/**
 * Whether every change has been undone again, by whatever hand. The dot before the programme's name stays, but nobody
 * has to be asked about such changes or warned of their loss.
 */
export function isAsSafe(): boolean {
  const now = useProgramStore.getState()
  if (safe?.mark !== now.mark) return false
  const places = safe.program
  const [before, after] = [safe, now].map((state) => ({
    ...state,
    program: withoutEmptySermons(state.program, places),
  }))
  return holdsSameContent(before, after)
}
