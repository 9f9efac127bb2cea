import { useEffect } from 'react'

/** Dialogs whose save is meant for the programme at hand. */
const holders = new Set<symbol>()
const waiting: (() => void)[] = []

/** While a dialog that saves is open, the programme at hand stays: the next one, a phone's for instance, waits for it. */
export function useHeldProgram(isOpen = true): void {
  useEffect(() => {
    if (!isOpen) return
    const holder = Symbol()
    holders.add(holder)
    return () => {
      holders.delete(holder)
      if (holders.size > 0) return
      for (const goOn of waiting.splice(0)) goOn()
    }
  }, [isOpen])
}

export const isProgramHeld = () => holders.size > 0

export const untilProgramIsFree = () => new Promise<void>((goOn) => waiting.push(goOn))
