import { expect, test } from 'vitest'
import { groupLists } from './numbered-lines'

/** Lists in brackets, each line with its number set apart. */
const describeGroups = (text: string) =>
  groupLists(text)
    .map(({ lines, numberWidth }) => {
      const words = lines.map(({ number, text }) => (number ? `${number}|${text}` : text)).join('/')
      return numberWidth ? `[${words}]` : words
    })
    .join('/')

test.each([
  ['1. 祷告会\n2. 爱筵', '[1. |祷告会/2. |爱筵]'],
  ['欢迎\n1、祷告会\n2、爱筵\n3、诗班\n愿神赐福', '欢迎/[1、|祷告会/2、|爱筵/3、|诗班]/愿神赐福'],
  ['（9）甲\n（10）乙', '[（9）|甲/（10）|乙]'],
  ['一、甲\n二、乙', '[一、|甲/二、|乙]'],
  ['① 甲\n② 乙', '[① |甲/② |乙]'],
  // A line below a number belongs to it, also below the last one.
  ['1. 祷告会\n副堂\n2. 爱筵\n二楼\n\n平安', '[1. |祷告会/副堂/2. |爱筵/二楼]//平安'],
  ['1. 甲\n2. 乙\n1. 丙\n2. 丁', '[1. |甲/2. |乙]/[1. |丙/2. |丁]'],
  ['欢迎\n• 祷告会\n• 爱筵', '欢迎/[• |祷告会/• |爱筵]'],
  ['- 祷告会\n  周三\n- 爱筵', '[- |祷告会/  周三/- |爱筵]'],
  ['-祷告会\n-爱筵', '[-|祷告会/-|爱筵]'],
  ['上午\n• 甲\n• 乙\n\n下午\n• 丙\n• 丁', '上午/[• |甲/• |乙]//下午/[• |丙/• |丁]'],
  ['1. 祷告会\n- 副堂\n- 七点\n2. 爱筵', '[1. |祷告会/- 副堂/- 七点/2. |爱筵]'],
  // Degrees, verses between strokes, and the one who said something.
  ['-5 度\n-3 度', '-5 度/-3 度'],
  ['- 敬拜 -\n- 赞美 -', '- 敬拜 -/- 赞美 -'],
  ['神爱世人\n- 约翰福音 3:16', '神爱世人/- 约翰福音 3:16'],
  // One number is no list, and neither are sums, times, dates or numbers that don't count on.
  ['1. 祷告会\n爱筵', '1. 祷告会/爱筵'],
  ['3.5 元\n4.5 元', '3.5 元/4.5 元'],
  ['7:30 早堂\n8:30 午堂', '7:30 早堂/8:30 午堂'],
  ['9. 早堂\n11. 午堂', '9. 早堂/11. 午堂'],
  ['', ''],
])('%j', (text, expected) => {
  expect(describeGroups(text)).toBe(expected)
})
