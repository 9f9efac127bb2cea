/**
 * The digits typed for a jump ("12", Enter). One buffer for the whole window: whoever listens to keys
 * shows the same number, and Escape empties it wherever the focus is.
 */
export const NUMBER_INPUT_TIMEOUT = 15_000
const MAX_DIGITS = 3

let globalNumberBuffer = ''
let globalTimeoutId: ReturnType<typeof setTimeout> | undefined
const numberBufferListeners = new Set<(buffer: string) => void>()

export const getGlobalNumberBuffer = () => globalNumberBuffer

export function setGlobalNumberBuffer(buffer: string): void {
  globalNumberBuffer = buffer
  for (const listener of numberBufferListeners) listener(buffer)
}

/** Keeps the last three digits; they are forgotten 15 seconds after the last one. */
export function appendDigitToBuffer(digit: string): void {
  setGlobalNumberBuffer((globalNumberBuffer + digit).slice(-MAX_DIGITS))
  clearTimeout(globalTimeoutId)
  globalTimeoutId = setTimeout(() => setGlobalNumberBuffer(''), NUMBER_INPUT_TIMEOUT)
}

export function clearGlobalNumberBuffer(): void {
  clearTimeout(globalTimeoutId)
  setGlobalNumberBuffer('')
}

export function onNumberBufferChanged(listener: (buffer: string) => void): () => void {
  numberBufferListeners.add(listener)
  return () => numberBufferListeners.delete(listener)
}
