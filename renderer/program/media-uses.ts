import { useProgramStore } from './store'

const mentions = (record: unknown, path: string) =>
  JSON.stringify(record)?.includes(JSON.stringify(path).slice(1, -1)) ?? false

/** How many items of the programme at hand show this file, be it as the background of all. */
export function countItemsWith(path: string): number {
  const { program, defaultStyle } = useProgramStore.getState()
  const isBehindAll = mentions(defaultStyle, path)
  return program.filter((slide) => mentions(slide, path) || (isBehindAll && !slide.style?.background)).length
}

/** Whether the programme can come to show this file without anybody choosing it anew: undoing counts, too. */
export function isFileInUse(path: string): boolean {
  const { program, defaultStyle, profiles, creationDraft } = useProgramStore.getState()
  const { pastStates, futureStates } = useProgramStore.temporal.getState()
  return mentions([program, defaultStyle, profiles, creationDraft, pastStates, futureStates], path)
}
