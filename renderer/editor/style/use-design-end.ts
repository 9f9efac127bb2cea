import { useEffect } from 'react'
import { countPlaces } from '../../program/cursors'
import type { ProgramState } from '../../program/state'
import { useProgramStore } from '../../program/store'

/** Names the item whose section or page is being designed, as long as it has that. */
function findDesigned({ mark, program, currentIndex, designingSectionIndex: index }: ProgramState) {
  const slide = program[currentIndex]
  return slide && index !== null && index < countPlaces(slide) ? `${mark} ${slide.id}` : undefined
}

/** A look that was left in the middle of its design ends with its item: the next one would stand there locked. */
export function useDesignEnd(): void {
  const designed = useProgramStore(findDesigned)
  useEffect(() => {
    if (designed) return useProgramStore.getState().stopDesigningSection
  }, [designed])
}
