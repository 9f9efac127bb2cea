const running = new Set<Promise<unknown>>()

/** Answers the same save, which counts as running until it has ended. */
export function noteSave<T>(save: Promise<T>): Promise<T> {
  running.add(save)
  const forget = () => running.delete(save)
  save.then(forget, forget)
  return save
}

/** Settles when every save that runs now has ended, well or not. */
export const savesToEnd = () => Promise.allSettled(running)
