interface SecondLook {
  /** the item for which it is taken */
  readonly slideId: string
  readonly take: () => void
}

/** Once the current event is over, somebody sees to it that the wall has what the event has changed. */
let awaited: (SecondLook & { readonly timer: ReturnType<typeof setTimeout> }) | undefined

export function lookAgain(look: SecondLook): void {
  forgetSecondLook()
  awaited = { ...look, timer: setTimeout(takeSecondLook, 0) }
}

/** What is shown next has nothing to do with it, and would give way to it again. */
export function forgetSecondLook(): void {
  clearTimeout(awaited?.timer)
  awaited = undefined
}

/** Now, and not only when the event is over. */
export function takeSecondLook(): void {
  const look = awaited
  forgetSecondLook()
  look?.take()
}

export const getAwaitedItem = () => awaited?.slideId
