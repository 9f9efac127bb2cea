import { create } from 'zustand'
import type { Slide } from '../../../bridge/records/program'
import { changeSlide } from '../../program/items'
import { amend } from '../../program/plain-data'

interface TypedTitle {
  /** the item whose title is being typed in the running order */
  readonly slideId: string | null
  readonly title: string
}

const NONE: TypedTitle = { slideId: null, title: '' }

export const useTypedTitle = create<TypedTitle>(() => NONE)

export const noteTypedTitle = (slideId: string, title: string) => useTypedTitle.setState({ slideId, title })
export const forgetTypedTitle = () => useTypedTitle.setState(NONE)

/** For a save, which takes it as it stands, like a click elsewhere does. */
export function finishTypedTitle(): void {
  if (useTypedTitle.getState().slideId && document.activeElement instanceof HTMLElement)
    document.activeElement.blur()
}

/** The running order as it will be with the title that is just being typed. A blank one is never taken. */
export function withTypedTitle(program: readonly Slide[]): readonly Slide[] {
  const { slideId, title } = useTypedTitle.getState()
  const slide = program.find(({ id }) => id === slideId)
  if (!slide || !title.trim() || title.trim() === slide.title) return program
  return changeSlide(program, slide.id, (renamed) => amend(renamed, { title: title.trim() }))
}
