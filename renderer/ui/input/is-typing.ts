/** Whether the focus is where keys write text, so that they must not turn pages or undo the programme. */
export function isTyping(element: Element | null = document.activeElement): boolean {
  return (
    element instanceof HTMLTextAreaElement ||
    element instanceof HTMLInputElement ||
    (element instanceof HTMLElement && element.isContentEditable)
  )
}
