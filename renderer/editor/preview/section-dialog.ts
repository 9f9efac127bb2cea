import { create } from 'zustand'
import type { ProgramMark } from '../../../bridge/records'
import { without } from '../../program/plain-data'
import { getSectionContent, getSectionLabel } from '../../program/sections'
import { useProgramStore } from '../../program/store'

export interface SectionDialog {
  readonly asksFor: 'content' | 'label'
  readonly slideId: string
  readonly sectionIndex: number
  /** what the section has, and then what is typed in place of it */
  readonly text: string
}

type Dialogs = Readonly<Record<ProgramMark, SectionDialog>>

/**
 * Kept beside the cards: a page turned from a phone must not take away what the operator is typing. Each belongs to its
 * programme, and is there again with it.
 */
const useDialogs = create<{ readonly dialogs: Dialogs }>(() => ({ dialogs: {} }))

const currentMark = () => useProgramStore.getState().mark

export function useSectionDialog(): SectionDialog | null {
  const mark = useProgramStore((state) => state.mark)
  return useDialogs(({ dialogs }) => dialogs[mark] ?? null)
}

const put = (dialog: SectionDialog) =>
  useDialogs.setState(({ dialogs }) => ({ dialogs: { ...dialogs, [currentMark()]: dialog } }))

export function openSectionDialog(
  asksFor: SectionDialog['asksFor'],
  slideId: string,
  sectionIndex: number,
): void {
  const slide = useProgramStore.getState().program.find((candidate) => candidate.id === slideId)
  const section = slide?.type === 'lyrics' ? slide.sections[sectionIndex] : undefined
  if (section === undefined) return
  const text = asksFor === 'content' ? getSectionContent(section) : (getSectionLabel(section) ?? '')
  put({ asksFor, slideId, sectionIndex, text })
}

export function typeInSectionDialog(text: string): void {
  const dialog = useDialogs.getState().dialogs[currentMark()]
  if (dialog) put({ ...dialog, text })
}

export const closeSectionDialog = () =>
  useDialogs.setState(({ dialogs }) => ({ dialogs: without(dialogs, currentMark()) }))
