const CONTROL = [
  'button, a, label, summary, input:is([type="checkbox"], [type="radio"])',
  '[role="button"], [role="tab"], [role="switch"], [role="menuitem"], [role="option"], .ant-select',
].join()

/** A button with nothing but a picture tells by its name what it does now. */
const STATES = ['aria-label', 'aria-pressed', 'aria-expanded', 'aria-checked', 'aria-selected']

/** Whoever needs longer has seen what the first click did, and means the second one. */
const LONGEST_MS = 400

interface Pressed {
  readonly control: Element | null
  /** what it said before it was pressed */
  readonly face: string
}

function look({ target }: Event): Pressed {
  const control = target instanceof Element ? target.closest(CONTROL) : null
  // A list tells by the field in it whether it is open.
  const speaker = control?.querySelector('[role="combobox"]') ?? control
  const states = STATES.map((name) => speaker?.getAttribute(name))
  const isTicked = control instanceof HTMLInputElement && control.checked
  return { control, face: JSON.stringify([control?.textContent, isTicked, ...states]) }
}

/**
 * Many people click everything twice. When the first click has turned "project" into "close", or put another button in
 * its place, the second one isn't meant for that. Buttons that stay as they are can be clicked as fast as one likes.
 * Answers how to stop.
 */
export function startDoubleClickRule(): () => void {
  let first: (Pressed & { readonly time: number }) | undefined
  const watch = (event: MouseEvent) => {
    const { type, detail, timeStamp: time } = event
    if (type === 'mousedown' && detail === 1) first = { ...look(event), time }
    if (detail !== 2 || !first || time - first.time > LONGEST_MS) return
    const now = look(event)
    if (now.control === first.control && now.face === first.face) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  // Some controls act when they are pressed, others when they are let go.
  window.addEventListener('mousedown', watch, true)
  window.addEventListener('click', watch, true)
  return () => {
    window.removeEventListener('mousedown', watch, true)
    window.removeEventListener('click', watch, true)
  }
}
