/*
 * Condenses a programme into one line and the lists behind it. A single pass over the items
 * gathers distinct song titles, scripture references and the first sermon topic, with all text
 * brought to one line before it is compared. The titles of all items are gathered too, but serve
 * only when nothing else was found.
 */
import type { BibleSlide, ProgramDocument, ProgramSummary, SermonSlide } from '../../bridge/records'

const MAX_PREVIEW_SONGS = 3
const MAX_PREVIEW_SCRIPTURES = 3
const MAX_PREVIEW_FALLBACK_TITLES = 5

/** The service in one line for file lists: songs, scriptures and sermon, or else what the items are called. */
export function buildProgramSummary({ program }: ProgramDocument): ProgramSummary | undefined {
  if (!Array.isArray(program) || program.length === 0) return undefined
  const songTitles: string[] = []
  const scriptureRefs: string[] = []
  const titles: string[] = []
  let sermonTopic = ''

  for (const item of program as ProgramDocument['program']) {
    pushUnique(titles, item.title)
    // Placeholders have added their title above and nothing more, so they show only in the
    // fallback line.
    if (item.placeholder) continue
    if (item.type === 'lyrics') pushUnique(songTitles, item.title)
    if (item.type === 'bible') collectBibleReferences(item, scriptureRefs)
    if (item.type === 'sermon') {
      pushUnique(scriptureRefs, item.manuscriptMeta?.scripture)
      // The first sermon with a topic wins; later ones still add their scripture.
      sermonTopic ||= getSermonTopic(item)
    }
  }

  const parts: string[] = []
  if (songTitles.length > 0) parts.push(`诗歌：${formatPreviewList(songTitles, MAX_PREVIEW_SONGS, '首')}`)
  if (scriptureRefs.length > 0) {
    parts.push(`经文：${formatPreviewList(scriptureRefs, MAX_PREVIEW_SCRIPTURES, '处')}`)
  }
  if (sermonTopic) parts.push(`讲道：${sermonTopic}`)
  if (parts.length === 0 && titles.length > 0) {
    parts.push(`内容：${formatPreviewList(titles, MAX_PREVIEW_FALLBACK_TITLES, '项')}`)
  }
  if (parts.length === 0) return undefined

  return {
    text: parts.join('；'),
    ...(songTitles.length > 0 && { songTitles }),
    ...(scriptureRefs.length > 0 && { scriptureRefs }),
    ...(sermonTopic && { sermonTopic }),
  }
}

export function pushUnique(list: string[], value: string | undefined): void {
  const text = normalizeText(value)
  if (text && !list.includes(text)) list.push(text)
}

/**
 * With a limit of 3, four values show the first three and the total of 4; three show no total.
 */
export function formatPreviewList(values: readonly string[], limit: number, unit: string): string {
  const shown = values.slice(0, limit).join('、')
  return values.length > limit ? `${shown} 等${values.length}${unit}` : shown
}

export function collectBibleReferences(item: BibleSlide, list: string[]): void {
  for (const { reference } of item.passages ?? []) pushUnique(list, reference)
}

/**
 * Takes the first source that is not blank, from the manuscript's title down to its first 80
 * characters.
 */
export function getSermonTopic(item: SermonSlide): string {
  const firstPage = item.projectionSlides?.[0]
  return (
    normalizeText(item.manuscriptMeta?.title) ||
    normalizeText(item.title) ||
    normalizeText(firstPage?.title) ||
    stripHtml(firstPage?.content) ||
    normalizeText(item.manuscript?.slice(0, 80))
  )
}

export function stripHtml(value: string | undefined): string {
  // A tag becomes a blank so that words on both sides stay apart; normalizeText then merges the
  // surplus blanks.
  return normalizeText(value?.replace(/<[^<>]+>/g, ' '))
}

/** On one line, without blanks around it. Older files may hold other things than text here. */
export function normalizeText(value: unknown): string {
  return value === undefined || value === null ? '' : String(value).replace(/\s+/g, ' ').trim()
}
