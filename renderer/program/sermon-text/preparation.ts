import { isBlankManuscript } from '../../../bridge/blank-manuscript'
import { toPlainWords } from '../../../bridge/plain-words'
import type { SermonProjectionSlide, SermonSlide } from '../../../bridge/records/program'
import { parseFrontMatter } from './manuscript'

/** A heading of a manuscript, or a line drawn across it, which has no level. */
export interface Landmark {
  /** its place in the text; for a line the place behind it */
  readonly at: number
  readonly level?: number
  readonly words?: string
}

type Heading = Pick<Landmark, 'words'>

function isHeadingOf(...names: readonly string[]) {
  const known = names.map(toPlainWords)
  return ({ words }: Heading) => words !== undefined && known.includes(words)
}

/** With these the sermon itself begins, and the notes end that stand before it. */
export const isSermonHeading = isHeadingOf('讲章正文', '谈道大纲')
/** With these begin the notes, as the templates lay them out. */
export const isNotesHeading = isHeadingOf('讲章预备', '谈道预备')
/** Among the notes of a template: by these they are known once their own heading has gone. */
const STEP_HEADING = /^步骤[一二三四五六七]/
/** "讲章正文" alone says nothing of what stands above it: that may be the passage, or how the sermon begins. */
const isOfNotes = (mark: Heading) => isNotesHeading(mark) || STEP_HEADING.test(mark.words ?? '')

/** What the last block of the notes has in the document once no heading tells any more where they end. */
export const NOTES_END = 'endsNotes'
/** The same in a manuscript's body, on a line of its own. Typed by somebody it would have a backslash before it. */
export const NOTES_END_LINE = '<!-- 以上是预备，以下是讲章 -->'
export const findNotesEnd = (lines: readonly string[]) =>
  lines.findIndex((line) => line.trim() === NOTES_END_LINE)

/**
 * Where the sermon itself begins, and the preacher's notes end. Nothing for a manuscript without notes; Infinity for one
 * that has nothing else yet. `hasNotes`: it is known to have some.
 */
export function findSermon(landmarks: readonly Landmark[], hasNotes = false): number | undefined {
  if (landmarks.some(isSermonHeading)) {
    // The first one may be that of an empty template, into which a whole manuscript was put.
    const first = hasNotes ? 0 : landmarks.findIndex(isOfNotes)
    return landmarks.find((mark, index) => first >= 0 && index >= first && isSermonHeading(mark))?.at
  }
  // That heading may have another name by now. Then notes end where the template ended them.
  const notes = landmarks.findIndex(isNotesHeading)
  if (notes < 0) return undefined
  const { level: ownLevel = 1 } = landmarks[notes]
  const rest = landmarks.slice(notes + 1)
  const isNext = (mark: Landmark | undefined) => mark?.level !== undefined && mark.level <= ownLevel
  const isLine = ({ level }: Landmark) => level === undefined
  // Notes may have lines of their own. The one that ends them stands above the next heading.
  const line = rest.find((mark, index) => isLine(mark) && isNext(rest[index + 1])) ?? rest.find(isLine)
  return line?.at ?? rest.find(isNext)?.at ?? Number.POSITIVE_INFINITY
}

/** More than any of those above has with marks around it. */
const LONGEST_HEADING = 200
const readWords = (heading: string) => toPlainWords(heading.slice(0, LONGEST_HEADING).replace(/<[^>]*>/g, ''))

/** The heading of which a page was made. */
export const readPageHeading = ({ projectionType, title = '' }: SermonProjectionSlide): Heading =>
  projectionType === 'heading' ? { words: readWords(title) } : {}

/** "讲章正文" is a word between preacher and program, and no page for the congregation. */
export const isSermonTitle = (heading: string) => isSermonHeading({ words: readWords(heading) })

/** One that is being given another name has none for a moment. */
const HEADING = /^(#{1,4})(?:\s+(.*))?$/s
/** Below a text it would make that a heading. */
const LINE = /^-{3,}\s*$/

const findLandmarks = (lines: readonly string[]): readonly Landmark[] =>
  lines.flatMap((line, index): Landmark[] => {
    const [, marks, text = ''] = HEADING.exec(line) ?? []
    if (marks) return [{ at: index, level: marks.length, words: readWords(text) }]
    return LINE.test(line) && !lines[index - 1]?.trim() ? [{ at: index + 1 }] : []
  })

/** The same in the lines of a manuscript's body. */
export function findSermonLine(lines: readonly string[]): number | undefined {
  const end = findNotesEnd(lines)
  return end >= 0 ? end + 1 : findSermon(findLandmarks(lines))
}

/**
 * Earlier versions kept private whatever stood above "讲章正文", and said so. Whoever wrote notes there finds them private
 * still, in a programme and in a file: a sermon of that time says itself where they end from now on. `isFile`: word
 * processors underline that heading, or write it in bold.
 */
export function markEarlierNotes<Sermon extends Pick<SermonSlide, 'manuscript' | 'notesAreNamed'>>(
  sermon: Sermon,
  isFile = false,
): Sermon {
  if (sermon.notesAreNamed) return sermon
  const { body, bodyStartLine } = parseFrontMatter(sermon.manuscript)
  const lines = body.split('\n')
  if (findSermonLine(lines) !== undefined) return sermon
  const end = findSermon(findLandmarks(lines), true) ?? (isFile ? lines.findIndex(isSermonTitle) : 0)
  if (end <= 0 || isBlankManuscript(lines.slice(0, end).join('\n'))) return sermon
  const marked = sermon.manuscript.split('\n').toSpliced(bodyStartLine + end, 0, NOTES_END_LINE, '')
  return { ...sermon, manuscript: marked.join('\n') }
}

/** The same manuscript, in which no note ends any more but for those under their own headings. */
export const withoutNotesEnd = (manuscript: string): string =>
  manuscript.replace(new RegExp(`^${NOTES_END_LINE}\\n+`, 'm'), '')

/** What others may read of a manuscript's body: the sermon, without the notes before it. */
export function readSermon(body: string): string {
  const lines = body.split('\n')
  const start = findSermonLine(lines)
  return start === undefined ? body : lines.slice(start).join('\n').trim()
}

/** A page as it is made of the notes: the congregation sees it only when somebody shows it. */
export const asNote = (page: SermonProjectionSlide): SermonProjectionSlide => ({
  ...page,
  hidden: true,
  isNote: true,
})

export const isPrivate = ({ isNote, hidden }: SermonProjectionSlide) => isNote === true && hidden === true
