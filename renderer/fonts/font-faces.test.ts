// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { writeFontFaces } from './font-faces'

// A rule that already has a file URL stays as it is. Bare paths become quoted file URLs, in which
// a blank turns into %20 while brackets are kept.
test.each([
  ['an imported font', "src: url('file:///home/ann/a.ttf');", "url('file:///home/ann/a.ttf')"],
  [
    'a downloaded font',
    'src: url(/home/ann/a.woff2) format("woff2");',
    'url("file:////home/ann/a.woff2") format',
  ],
  [
    'a downloaded font on Windows',
    'src: url(C:/a.woff2) format("woff2");',
    'url("file:///C:/a.woff2") format',
  ],
  [
    'a folder with brackets and blanks',
    'src: url(/home/Ann (work)/a.woff2) format("woff2");',
    'url("file:////home/Ann%20(work)/a.woff2") format',
  ],
])('the file of %s is found', (_name, rule, expected) => {
  writeFontFaces(`@font-face { font-family: 'A'; ${rule} }`)
  // The rows share one page, and the style element is found again by its id instead of being added
  // anew.
  expect(document.querySelectorAll('#custom-font-faces')).toHaveLength(1)
  expect(document.querySelector('#custom-font-faces')?.textContent).toContain(expected)
})
