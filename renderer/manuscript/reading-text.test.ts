/*
 * Gives small Markdown manuscripts to writeReadingText and compares the whole text that comes
 * back, so line breaks and the marks before a line count as much as the words.
 */
import { expect, test } from 'vitest'
import { writeReadingText } from './reading-text'

// One backslash at the end of a line is a line break and goes; two are an escaped backslash, of
// which one stays. Words like “# 一” get their backslash back from `protect`, or they would read as
// a heading.
test.each([
  ['escaped signs', '2 \\* 3 \\_ 4 \\<5', '2 * 3 _ 4 <5'],
  ['emphasis, also where it needs help', '神**爱**世人 a&#8203;**“b”**&#8203;c', '神爱世人 a“b”c'],
  ['a bare star', '5*3=15', '5*3=15'],
  ['blanks to fill in', '因为__爱__', '因为__爱__'],
  ['code and an entity', '`a*b` &amp;', 'a*b &'],
  ['lines begun anew', '光\\\n盐\\\\', '光\n盐\\'],
  ['pictures', '![灯 \\*](%E8%AE%B2.png) ![](a.png)', '灯 * …'],
  [
    'links',
    '[讲章](https://a.example/%E8) <https://b.example/%E8>',
    '讲章 (https://a.example/%E8) https://b.example/%E8',
  ],
  ['headings', '#### 一 \\#', '#### 一 #'],
  ['quotations with lists', '> 约 3:16\n>\n> 16\\. 神\n> - 爱', '> 约 3:16\n> \n> 16. 神\n> • 爱'],
  ['points, also inside others', '- 一\n  * 二', '- 一\n- 二'],
  ['words that begin like a mark', '\\# 一\n\\- 二\n\\\\ 三\n\\---', '\\# 一\n\\- 二\n\\\\ 三\n\\---'],
  ['a table', '| 甲 | a\\|b |\n| --- | :-: |\n| 丙 | |', '甲 | a|b\n丙 |'],
  ['words between sharp brackets', '<停一下> <a@example.org>', '<停一下> a@example.org'],
])('somebody who reads a manuscript finds the words of %s', (_name, markdown, words) => {
  expect(writeReadingText(markdown)).toBe(words)
})
