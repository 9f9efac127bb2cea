/**
 * Runs in the page. A dialog grows out of the place that was clicked last: a click that comes in its first moment goes
 * down on a button and up beside it. In stories what pops up is in its place at once.
 */
export function keepPopupsStill(): void {
  const rules = new CSSStyleSheet()
  rules.replaceSync(
    '.ant-modal, .ant-popover, .ant-dropdown, .ant-select-dropdown { transform: none !important }',
  )
  document.adoptedStyleSheets = [rules]
}
