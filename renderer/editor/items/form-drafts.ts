import { create } from 'zustand'
import type { FormDraft, FormDrafts } from '../../../bridge/records'
import type { ProgramDocument, Slide, SlideType } from '../../../bridge/records/program'
import { changeSlide } from '../../program/items'
import { followSectionLooks, keepShownWords } from '../../program/keep-place'
import { amend } from '../../program/plain-data'
import type { SlideChanges } from '../../program/records'
import { useProgramStore } from '../../program/store'
import { noteWrittenEdit } from '../files/saved-content'

const EMPTY_DRAFT: FormDraft = { fields: {} }

/** What is typed into the forms. It outlives them, since they come and go with every change of view. */
export const useFormDrafts = create<FormDrafts>(() => ({}))

const NEW_ITEM = 'new '

/** Names the form of an item, or of a new one of that kind. */
export const draftKey = (kind: SlideType, slide: Slide | null) => slide?.id ?? NEW_ITEM + kind

const programme = () => useProgramStore.getState()

const currentDrafts = useFormDrafts.getState

export const findDraft = (key: string): FormDraft | undefined => currentDrafts()[key]

const put = (drafts: FormDrafts) => useFormDrafts.setState(drafts, true)

/** A draft without any fields is none. */
export function changeDraft(key: string, update: (draft: FormDraft) => FormDraft): void {
  const { [key]: before = EMPTY_DRAFT, ...others } = currentDrafts()
  const draft = update(before)
  put(Object.keys(draft.fields).length > 0 ? { ...others, [key]: draft } : others)
}

/** How often each form has been emptied. What was on its way to it then has nowhere to go. */
const endings = new Map<string, number>()

/** The form is finished, or given up. */
export function dropDraft(key: string): void {
  endings.set(key, (endings.get(key) ?? 0) + 1)
  changeDraft(key, () => EMPTY_DRAFT)
}

/** For files on their way to a form: whether it still waits for them, be it in sight or not. */
export function expectAtForm(key: string): () => boolean {
  const { mark } = programme()
  const ending = endings.get(key)
  return () => programme().mark === mark && endings.get(key) === ending
}

/** Takes new items off the preview, so that the service can go on. Their words stay in their forms. */
export function layNewItemsAside(): void {
  const entries = Object.entries(currentDrafts()).map(
    ([key, draft]) => [key, key.startsWith(NEW_ITEM) ? { ...draft, isAside: true } : draft] as const,
  )
  if (entries.length > 0) put(Object.fromEntries(entries))
  programme().setCreationDraft(null)
}

/** An item's edit, beside what is typed in its form. */
interface Edit {
  /** What finishing the form would put into the item, as the form last made it; null while something is missing. */
  readonly content?: SlideChanges | null
  /** its words stand in a file, and not yet in their item */
  readonly isWritten?: boolean
}

const edits = new Map<string, Edit>()

// Nothing of it is seen in the forms of the next programme, which may have items with the same ids.
useProgramStore.subscribe(({ mark }, before) => {
  if (mark === before.mark) return
  edits.clear()
  put({})
})

export function noteContent(slideId: string, content: SlideChanges | null): void {
  edits.set(slideId, { ...edits.get(slideId), content })
}

/** The item being edited, when there are words in its form that it doesn't hold yet. */
function findLooseEdit(): Slide | null {
  const slide = programme().getEditingSlide()
  return slide && findDraft(slide.id) ? slide : null
}

/** Puts what is typed for the item being edited into it. While something is missing there, it keeps the words it had. */
export function takeEditIntoItem(): void {
  const slide = findLooseEdit()
  const content = slide && edits.get(slide.id)?.content
  if (content) programme().updateSlide(slide.id, content)
}

/** What is typed for the item being edited, on its way into a file. */
interface OpenEdit {
  /** The programme as the file gets it. */
  addTo(document: ProgramDocument): ProgramDocument
  /** The file has them: nobody would miss them any more, except for what was typed meanwhile. */
  noteSaved(): void
}

const NO_EDIT: OpenEdit = { addTo: (document) => document, noteSaved() {} }

/**
 * For a programme that is about to be saved: its file gets what is typed for the item being edited. The item itself
 * changes when the edit is finished, or half a line would stand before the hall.
 */
export function takeOpenEdit(): OpenEdit {
  const slide = findLooseEdit()
  const content = slide && edits.get(slide.id)?.content
  if (!content) return NO_EDIT
  const { id } = slide
  const [draft, { mark }] = [findDraft(id), programme()]
  const addTo = (document: ProgramDocument) => {
    const item = document.program.find((candidate) => candidate.id === id)
    if (!item) return document
    const now = keepShownWords(amend(item, content as Partial<Slide>), item)
    return {
      ...document,
      program: changeSlide(document.program, id, () => now),
      profiles: followSectionLooks(document.profiles, item, now),
    }
  }
  return {
    addTo,
    noteSaved() {
      if (programme().mark !== mark) return
      noteWrittenEdit(addTo)
      edits.set(id, { ...edits.get(id), isWritten: true })
      if (findDraft(id) === draft) changeDraft(id, (typed) => ({ ...typed, isKept: true }))
      if (programme().editingSlideId !== id) endEdit(id)
    },
  }
}

/** For a save that nobody here has asked for: what stands in the file already stays there. */
export function keepWrittenEdit(): OpenEdit {
  const slide = programme().getEditingSlide()
  return slide && edits.get(slide.id)?.isWritten ? takeOpenEdit() : NO_EDIT
}

/** An edit has ended. Its file may hold other words than its item now, and loses them with the next save. */
export function endEdit(id: string): void {
  const edit = edits.get(id)
  if (!edit?.isWritten) return
  edits.set(id, { ...edit, isWritten: false })
  useProgramStore.setState({ isDirty: true })
  changeDraft(id, ({ isKept: _, ...typed }) => typed)
}

/** The item being edited, when a save has to leave its words out. */
export function findIncompleteEdit(): Slide | null {
  const slide = findLooseEdit()
  return slide && edits.get(slide.id)?.content === null ? slide : null
}

/** Names the items with changes that somebody has left without finishing them or giving them up; empty for none. */
export function nameLeftEdits(): string {
  const { program, editingSlideId } = programme()
  const drafts = currentDrafts()
  const left = program.filter(({ id }) => id !== editingSlideId && drafts[id] && holdsWork(id, drafts[id]))
  return left.map(({ title }) => title).join('、')
}

/** They say how something is to look or was put in, and are nothing without it. Earlier versions wrote `replaced`. */
const OF_A_NEW_ITEM = new Set(['versionId', 'style', 'replaced', 'overlayPosition', 'look'])
/** A film tells its length itself, as soon as somebody looks at its form. A picture that is looked at changes nothing. */
const OF_AN_EDIT = new Set(['replaced', 'duration', 'look'])

/** Figures and switches have a value in an empty form, too. */
const isFilled = (value: unknown): boolean =>
  typeof value === 'string'
    ? value.trim() !== ''
    : typeof value === 'object' && value !== null && Object.values(value).some(isFilled)

/** Whether somebody would miss what stands in the form. In an edit that may also be what was taken out. */
export function holdsWork(key: string, { fields }: FormDraft): boolean {
  const entries = Object.entries(fields)
  return key.startsWith(NEW_ITEM)
    ? entries.some(([name, value]) => !OF_A_NEW_ITEM.has(name) && isFilled(value))
    : entries.some(([name]) => !OF_AN_EDIT.has(name))
}

/** Whoever leaves a form hasn't given up what stands in it: there is a button for that. */
export const hasLooseWords = (drafts: FormDrafts): boolean =>
  Object.entries(drafts).some(([key, draft]) => !draft.isKept && holdsWork(key, draft))

/** Everything typed, for the copy that survives a crash. */
export function readDrafts(): { readonly drafts: FormDrafts; readonly hasLooseWords: boolean } {
  const { program } = programme()
  const ids = new Set(program.map(({ id }) => id))
  const entries = Object.entries(currentDrafts()).filter(([key]) => key.startsWith(NEW_ITEM) || ids.has(key))
  const drafts = Object.fromEntries(entries)
  return { drafts, hasLooseWords: hasLooseWords(drafts) }
}

/** For a programme that has come back, from a crash perhaps, in the middle of a service: its new items wait. */
export function restoreDrafts(drafts: FormDrafts = {}): void {
  put(drafts)
  for (const [key, { isKept }] of Object.entries(drafts)) {
    if (!isKept) continue
    edits.set(key, { isWritten: true })
    // The file has other words of this item than the programme. Nobody knows them before its form is there again.
    noteWrittenEdit((document) => ({ ...document, program: document.program.filter(({ id }) => id !== key) }))
  }
  layNewItemsAside()
}
