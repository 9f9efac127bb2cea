import type { BibleFrame, BiblePassage, BibleSlide, BibleVerse } from '../../bridge/records/program'
import { verseLabel } from './verse-numbers'

/** One verse on each line, or the verses of a paragraph run on. */
type VerseMode = 'verse-per-line' | 'paragraph'

export const ALLOWED_TAGS = ['u', 'b', 'i', 'strong', 'em'] as const
export const DANGEROUS_TAGS = ['script', 'style', 'iframe', 'object', 'embed'] as const

const DANGEROUS_ELEMENTS = DANGEROUS_TAGS.map((tag) => ({
  beginning: new RegExp(`<${tag}\\b[^>]*>`, 'i'),
  end: new RegExp(`(</${tag}\\s*>)`, 'i'),
}))
const ANY_TAG = /<[^<>]+>/g
const ALLOWED_TAG = new RegExp(`^<(/?)(${ALLOWED_TAGS.join('|')})[\\s>]`, 'i')

const ESCAPES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/** Plain text for a place that holds markup. */
export function escapeHtml(text: string): string {
  return text.replace(/[&<>"]/g, (character) => ESCAPES[character])
}

const CHARACTERS = Object.fromEntries(
  Object.entries(ESCAPES).map(([character, entity]) => [entity, character]),
)

/** The plain text again. */
export const unescapeHtml = (html: string): string =>
  html.replace(/&(?:amp|lt|gt|quot);/g, (entity) => CHARACTERS[entity])

/**
 * Without the dangerous elements and everything inside them. Parted at their ends: a text may begin thousands of them, and
 * to look from each for an end that isn't there takes minutes.
 */
export const withoutDangerousElements = (html: string): string =>
  DANGEROUS_ELEMENTS.reduce((text, { beginning, end }) => {
    const parts = text.split(end)
    for (let index = 1; index < parts.length; index += 2) {
      const before = parts[index - 1]
      const start = before.slice(0, before.lastIndexOf('>') + 1).search(beginning)
      if (start < 0) continue
      parts[index - 1] = before.slice(0, start)
      parts[index] = ''
    }
    return parts.join('')
  }, html)

/**
 * Verse text with nothing but its emphasis tags. A "<" without a ">" stays, so the result still has to pass
 * the sanitiser wherever it becomes part of a page.
 */
export function renderScriptureHtml(scripture: string): string {
  return withoutDangerousElements(scripture).replace(ANY_TAG, (tag) => {
    const allowed = ALLOWED_TAG.exec(tag)
    return allowed ? `<${allowed[1]}${allowed[2]}>` : ''
  })
}

export const renderVerse = (verse: BibleVerse): string => renderShownVerse(showVerse(verse))

const showVerse = (verse: BibleVerse): ShownVerse => ({
  verse,
  label: verseLabel(verse),
  words: renderScriptureHtml(verse.Scripture),
})

export const renderShownVerse = ({ label, words }: ShownVerse): string =>
  label === undefined ? words : `<sup class="verse-number">${escapeHtml(label)}</sup>${words}`

/** Verses before the first marked one are a paragraph too. */
export function groupVersesByParagraph(verses: readonly BibleVerse[]): BibleVerse[][] {
  return verses.reduce<BibleVerse[][]>((groups, verse) => {
    if (groups.length === 0 || verse.ParagraphStart === 1) groups.push([verse])
    else groups[groups.length - 1].push(verse)
    return groups
  }, [])
}

export function renderVersesHtml(verses: readonly BibleVerse[], mode: VerseMode = 'verse-per-line'): string {
  const lines = mode === 'paragraph' ? groupVersesByParagraph(verses) : verses.map((verse) => [verse])
  return lines.map((line) => line.map(renderVerse).join(' ')).join('\n')
}

export const renderSermonVerseHtml = renderVersesHtml

/** All passages of an item. The version is shown with the title, not here. */
export function passagesToHtml(
  passages: readonly BiblePassage[],
  _versionName?: string,
  mode?: VerseMode,
): string {
  return passages
    .map((passage) => {
      if (typeof passage.editedContent === 'string') return passage.editedContent
      const verses = renderVersesHtml(passage.verses, mode)
      if (passages.length === 1) return verses
      return `<div class="passage-header">${escapeHtml(passage.reference)}</div>\n${verses}`
    })
    .join('\n<div class="passage-divider"></div>\n')
}

/** A verse as a screen shows it: as it was printed, or as the operator typed it. */
interface ShownVerse {
  /** where the words stand in the passage; a line without a number goes on with the verse before it */
  readonly verse?: BibleVerse
  /** its number */
  readonly label?: string
  /** with their markup */
  readonly words: string
}

const shownVerses = new WeakMap<BiblePassage, readonly ShownVerse[]>()

/** What can't be parted between two screens. Every screen asks for them, and a long psalm has many. */
export function getShownVerses(passage: BiblePassage): readonly ShownVerse[] {
  const shown = shownVerses.get(passage) ?? readShownVerses(passage)
  shownVerses.set(passage, shown)
  return shown
}

/** Typed lines begin with their numbers, as the operator was given them. */
function readShownVerses({ verses, editedContent }: BiblePassage): readonly ShownVerse[] {
  if (!editedContent) return verses.map(showVerse)
  const byLabel = new Map(verses.map((verse) => [verseLabel(verse), verse]))
  let verse: BibleVerse | undefined
  // Blank lines stay with the words above them.
  return editedContent.split(/\n(?=.*\S)/).map((line) => {
    const [, label = '', words = ''] = /^\s*([\d-]+)\s+(.*)$/s.exec(line) ?? []
    const numbered = byLabel.get(label)
    verse = numbered ?? verse
    return numbered ? { verse, label, words } : { verse, words: line }
  })
}

/** One screen. */
export function renderBibleFrame(passage: BiblePassage, frame: BibleFrame, mode?: VerseMode): string {
  const { startVerseIndex: start, endVerseIndex: end } = frame
  if (!passage.editedContent) return renderVersesHtml(passage.verses.slice(start, end + 1), mode)
  return getShownVerses(passage)
    .slice(start, end + 1)
    .map(renderShownVerse)
    .join('\n')
}

export function renderPassageTitle(
  passage: BiblePassage | undefined,
  nameOfItem: string | undefined,
): string {
  if (!passage) return ''
  const versionName = passage.versionName || nameOfItem
  const reference = escapeHtml(passage.reference ?? '')
  return versionName
    ? `${reference} <span class="bible-version">${escapeHtml(versionName)}</span>`
    : reference
}

/** The heading of what one output shows: only where a passage begins. */
export function getBibleFrameTitle(slide: BibleSlide, outputId: string | null | undefined): string {
  const state = slide.framesByProfile?.[outputId ?? '']
  if (!state) return renderPassageTitle(slide.passages[0], slide.versionName)
  const frame = state.frames[state.currentFrame]
  const isBeginning = frame && frame.passageIndex !== state.frames[state.currentFrame - 1]?.passageIndex
  return isBeginning ? renderPassageTitle(slide.passages[frame.passageIndex], slide.versionName) : ''
}

/** What one output shows of a Bible item; the whole item until its screens have been measured. */
export function getBibleSlideContent(slide: BibleSlide, outputId: string | null | undefined): string {
  const state = slide.framesByProfile?.[outputId ?? '']
  const frame = state?.frames[state.currentFrame]
  const passage = frame && slide.passages[frame.passageIndex]
  return passage ? renderBibleFrame(passage, frame) : passagesToHtml(slide.passages, slide.versionName)
}
