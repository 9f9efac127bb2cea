import { useEffect, useRef } from 'react'
import { sameJson } from '../../program/plain-data'
import { useProgramStore } from '../../program/store'
import { logFailure, projectCurrent } from '../outputs/on-air'
import { useProjectorStore } from '../outputs/projector-store'
import { useIsProjecting } from '../outputs/use-projector'
import { useDisplayedSlide } from './displayed'

/**
 * With the live switch on, the outputs follow each edit of what the preview shows. Going to another item is no
 * edit: that one waits until the operator projects it.
 */
export function useLiveFollow(): void {
  const isFollowing = useProjectorStore((state) => state.syncEnabled)
  const isProjecting = useIsProjecting()
  const slide = useDisplayedSlide()
  const draft = useProgramStore((state) => state.editingDraft)
  const style = useProgramStore((state) => state.getCurrentStyle())
  const designStyle = useProgramStore((state) => state.getSectionStyleForDesign())
  // An undo also changes the looks of outputs that the preview doesn't show.
  const defaultStyle = useProgramStore((state) => state.defaultStyle)
  const profiles = useProgramStore((state) => state.profiles)
  const seen = useRef<{ slideId?: string; parts: readonly unknown[] }>(undefined)

  useEffect(() => {
    if (!isFollowing || !isProjecting) return
    const before = seen.current
    const now = { slideId: slide?.id, parts: [slide, draft, style, designStyle, defaultStyle, profiles] }
    seen.current = now
    const hasSwitched = before?.slideId !== undefined && before.slideId !== now.slideId
    if (!before || hasSwitched || now.parts.every((part, index) => sameJson(part, before.parts[index])))
      return
    projectCurrent().catch(logFailure)
  }, [isFollowing, isProjecting, slide, draft, style, designStyle, defaultStyle, profiles])
}
