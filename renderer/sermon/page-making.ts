import type { Editor } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import { getNextSundayDateString } from '../../bridge/next-sunday'
import { carryOver } from '../manuscript/merge-pages'
import { measureManuscript, parseManuscript } from '../manuscript/parse-manuscript'
import type { KnownPassages } from '../manuscript/verse-pages'
import { combineMarkdown } from '../program/sermon-text/manuscript'
import { isOtherSermon } from '../program/sermon-text/other-sermon'
import { isPutIn, TEXT_NUMBER } from './blocks/text-number'
import { isMakingWord, readFinishedText } from './blocks/unfinished-word'
import { followCursor } from './navigation'
import { isDay, renewDate } from './sermon-date'
import { type KeptSermon, type SermonState, useSermon } from './sermon-document'
import { completePages, type Pages, renewPages, type TextChanges } from './sermon-pages'
import { getEditor, holdEditor } from './text-editor'

/** The pages follow when the preacher pauses. */
const PAUSE_MS = 300
const FIRST_PAGES_DELAY_MS = 50

const { getState: get, setState: set } = useSermon

/** Scripture that has been looked up for this sermon. */
export let knownPassages: KnownPassages = new Map()
/** The sermon's pages as they were when it came here. */
export let openedPages: Pages | undefined

/** Only the newest pages may still be completed. */
let generation = 0
/** Text came back since the last pages were made: from the history, the clipboard or another place. */
let hasReturned = false
/** The text that the last pages were made of. */
let textNumber: number | undefined
/** What has moved in it since then. */
let changes: TextChanges | undefined
/** The same by a word that an input method is still making. */
let wordMapping = new Mapping()
let timer: ReturnType<typeof setTimeout> | undefined

/** Another sermon is here, and the last one's pages are nobody's any more. */
export function forgetPages(): void {
  clearTimeout(timer)
  timer = undefined
  generation++
  hasReturned = false
  textNumber = undefined
  changes = undefined
  forgetScripture()
  // It still holds the last sermon.
  holdEditor(null)
}

/** Another sermon may quote the same verses from another Bible. */
function forgetScripture(): void {
  knownPassages = new Map()
  openedPages = undefined
}

/** The text has an editor, or none any more. */
export function setEditor(next: Editor | null): void {
  holdEditor(next)
  changes = undefined
  wordMapping = new Mapping()
  next?.on('transaction', ({ transaction }) => {
    if (isMakingWord(next)) wordMapping.appendMapping(transaction.mapping)
    else followText(transaction.mapping)
    hasReturned ||= transaction.docChanged && bringsBack(transaction)
  })
  if (next) makePagesIn(FIRST_PAGES_DELAY_MS)
}

function followText(mapping?: Mapping): void {
  changes?.mapping.appendMapping(wordMapping)
  wordMapping = new Mapping()
  if (mapping) changes?.mapping.appendMapping(mapping)
}

/** All that isn't typed may have been there before. */
const bringsBack = (transaction: Transaction) => isHistoryTransaction(transaction) || isPutIn(transaction)

export const makePagesSoon = () => makePagesIn(PAUSE_MS)

function makePagesIn(delay: number): void {
  clearTimeout(timer)
  timer = setTimeout(makePages, delay)
}

/** For whoever needs the pages of the text as it stands now. */
export function finishPages(): void {
  if (timer !== undefined) makePages()
}

/** What follows the text only at its pauses. */
export const settle = ({ meta, body }: Pick<SermonState, 'meta' | 'body'>) => ({
  stats: measureManuscript(combineMarkdown(meta, body)),
  settledBody: body,
})

/** What nobody has touched since the last sermon came here was the date of that one, and comes back with it. */
function findDate({ meta: { date = '' }, heading }: SermonState, back?: KeptSermon): string {
  const own = back?.heading.date ?? ''
  if (date === getNextSundayDateString() && isDay(own)) return own
  return date === heading.date ? renewDate(date) : date
}

/**
 * Another sermon in the place of the last one begins with nothing that was decided about that. One whose text comes back
 * finds it again.
 */
function findKeptSermon(state: SermonState): Pick<SermonState, keyof KeptSermon | 'otherSermons' | 'meta'> {
  const { meta, body, projectionSlides, gonePages, decidedFor, heading, otherSermons } = state
  const hasLeft = isOtherSermon(decidedFor, body)
  const isBack = (other: KeptSermon) => !isOtherSermon(other.decidedFor, body)
  const isOpen = hasLeft || (otherSermons.length > 0 && !isOtherSermon(decidedFor, ''))
  const back = isOpen ? otherSermons.find(isBack) : undefined
  if (!hasLeft && !back) return state
  const last = hasLeft ? [{ projectionSlides, gonePages, decidedFor, heading }] : []
  const begun = { projectionSlides: [], gonePages: [], decidedFor: body, heading: {} }
  const date = findDate(state, back)
  return {
    ...(back ?? begun),
    meta: date === (meta.date ?? '') ? meta : { ...meta, date },
    otherSermons: [...last, ...otherSermons.filter((other) => other !== back)],
  }
}

/** Brings figures and pages up to the text. Scripture that has to be looked up comes in later. */
export function makePages(): void {
  clearTimeout(timer)
  timer = undefined
  const state = get()
  const { body } = state
  const sermon = findKeptSermon(state)
  const { meta } = sermon
  if (sermon !== state) {
    forgetScripture()
    changes = undefined
  }
  openedPages ??= sermon.projectionSlides
  const editor = getEditor()
  if (!editor) {
    const { projectionSlides: made } = parseManuscript(combineMarkdown(meta, body))
    set({ ...sermon, ...settle(state), projectionSlides: carryOver(made, sermon.projectionSlides) })
    return
  }
  if (!isMakingWord(editor)) followText()
  const doc = readFinishedText(editor)
  const isOtherText = textNumber !== undefined && textNumber !== doc.attrs[TEXT_NUMBER]
  const pages = renewPages(sermon, doc, meta, knownPassages, { hasReturned, isOtherText, changes })
  hasReturned = false
  textNumber = doc.attrs[TEXT_NUMBER]
  changes = { before: doc, mapping: new Mapping() }
  set({ ...sermon, ...settle(state), ...pages })
  // It may stand in a page that is new.
  if (editor.isFocused) followCursor(editor.state.selection.from)
  const thisGeneration = ++generation
  completePages(pages.projectionSlides, knownPassages, get, openedPages).then(
    (complete) => {
      if (generation === thisGeneration) set({ projectionSlides: complete })
    },
    (error) => console.warn('[sermon] Scripture not found:', error),
  )
}
