/**
 * LibreOffice raises a footnote's number and leads it to its note. As plain text it would run into the words: "light1",
 * and "11 John 1:5". It comes in brackets, as Word gives it.
 */
export function bracketFootnotes(html: string): string {
  if (!/sd(?:foot|end)note/.test(html)) return html
  const page = new DOMParser().parseFromString(html, 'text/html')
  for (const link of page.querySelectorAll('a[class^="sdfootnote"], a[class^="sdendnote"]')) {
    const number = link.textContent?.trim()
    // The link before the note leads back to the text.
    link.textContent = link.className.includes('sym') ? `[${number}] ` : `[${number}]`
  }
  return page.body.innerHTML
}
