import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { create } from 'zustand'
import type { SermonWindowData } from '../../bridge/records'
import type { SermonMeta } from '../../bridge/records/program'
import {
  combineMarkdown,
  normaliseManuscript,
  parseFrontMatter,
  type SermonTemplate,
  splitMarkdown,
} from '../manuscript/manuscript'
import { carryOver, mergeSlideUserState, sortPages } from '../manuscript/merge-pages'
import { type ManuscriptStats, measureManuscript, parseManuscript } from '../manuscript/parse-manuscript'
import type { KnownPassages } from '../manuscript/verse-pages'
import { escapeHtml } from '../program/scripture-html'
import { sermonAPI } from '../system/sermon'
import { extractOutlineFromDoc, type OutlineEntry } from './blocks/outline'
import { replaceBody } from './blocks/replace-body'
import { locatePictures } from './picture-files'
import { allSaved, type SermonItem, saveInTurn } from './save-queue'
import { completePages, isPinned, type Pages, renewPages } from './sermon-pages'

/** The pages follow when the preacher pauses. */
const PARSE_DELAY_MS = 300
const SAVE_DELAY_MS = 3000
const FIRST_PAGES_DELAY_MS = 50
const DRAFT_DELAY_MS = 500

/** A look-up that doesn't answer holds up no save for longer, and less when the window is to close. */
const LOOK_UP_LIMIT_MS = 10_000
const CLOSING_LOOK_UP_LIMIT_MS = 2000

const PINNED_TITLE_LENGTH = 60

export interface SermonState {
  /** null until the editor has handed a sermon over */
  readonly item: SermonItem | null
  /** grows with every text that comes in from there: each is written in a surface of its own */
  readonly loadCount: number
  /** whether the running order has an item for it */
  readonly isInProgram: boolean
  readonly meta: SermonMeta
  /** Markdown without the header */
  readonly body: string
  /** the body as it stood at the last pause, for those who needn't follow every key */
  readonly settledBody: string
  /** empty when the manuscript has no file of its own */
  readonly manuscriptFilePath: string
  readonly projectionSlides: Pages
  readonly outline: readonly OutlineEntry[]
  readonly stats: ManuscriptStats
  /** Set for an empty manuscript. The chooser shows while the body is blank. */
  readonly wantsTemplate: boolean
  /** grows with every change */
  readonly revision: number
  /** the newest revision that the editor holds */
  readonly savedRevision: number
}

const NO_STATS: ManuscriptStats = { charCount: 0, wordCount: 0, estimatedMinutes: 0, projectionCount: 0 }

/** The sermon being written. */
export const useSermon = create<SermonState>(() => ({
  item: null,
  loadCount: 0,
  isInProgram: false,
  meta: { title: '' },
  body: '',
  settledBody: '',
  manuscriptFilePath: '',
  projectionSlides: [],
  outline: [],
  stats: NO_STATS,
  wantsTemplate: false,
  revision: 0,
  savedRevision: 0,
}))

const { getState: get, setState: set } = useSermon

export const hasContent = ({ body }: SermonState) => /\S/.test(body)
export const isChanged = ({ revision, savedRevision }: SermonState) => revision !== savedRevision

let editor: Editor | null = null
let known: KnownPassages = new Map()
/** Only the newest pages may still be completed. */
let pagesGeneration = 0

let parseTimer: ReturnType<typeof setTimeout> | undefined
let saveTimer: ReturnType<typeof setTimeout> | undefined
let draftTimer: ReturnType<typeof setTimeout> | undefined
let firstPagesTimer: ReturnType<typeof setTimeout> | undefined

export const getEditor = () => editor

// ---- Coming and going ----

/** All that a save needs, whatever this window shows by then. */
interface Snapshot extends SermonState {
  readonly doc: Node | null
  readonly known: KnownPassages
}

/** Sermons that this window has left before the editor held their last words. */
const left = new Map<SermonItem, Snapshot>()

const takeSnapshot = (): Snapshot => ({ ...get(), doc: editor?.state.doc ?? null, known })

/** Takes over what the editor hands to this window. What was typed into the sermon before it is saved first. */
export function loadSermon(data: SermonWindowData): void {
  const state = get()
  const { item } = state
  if (item && data.slideId !== null && item.slideId === data.slideId) {
    // What was typed here is newer than what the editor sends.
    if (isChanged(state)) return
    if (data.manuscript === combineMarkdown(state.meta, state.body)) {
      const made = state.projectionSlides.filter((page) => !isPinned(page))
      set({ projectionSlides: mergeSlideUserState(made, data.projectionSlides) })
      return
    }
  }

  clearTimeout(parseTimer)
  clearTimeout(saveTimer)
  if (item && isChanged(state)) {
    keepDraft()
    left.set(item, takeSnapshot())
    saveUntilHeld(item)
  }
  // It still holds the last sermon.
  editor = null
  pagesGeneration++
  const loadCount = state.loadCount + 1

  // The editor may have sent this before it got the last save.
  const returning = [...left.values()].find(({ item }) => item?.slideId && item.slideId === data.slideId)
  if (returning) {
    const { doc: _doc, known: passages, ...sermon } = returning
    known = passages
    if (sermon.item) left.delete(sermon.item)
    const { revision } = state
    set({
      ...sermon,
      ...settle(sermon),
      loadCount,
      isInProgram: true,
      revision,
      savedRevision: revision,
    })
    change({ outline: [] })
    return
  }
  known = new Map()
  const manuscript = normaliseManuscript(data.manuscript)
  const parsed = manuscript ? parseManuscript(manuscript) : null
  const { meta, body } = splitMarkdown(manuscript)
  set({
    item: { draftId: crypto.randomUUID(), slideId: data.slideId },
    loadCount,
    isInProgram: data.slideId !== null,
    meta,
    body,
    settledBody: body,
    manuscriptFilePath: data.manuscriptFilePath ?? '',
    projectionSlides: data.projectionSlides?.length
      ? data.projectionSlides
      : (parsed?.projectionSlides ?? []),
    outline: [],
    stats: parsed?.stats ?? NO_STATS,
    wantsTemplate: !manuscript,
    savedRevision: state.revision,
  })
  if (data.isUnsaved) change({})
}

/** The text has an editor, or none any more. */
export function setEditor(next: Editor | null): void {
  editor = next
  clearTimeout(firstPagesTimer)
  if (next) firstPagesTimer = setTimeout(renewAllPages, FIRST_PAGES_DELAY_MS)
}

/** Saves what isn't saved, also of sermons this window has left, before the window closes. */
export async function finishSermon(): Promise<void> {
  clearTimeout(saveTimer)
  lookUpLimit = CLOSING_LOOK_UP_LIMIT_MS
  // Whoever still types while the window closes is heard, too.
  for (let tries = 0; tries < 3 && isChanged(get()); tries++) await save().catch(reportFailure)
  await allSaved()
  lookUpLimit = LOOK_UP_LIMIT_MS
}

// ---- Saving ----

let lookUpLimit = LOOK_UP_LIMIT_MS

/** Hands the sermon to the running order. What fails is tried again by itself. */
export async function save(): Promise<void> {
  const { item } = get()
  if (!item) return
  clearTimeout(saveTimer)
  try {
    await saveNewest(item)
  } catch (error) {
    if (get().item === item) saveSoon()
    throw error
  }
}

/** Saves the newest text that there is when its turn comes. */
async function saveNewest(item: SermonItem): Promise<void> {
  let savedRevision = 0
  await saveInTurn(item, async () => {
    const snapshot = item === get().item ? takeSnapshot() : left.get(item)
    if (!snapshot) throw new Error('Nothing to save')
    savedRevision = snapshot.revision
    return compose(snapshot)
  })
  if (left.get(item)?.revision === savedRevision) left.delete(item)
  if (get().item === item) set({ savedRevision, isInProgram: true })
  keepDraft()
}

async function compose({ meta, body, manuscriptFilePath, projectionSlides, doc, known }: Snapshot) {
  const text = describe({ meta, body, manuscriptFilePath })
  const made = doc
    ? renewPages(projectionSlides, doc, meta, known)
    : carryOver(parseManuscript(text.manuscript).projectionSlides, projectionSlides)
  const giveUp = new Promise<Pages>((resolve) => setTimeout(() => resolve(made), lookUpLimit))
  const pages = await Promise.race([completePages(made, known), giveUp])
  return { ...text, projectionSlides: locatePictures(pages, manuscriptFilePath) }
}

/** The sermon as its item holds it, without the pages. */
function describe({
  meta,
  body,
  manuscriptFilePath,
}: Pick<SermonState, 'meta' | 'body' | 'manuscriptFilePath'>) {
  const manuscript = combineMarkdown(meta, body)
  return {
    title: meta.title || '讲章',
    manuscript,
    manuscriptMeta: parseFrontMatter(manuscript).meta,
    manuscriptFilePath,
  }
}

const reportFailure = (error: unknown) => console.warn('[sermon] not saved yet:', error)

/** The text of a sermon that isn't shown any more is kept until the editor has it. */
function saveUntilHeld(item: SermonItem): void {
  saveNewest(item).catch((error) => {
    reportFailure(error)
    if (left.has(item)) setTimeout(() => saveUntilHeld(item), SAVE_DELAY_MS)
  })
}

function saveSoon(): void {
  clearTimeout(saveTimer)
  saveTimer = setTimeout(() => save().catch(reportFailure), SAVE_DELAY_MS)
}

/** Every edit goes through here. */
function change(changes: Partial<SermonState>): void {
  set((state) => ({ ...changes, revision: state.revision + 1 }))
  saveSoon()
  if (draftTimer === undefined) draftTimer = setTimeout(keepDraft, DRAFT_DELAY_MS)
}

/** Should this page be lost, the main process hands the editor what it was told last, also in the midst of typing. */
function keepDraft(): void {
  draftTimer = undefined
  const state = get()
  // The editor can make the pages from the text.
  if (isChanged(state) && state.item) {
    sermonDesk.keepDraft({ ...describe(state), ...state.item, projectionSlides: [] })
  } else if (left.size === 0) sermonDesk.keepDraft(null)
}

// ---- Writing ----

export function changeBody(body: string): void {
  change({ body })
  parseSoon()
}

export function changeMeta(meta: SermonMeta): void {
  change({ meta })
  parseSoon()
}

function parseSoon(): void {
  clearTimeout(parseTimer)
  parseTimer = setTimeout(parse, PARSE_DELAY_MS)
}

/** What follows the text only at its pauses. */
const settle = ({ meta, body }: Pick<SermonState, 'meta' | 'body'>) => ({
  stats: measureManuscript(combineMarkdown(meta, body)),
  settledBody: body,
})

/** Brings figures and pages up to the text. */
function parse(): void {
  clearTimeout(parseTimer)
  const { meta, body, projectionSlides } = get()
  set(settle({ meta, body }))
  if (editor) renewAllPages()
  else {
    const { projectionSlides: made } = parseManuscript(combineMarkdown(meta, body))
    set({ projectionSlides: carryOver(made, projectionSlides) })
  }
}

/** Makes the pages of the document anew. Scripture that has to be looked up comes in later. */
function renewAllPages(): void {
  if (!editor) return
  const generation = ++pagesGeneration
  const { meta, projectionSlides } = get()
  const pages = renewPages(projectionSlides, editor.state.doc, meta, known)
  set({ projectionSlides: pages })
  completePages(pages, known, () => get().projectionSlides).then(
    (complete) => {
      if (generation === pagesGeneration) set({ projectionSlides: complete })
    },
    (error) => console.warn('[sermon] Scripture not found:', error),
  )
}

/** Puts another text in place of this one; the editor can take it back. */
function replaceText(changes: Partial<SermonState> & Pick<SermonState, 'meta' | 'body'>): void {
  change(changes)
  if (editor) {
    replaceBody(editor, changes.body)
    set({ outline: extractOutlineFromDoc(editor.state.doc) })
  }
  parse()
}

export function beginWith({ meta, body }: SermonTemplate): void {
  replaceText({ meta: { ...meta, title: '' }, body, wantsTemplate: false })
}

/** Preaches the same passage another way; the outline begins anew. */
export function switchTemplate({ preachingType, body }: SermonTemplate): void {
  replaceText({ meta: { ...get().meta, preachingType }, body })
}

// ---- Pages ----

/** Makes a block a page of its own, or takes that page away again. */
export function togglePinned(position: number, text: string): 'pinned' | 'unpinned' {
  const { projectionSlides } = get()
  const content = escapeHtml(text)
  const others = projectionSlides.filter((page) => !isPinned(page) || page.content !== content)
  if (others.length < projectionSlides.length) {
    change({ projectionSlides: others })
    return 'unpinned'
  }
  const title = text.length > PINNED_TITLE_LENGTH ? `${text.slice(0, PINNED_TITLE_LENGTH)}…` : text
  const page = {
    id: `sp_custom_${position}_${Date.now()}`,
    projectionType: 'custom',
    title: escapeHtml(title),
    content,
    sourceLineStart: 0,
    sourceLineEnd: 0,
    pmPos: position,
  } as const
  change({ projectionSlides: sortPages([...projectionSlides, page]) })
  return 'pinned'
}

export function deletePinned(index: number): void {
  const { projectionSlides } = get()
  const page = projectionSlides[index]
  if (page && isPinned(page)) change({ projectionSlides: projectionSlides.toSpliced(index, 1) })
}

export function toggleHidden(index: number): void {
  change({
    projectionSlides: get().projectionSlides.map((page, position) =>
      position === index ? { ...page, hidden: !page.hidden } : page,
    ),
  })
}

// ---- Files ----

/** false when nobody chose a file */
export async function openMarkdown(): Promise<boolean> {
  const { item } = get()
  const file = await sermonAPI.openMarkdown()
  // Another sermon may have come in while the dialog was open.
  if (!file || get().item !== item) return false
  replaceText({
    ...splitMarkdown(normaliseManuscript(file.content)),
    manuscriptFilePath: file.filePath,
    // Else the chooser would come back over a text that is deleted to be written anew, and end its history.
    wantsTemplate: false,
  })
  return true
}

/** false when nobody chose a place */
export async function exportMarkdown(): Promise<boolean> {
  const { item, meta, body, manuscriptFilePath } = get()
  const path = await sermonAPI.saveMarkdown(combineMarkdown(meta, body), manuscriptFilePath)
  if (path && get().item === item) set({ manuscriptFilePath: path })
  return path !== null
}
