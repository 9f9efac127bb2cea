import { create } from 'zustand'
import { getSectionContent, getSectionLabel } from '../../program/sections'
import { useProgramStore } from '../../program/store'

export interface SectionDialog {
  readonly asksFor: 'content' | 'label'
  readonly slideId: string
  readonly sectionIndex: number
  /** what the section had when the dialog opened */
  readonly text: string
}

/** Kept beside the cards: a page turned from a phone must not take away what the operator is typing. */
export const useSectionDialog = create<{ readonly dialog: SectionDialog | null }>(() => ({ dialog: null }))

export function openSectionDialog(
  asksFor: SectionDialog['asksFor'],
  slideId: string,
  sectionIndex: number,
): void {
  const slide = useProgramStore.getState().program.find((candidate) => candidate.id === slideId)
  const section = slide?.type === 'lyrics' ? slide.sections[sectionIndex] : undefined
  if (section === undefined) return
  const text = asksFor === 'content' ? getSectionContent(section) : (getSectionLabel(section) ?? '')
  useSectionDialog.setState({ dialog: { asksFor, slideId, sectionIndex, text } })
}

export const closeSectionDialog = () => useSectionDialog.setState({ dialog: null })
