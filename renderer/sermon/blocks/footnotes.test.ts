// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { bracketFootnotes } from './footnotes'

// A footnote and an endnote, each with its mark in the text and its link before the note. The
// class `sdendnotesym-western` checks that a suffix does no harm. The marks close up to their
// word, while the notes get a space after the bracket.
test('the number of a footnote runs into no word, and into no reference', () => {
  const page = document.createElement('div')
  page.innerHTML = bracketFootnotes(`<html><body>
    <p>God is light<a class="sdfootnoteanc" name="sdfootnote1anc" href="#sdfootnote1sym"><sup>1</sup></a>, says John<a class="sdendnoteanc" href="#sdendnote1sym"><sup>i</sup></a>.</p>
    <div id="sdfootnote1"><p class="sdfootnote"><a class="sdfootnotesym" name="sdfootnote1sym" href="#sdfootnote1anc">1</a>1 John 1:5</p></div>
    <div id="sdendnote1"><p class="sdendnote"><a class="sdendnotesym-western" href="#sdendnote1anc">i</a>The elder</p></div>
  </body></html>`)
  expect([...page.querySelectorAll('p')].map((line) => line.textContent)).toEqual([
    'God is light[1], says John[i].',
    '[1] 1 John 1:5',
    '[i] The elder',
  ])
})
