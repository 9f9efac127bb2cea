import { getNextSundayDateString } from '../../bridge/next-sunday'
import type { SermonMeta } from '../../bridge/records/program'
import { sortPages } from '../manuscript/merge-pages'
import type { SermonTemplate } from '../program/sermon-text/manuscript'
import { isOtherSermon } from '../program/sermon-text/other-sermon'
import { extractOutlineFromDoc } from './blocks/outline'
import { replaceBody } from './blocks/replace-body'
import { keepDraftSoon } from './drafts'
import { beginWriting } from './first-words'
import { finishPages, makePages, makePagesSoon } from './page-making'
import { saveSoon } from './saving'
import { decideFor, isLeftBehind, type SermonState, useSermon } from './sermon-document'
import { describePinned, isPinned, type Pages } from './sermon-pages'
import { getEditor } from './text-editor'

const { getState: get, setState: set } = useSermon

/** Every edit goes through here. */
export function change(changes: Partial<SermonState>): void {
  set((state) => ({ ...changes, revision: state.revision + 1 }))
  saveSoon()
  keepDraftSoon()
}

export function changeBody(body: string): void {
  change({ body })
  makePagesSoon()
}

export function changeMeta(meta: SermonMeta): void {
  change({ meta })
  makePagesSoon()
}

// ---- Another text ----

/** What stands above a text and belongs to it. */
type Heading = Partial<SermonMeta> & Partial<Pick<SermonState, 'manuscriptFilePath' | 'picturesBeside'>>

/** Puts another text in place of this one. The editor can take it back, together with what came with it. */
export function replaceText(body: string, heading: Heading): void {
  const editor = getEditor()
  let other = changeHeading(heading)
  // Else the chooser would come back over a text that is deleted to be written anew, and end its history.
  change({ body, wantsTemplate: false })
  if (editor) {
    replaceBody(editor, body, () => {
      other = changeHeading(other)
    })
    set({ outline: extractOutlineFromDoc(editor.state.doc) })
    beginWriting(editor)
    // The last text may have been read down to its end.
    editor.view.dom.closest('[data-scroller]')?.scrollTo({ top: 0 })
  }
  makePages()
}

/** Answers what these fields held before, for the way back. */
function changeHeading({ manuscriptFilePath, picturesBeside, ...fields }: Heading): Heading {
  const state = get()
  const { meta } = state
  const isFromFile = manuscriptFilePath !== undefined
  change({ meta: { ...meta, ...fields }, ...(isFromFile && { manuscriptFilePath, picturesBeside }) })
  const before = Object.fromEntries(Object.keys(fields).map((key) => [key, meta[key as keyof SermonMeta]]))
  const { manuscriptFilePath: path, picturesBeside: place } = state
  return { ...before, ...(isFromFile && { manuscriptFilePath: path, picturesBeside: place }) }
}

/**
 * A part of a text came with a header, which says what nobody has said of this sermon yet: a date that a template has set
 * was nobody's, and what was said of the last sermon isn't said of this one. `body`: the text as it is with that part.
 * Answers the way back and on again; nothing when all was said.
 */
export function fillHeading(brought: SermonMeta, body: string): (() => void) | undefined {
  const state = get()
  const isOther = isOtherSermon(state.body, body)
  const now = isOther ? { ...state, otherSermons: [state, ...state.otherSermons] } : state
  const proposed = getNextSundayDateString()
  const news = Object.entries(brought).filter(([key, value]) => {
    const known = state.meta[key as keyof SermonMeta]
    return value && (!known || known === proposed || isLeftBehind(now, key as keyof SermonMeta))
  })
  if (news.length === 0) return undefined
  let other = changeHeading(Object.fromEntries(news))
  makePagesSoon()
  return () => {
    other = changeHeading(other)
  }
}

export function beginWith({ meta, body }: SermonTemplate): void {
  replaceText(body, { ...NO_HEADING, ...meta, date: getNextSundayDateString() })
}

/** Preaches the same passage another way; the outline begins anew. */
export function switchTemplate({ preachingType, body }: SermonTemplate): void {
  replaceText(body, { preachingType })
}

/** What another sermon doesn't say of itself isn't true of it either. */
export const NO_HEADING: SermonMeta = {
  title: '',
  author: undefined,
  date: undefined,
  scripture: undefined,
  preachingType: undefined,
  otherLines: undefined,
}

// ---- Pages ----

/** It counts for the sermon whose text stands there now. */
const decide = (projectionSlides: Pages) => change({ projectionSlides, decidedFor: decideFor(get()) })

/** Makes a block a page of its own, or takes that page away again. */
export function togglePinned(position: number, text: string): 'pinned' | 'unpinned' {
  // The place is that in the text as it is now.
  finishPages()
  const { projectionSlides } = get()
  const { title, content } = describePinned(text)
  const others = projectionSlides.filter((page) => !isPinned(page) || page.content !== content)
  if (others.length < projectionSlides.length) {
    decide(others)
    return 'unpinned'
  }
  const page = {
    id: `sp_custom_${position}_${Date.now()}`,
    projectionType: 'custom',
    title,
    content,
    sourceLineStart: 0,
    sourceLineEnd: 0,
    pmPos: position,
  } as const
  decide(sortPages([...projectionSlides, page]))
  return 'pinned'
}

export function deletePinned(index: number): void {
  const { projectionSlides } = get()
  const page = projectionSlides[index]
  if (page && isPinned(page)) decide(projectionSlides.toSpliced(index, 1))
}

export function toggleHidden(index: number): void {
  decide(
    get().projectionSlides.map((page, position) =>
      position === index ? { ...page, hidden: !page.hidden } : page,
    ),
  )
}
