import type { BackgroundResource } from '../../bridge/records'
import { useProgramStore } from './store'

const mentions = (record: unknown, text: string) =>
  text !== '' && (JSON.stringify(record)?.includes(JSON.stringify(text).slice(1, -1)) ?? false)

/**
 * How many items of the programme at hand show this background, be it behind all of them. One that was opened from a
 * file has its own copy of the picture, and knows by its id where that comes from.
 */
export function countItemsWith({ id, localPath }: Pick<BackgroundResource, 'id' | 'localPath'>): number {
  const { program, defaultStyle } = useProgramStore.getState()
  const isShownBy = (record: unknown) => mentions(record, localPath) || mentions(record, id)
  const isBehindAll = isShownBy(defaultStyle)
  return program.filter((slide) => isShownBy(slide) || (isBehindAll && !slide.style?.background)).length
}

/** Whether the programme can come to show this file without anybody choosing it anew: undoing counts, too. */
export function isFileInUse(path: string): boolean {
  const { program, defaultStyle, profiles, creationDraft } = useProgramStore.getState()
  const { pastStates, futureStates } = useProgramStore.temporal.getState()
  return mentions([program, defaultStyle, profiles, creationDraft, pastStates, futureStates], path)
}
