import { DIALOG } from './key-owner'

/** What was typed into a search is typed again in a moment. */
const SEARCHES = '[type="search"], [role="combobox"], [role="searchbox"]'

/**
 * A click beside a dialog closes it, and often only misses a button. One that somebody has typed into stays: its own
 * buttons and Escape close it. Answers how to stop.
 */
export function startDialogRule(): () => void {
  const typed = new WeakMap<EventTarget, string>()
  const note = ({ target }: Event) => {
    const isWritten = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
    if (isWritten && !target.matches(SEARCHES)) typed.set(target, target.value)
  }
  const keepOpen = (event: MouseEvent) => {
    // The dialog lies in an element as large as the window.
    const around = event.target instanceof Element ? event.target : null
    const dialog = [...(around?.children ?? [])].find((child) => child.matches(DIALOG))
    const fields = [...(dialog?.querySelectorAll<HTMLInputElement>('input, textarea') ?? [])]
    if (fields.some((field) => field.value.trim() && typed.get(field) === field.value))
      event.stopPropagation()
  }
  window.addEventListener('input', note, true)
  window.addEventListener('click', keepOpen, true)
  return () => {
    window.removeEventListener('input', note, true)
    window.removeEventListener('click', keepOpen, true)
  }
}
