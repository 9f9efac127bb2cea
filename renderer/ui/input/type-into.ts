import { replaceText } from './field-undo'

/**
 * Puts texts into the fields of a form, by their names, as if somebody had typed them there: the keys for undo take them
 * back like any other words.
 */
export function typeInto(form: HTMLFormElement | null, texts: Readonly<Record<string, string>>): void {
  for (const [name, text] of Object.entries(texts)) {
    const field = form?.elements.namedItem(name)
    const isText = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
    if (isText && field.value !== text) replaceText(field, text)
  }
}
