type TextField = HTMLInputElement | HTMLTextAreaElement

interface Moment {
  readonly text: string
  readonly start: number
  readonly end: number
}

/** What a field held, moment by moment, and which of them it holds now. */
interface History {
  readonly moments: Moment[]
  now: number
  /** the next letter belongs to the same step */
  isTyping: boolean
  /** ms of the page's clock */
  changedAt: number
}

/** A rest of this length ends a step. */
const REST_MS = 1000
const MAX_MOMENTS = 200

/** Other kinds don't tell where their cursor is. */
const TEXT_KINDS = ['text', 'search', 'url', 'tel', 'password']

const asTextField = (target: EventTarget | null): TextField | null =>
  target instanceof HTMLTextAreaElement ||
  (target instanceof HTMLInputElement && TEXT_KINDS.includes(target.type))
    ? target
    : null

const readMoment = ({ value, selectionStart, selectionEnd }: TextField): Moment => ({
  text: value,
  start: selectionStart ?? value.length,
  end: selectionEnd ?? value.length,
})

/**
 * Undo and redo keys in a text field work on that field and on nothing else. The browser has one history for all fields
 * of the window, and would go on in another one, be it behind a dialog. Answers how to stop.
 */
export function startFieldUndo(): () => void {
  const histories = new WeakMap<TextField, History>()

  /** Begins anew when something else than typing has changed the text: another item's words are no undo. */
  const historyOf = (field: TextField): History => {
    const known = histories.get(field)
    if (known && known.moments[known.now].text === field.value) return known
    const begun = { moments: [readMoment(field)], now: 0, isTyping: false, changedAt: 0 }
    histories.set(field, begun)
    return begun
  }

  const noteBefore = ({ target, inputType, isComposing }: InputEvent) => {
    const field = asTextField(target)
    if (!field || isComposing) return
    const history = historyOf(field)
    // Back at this moment, the cursor stands where the change began.
    if (!history.isTyping || inputType !== 'insertText') history.moments[history.now] = readMoment(field)
  }

  const note = (field: TextField, inputType: string, data: string | null) => {
    const history = histories.get(field)
    if (!history || history.moments[history.now].text === field.value) return
    const isLetter = inputType === 'insertText' && data !== null && /\S/.test(data)
    const isSameStep = history.isTyping && isLetter && performance.now() - history.changedAt < REST_MS
    if (!isSameStep) history.now++
    history.moments.splice(history.now, Infinity, readMoment(field))
    if (history.moments.length > MAX_MOMENTS) history.now -= history.moments.splice(0, 1).length
    history.isTyping = isLetter
    history.changedAt = performance.now()
  }

  const noteInput = (event: Event) => {
    const field = asTextField(event.target)
    // A word of an input method is one step, when it is whole.
    if (
      !field ||
      !(event instanceof InputEvent) ||
      event.isComposing ||
      event.inputType.startsWith('history')
    )
      return
    note(field, event.inputType, event.data)
  }
  const noteWord = ({ target }: CompositionEvent) => {
    const field = asTextField(target)
    if (field) note(field, 'insertCompositionText', null)
  }

  const takeKey = (event: KeyboardEvent) => {
    const key = event.key.toLowerCase()
    const field = asTextField(event.target)
    const isUndoKey = (event.ctrlKey || event.metaKey) && !event.altKey && (key === 'z' || key === 'y')
    if (!field || !isUndoKey || event.isComposing) return
    event.preventDefault()
    if (field.readOnly || field.disabled) return
    const history = historyOf(field)
    const moment = history.moments[history.now + (key === 'z' && !event.shiftKey ? -1 : 1)]
    if (!moment) return
    history.now = history.moments.indexOf(moment)
    history.isTyping = false
    show(field, moment)
  }

  const stops = [
    listen('beforeinput', noteBefore),
    listen('input', noteInput),
    listen('compositionend', noteWord),
    listen('keydown', takeKey),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

/** As if it had been typed: the page hears of it, and the cursor stands where it stood. */
function show(field: TextField, { text, start, end }: Moment, inputType = 'historyUndo'): void {
  const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value') ?? {}
  set?.call(field, text)
  field.setSelectionRange(start, end)
  field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType }))
}

/** Puts a text into a field as one step, and the cursor with it: the keys for undo take it back. */
export function replaceText(field: TextField, text: string): void {
  const inputType = 'insertReplacementText'
  field.focus()
  field.dispatchEvent(new InputEvent('beforeinput', { bubbles: true, inputType }))
  show(field, { text, start: 0, end: 0 }, inputType)
}

function listen<Name extends keyof WindowEventMap>(
  name: Name,
  listener: (event: WindowEventMap[Name]) => void,
): () => void {
  window.addEventListener(name, listener, true)
  return () => window.removeEventListener(name, listener, true)
}
