import type { BackgroundResource, ProjectionProfile, Slide } from '../../bridge/records'
import { getSlideOverride } from './profiles'
import { useProgramStore } from './store'
import { computeEffectiveSlideStyle } from './style'

const mentions = (record: unknown, text: string) =>
  text !== '' && (JSON.stringify(record)?.includes(JSON.stringify(text).slice(1, -1)) ?? false)

/**
 * How many items of the programme at hand show this background, on whichever output and be it behind all of them. One
 * that was opened from a file has its own copy of the picture, and knows by its id where that comes from.
 */
export function countItemsWith({ id, localPath }: Pick<BackgroundResource, 'id' | 'localPath'>): number {
  const { program, defaultStyle, profiles } = useProgramStore.getState()
  const isShownBy = (record: unknown) => mentions(record, localPath) || mentions(record, id)
  const isShownOn = (output: ProjectionProfile | undefined, slide: Slide) =>
    isShownBy(getSlideOverride(output, slide.id)) ||
    isShownBy(computeEffectiveSlideStyle(defaultStyle, slide.style, output, slide.id).background)
  const outputs = [undefined, ...profiles]
  return program.filter((slide) => isShownBy(slide) || outputs.some((output) => isShownOn(output, slide)))
    .length
}

/** Whether the programme can come to show this file without anybody choosing it anew: undoing counts, too. */
export function isFileInUse(path: string): boolean {
  const { program, defaultStyle, profiles, creationDraft } = useProgramStore.getState()
  const { pastStates, futureStates } = useProgramStore.temporal.getState()
  return mentions([program, defaultStyle, profiles, creationDraft, pastStates, futureStates], path)
}
