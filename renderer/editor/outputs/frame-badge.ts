import type { ProgramState } from '../../program/state'

/** "2/5" while the current item is Scripture that needs several screens on this output. */
export function getFrameBadge(
  { program, currentIndex }: Pick<ProgramState, 'program' | 'currentIndex'>,
  outputId: string,
): string | undefined {
  const slide = program[currentIndex]
  const screens = slide?.type === 'bible' ? slide.framesByProfile?.[outputId] : undefined
  if (!screens || screens.frames.length < 2) return undefined
  return `${(screens.currentFrame ?? 0) + 1}/${screens.frames.length}`
}
