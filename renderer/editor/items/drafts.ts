import { useCallback, useEffect, useMemo, useRef } from 'react'
import type { FormDraft } from '../../../bridge/records'
import type { Slide, SlideType } from '../../../bridge/records/program'
import type { PartialSlideStyle } from '../../../bridge/records/style'
import { sameJson } from '../../program/plain-data'
import { CREATION_DRAFT_ID, type NewSlide, type SlideChanges, type SlideOf } from '../../program/records'
import { useProgramStore } from '../../program/store'
import { useDebouncedCallback } from '../../ui/use-debounced-callback'
import { useNewest } from '../../ui/use-newest'
import {
  changeDraft,
  draftKey,
  dropDraft,
  findDraft,
  holdsWork,
  noteContent,
  useFormDrafts,
} from './form-drafts'
import { joinEdits } from './join-edits'

/** Long enough that the preview isn't drawn at every key, short enough that nobody waits for it. */
const TYPING_DELAY = 50

const store = () => useProgramStore.getState()

interface ItemFields {
  /** the look that the item was given in the preview while its form was open */
  readonly style?: PartialSlideStyle
}

/** The fields of a form, where what was typed lies over what the item holds now. */
function layTypedOver<Fields extends object>(held: Fields, draft: FormDraft | undefined): Fields {
  const { fields = {}, before = {} } = draft ?? {}
  const typed = Object.entries(fields).map(([name, value]) => {
    const now = held[name as keyof Fields]
    return [name, name in before ? joinEdits(before[name], value, now) : value]
  })
  return { ...held, ...Object.fromEntries(typed) }
}

interface ItemFormOptions<Kind extends SlideType, Fields extends ItemFields> {
  readonly kind: Kind
  /** null for a new item */
  readonly slide: SlideOf<Kind> | null
  /** of a new item; the same object each time, like `read` */
  readonly empty: Fields
  /** What the form shows of an item that nobody has typed into. */
  read(slide: SlideOf<Kind>): Fields
}

export interface ItemForm<Fields> {
  /** names the form while it is out of sight */
  readonly key: string
  readonly fields: Fields
  /** something stands in it that no item holds, and that somebody would miss */
  readonly isTyped: boolean
  /** Also works when the form has gone: it is changed then when one comes back. */
  change(changes: Partial<Fields> | ((current: Fields) => Partial<Fields>)): void
  /** The form is finished, or given up. */
  clear(): void
}

/**
 * The fields of an item's form. What is typed belongs to the item, or to its kind while it is new: it is there again
 * whenever the form is, until it is finished or given up.
 */
export function useItemForm<Kind extends SlideType, Fields extends ItemFields>({
  kind,
  slide,
  empty,
  read,
}: ItemFormOptions<Kind, Fields>): ItemForm<Fields> {
  const key = draftKey(kind, slide)
  const draft = useFormDrafts((drafts) => drafts[key])

  const lastStored = useRef<Fields>(undefined)
  const stored = useMemo(() => {
    const now = slide ? read(slide) : empty
    // A page turn makes a new item, but nothing new for its form.
    if (!sameJson(lastStored.current, now)) lastStored.current = now
    return lastStored.current as Fields
  }, [slide, read, empty])
  const fields = useMemo(() => layTypedOver(stored, draft), [stored, draft])

  const change = useCallback<ItemForm<Fields>['change']>(
    (update) =>
      changeDraft(key, (before) => {
        const held = lastStored.current as Fields
        const current = layTypedOver(held, before)
        const changes = typeof update === 'function' ? update(current) : update
        const typed = Object.entries({ ...current, ...changes }).filter(
          ([name, value]) => !sameJson(value, held[name as keyof Fields]),
        )
        const replaced = typed.map(([name]) => [name, held[name as keyof Fields]])
        const draft = { fields: Object.fromEntries(typed), before: Object.fromEntries(replaced) }
        // A film tells its length each time it is shown: what was laid aside stays there.
        const isNews = !sameJson(draft, { fields: before.fields, before: before.before ?? {} })
        return isNews ? draft : before
      }),
    [key],
  )
  const clear = () => {
    dropDraft(key)
    store().setCreationDraft(null)
  }

  useEffect(
    () =>
      useProgramStore.subscribe(({ creationDraft: now }, { creationDraft: before }) => {
        if (now && before && now.style !== before.style) change({ style: now.style } as Partial<Fields>)
      }),
    [change],
  )
  // The preview lets go of an unfinished item when its form goes away.
  useEffect(() => () => store().setCreationDraft(null), [])
  const isTyped = draft !== undefined && holdsWork(key, draft)
  return { key, fields, isTyped, change, clear }
}

/**
 * What finishing the form puts into its item; null while something is missing. A save takes it along, too. Answers the
 * end of the edit.
 */
export function useEditContent(slide: Slide | null, content: SlideChanges | null): () => void {
  useEffect(() => {
    if (slide) noteContent(slide.id, content && { ...content, placeholder: false })
  })
  return () => {
    if (!slide || !content) return
    store().updateSlide(slide.id, { ...content, placeholder: false })
    store().stopEditing()
    dropDraft(slide.id)
  }
}

/** Shows an unfinished item in the preview, in the look that it has been given there. */
export function showCreationDraft(item: NewSlide | null, style?: PartialSlideStyle): void {
  store().setCreationDraft(item && ({ ...item, id: CREATION_DRAFT_ID, ...(style && { style }) } as Slide))
}

interface TextFormOptions<Kind extends SlideType, Fields extends ItemFields>
  extends ItemFormOptions<Kind, Fields> {
  /** Shows the values in the preview; called a moment after the operator has stopped typing. */
  show(fields: Fields): void
}

/** A form of plain texts that the preview follows. */
export function useTextForm<Kind extends SlideType, Fields extends ItemFields>({
  show,
  ...options
}: TextFormOptions<Kind, Fields>): ItemForm<Fields> {
  const form = useItemForm(options)
  const { key, fields, isTyped } = form
  const showTyped = () => {
    if (!findDraft(key)?.isAside) show(fields)
  }
  const showSoon = useDebouncedCallback(showTyped, TYPING_DELAY)
  // biome-ignore lint/correctness/useExhaustiveDependencies: for whoever comes back to what was typed before
  useEffect(() => {
    if (!isTyped) return
    const { isUntouched } = store().editingDraft ?? {}
    showTyped()
    if (isUntouched) store().updateEditingDraft({ isUntouched })
  }, [])

  return {
    ...form,
    change: (changes) => {
      form.change(changes)
      showSoon()
    },
  }
}

/**
 * Keeps an item made from a file in the preview; hand over the same object until its content changes. While an item is
 * edited, too, since the style panel works on this draft.
 */
export function useFileItemDraft(item: NewSlide | null, { key, fields }: ItemForm<ItemFields>): void {
  const style = useNewest(fields.style)
  useEffect(() => {
    if (!findDraft(key)?.isAside) showCreationDraft(item, style.current)
  }, [key, item, style])
}
