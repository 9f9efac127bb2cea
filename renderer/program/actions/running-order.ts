import type { SlideType } from '../../../bridge/records/program'
import type { PartialSlideStyle, SlideStyle, TextStyle } from '../../../bridge/records/style'
import { rewindPages } from '../cursors'
import { takeSettings } from '../film'
import { getHallIndex } from '../hall'
import {
  alignBibleSlide,
  changeSlide,
  copySlide,
  moveSlide,
  removeSlide,
  withNewId,
  withTextStyle,
} from '../items'
import { followSectionLooks, keepShownWords } from '../keep-place'
import { selectSlide } from '../navigation'
import { amend, mapList, unlessEmpty, withoutMissing } from '../plain-data'
import { clearSlideOverride, copySlideOverride } from '../profiles'
import { createPlaceholderSlide, type NewSlide, type SlideChanges } from '../records'
import { isReplaced } from '../replaced'
import { isAtHiddenPage } from '../sermon'
import type { Access, ProgramState } from '../state'

export interface TemplateEntry {
  readonly type: SlideType
  readonly title: string
}

export const createRunningOrderActions = ({ change, edit }: Access) => ({
  /** Appends an item and chooses it, unless that would move a service that is on air. */
  addSlide(slide: NewSlide): void {
    edit((state) => ({
      program: [...state.program, alignBibleSlide(withNewId(slide))],
      currentIndex: placeAfterInsertion(state, state.program.length),
      creationDraft: null,
    }))
  },

  /** Appends items from their first page on; the current item stays. */
  addSlides(slides: readonly NewSlide[]): void {
    edit(({ program }) => ({ program: [...program, ...slides.map(withNewId).map(rewindPages)] }))
  },

  insertPlaceholderSlide(type: SlideType, title: string, afterIndex?: number): void {
    edit((state) => {
      const { program } = state
      const index = afterIndex === undefined ? program.length : Math.min(afterIndex + 1, program.length)
      const placeholder = withNewId(createPlaceholderSlide(type, title))
      return {
        program: program.toSpliced(index, 0, placeholder),
        currentIndex: placeAfterInsertion(state, index),
      }
    })
  },

  loadTemplate(entries: readonly TemplateEntry[], replace: boolean): void {
    edit((state) => {
      const kept = replace ? [] : state.program
      const placeholders = entries.map(({ type, title }) => withNewId(createPlaceholderSlide(type, title)))
      const program = [...kept, ...placeholders]
      const first = Math.min(kept.length, program.length - 1)
      return { program, currentIndex: replace ? first : placeAfterInsertion(state, first) }
    })
  },

  renameSlide(id: string, title: string): void {
    edit(({ program }) => ({ program: changeSlide(program, id, (slide) => amend(slide, { title })) }))
  },

  removeSlide(id: string): void {
    edit((state) => {
      const order = removeSlide(state, id)
      return {
        ...order,
        profiles: mapList(state.profiles, (profile) => clearSlideOverride(profile, id)),
      }
    })
  },

  /** Puts a copy right after the item, with the looks the outputs have for it. */
  duplicateSlide(id: string): void {
    edit(({ program, currentIndex, profiles }) => {
      const index = program.findIndex((slide) => slide.id === id)
      if (index < 0) return undefined
      const copy = copySlide(program[index])
      return {
        program: program.toSpliced(index + 1, 0, copy),
        currentIndex: index < currentIndex ? currentIndex + 1 : currentIndex,
        profiles: mapList(profiles, (profile) => copySlideOverride(profile, id, copy.id)),
      }
    })
  },

  /** Lays fields over an item; a field given as undefined is removed. */
  updateSlide(id: string, changes: SlideChanges): void {
    edit((state) => {
      const { program, profiles, mark, films, leftAtEnd } = state
      const before = program.find((slide) => slide.id === id)
      if (!before) return { program }
      const now = keepShownWords(amend(before, { ...changes, id }), before)
      return {
        program: changeSlide(program, id, () => now),
        films: takeSettings(films, mark, before, now, performance.now()),
        profiles: followSectionLooks(profiles, before, now),
        leftAtEnd: isReplaced(before, now) ? leftAtEnd.filter((left) => left !== id) : leftAtEnd,
      }
    })
  },

  moveSlide(fromIndex: number, toIndex: number): void {
    edit((state) => moveSlide(state, fromIndex, toIndex))
  },

  setCurrentIndex(index: number): void {
    change((state) => {
      const { hasViewers, currentIndex, hall } = state
      if (!hasViewers || getHallIndex(state) !== index) return selectSlide(state, index)
      // What people have before them stays as they saw it, also behind a black wall: its points don't begin anew. Only a
      // hidden page doesn't come back there: whoever turns next shows the one after it.
      const isGone = hall?.phase === 'black' && index !== currentIndex && isAtHiddenPage(state.program[index])
      return isGone
        ? { ...selectSlide(state, index), hall: { ...hall, slide: undefined } }
        : { currentIndex: index }
    })
  },

  setDefaultStyle(defaultStyle: SlideStyle): void {
    edit(() => ({ defaultStyle }))
  },

  updateSlideStyle(id: string, style?: PartialSlideStyle | null): void {
    const kept = unlessEmpty(style ?? undefined)
    edit(({ program }) => ({
      program: changeSlide(program, id, (slide) => withoutMissing({ ...slide, style: kept })),
    }))
  },

  batchUpdateTextStyle(text: Partial<TextStyle>): void {
    edit(({ program, selectedSlideIds }) => {
      if (selectedSlideIds.size === 0) return undefined
      return {
        program: mapList(program, (slide) =>
          selectedSlideIds.has(slide.id) ? withTextStyle(slide, text) : slide,
        ),
      }
    })
  },
})

/** New items are chosen, but never in place of one that people see, or that is being edited. */
export function placeAfterInsertion(
  { program, currentIndex, isProjecting, editingSlideId }: ProgramState,
  index: number,
): number {
  if (!(isProjecting || editingSlideId) || !(currentIndex in program)) return index
  return index <= currentIndex ? currentIndex + 1 : currentIndex
}
