/*
 * Converts sample lines both ways through the dictionary, which has to be loaded first: until then
 * both functions return their input.
 */
import { beforeAll, expect, test } from 'vitest'
import { loadCharacters, toSimplified, toTraditional } from './traditional'

beforeAll(loadCharacters)

test.each([
  ['奇异恩典 何等甘甜', '奇異恩典 何等甘甜'],
  ['皇后的头发，发现之后', '皇后的頭髮，發現之後'],
  ['软件和网络', '軟件和網絡'],
  ['内置资源是只读的', '內置資源是只讀的'],
  ['你为我舍什么，还会再干渴', '你為我捨什麼，還會再乾渴'],
  ['约翰福音 3:16', '約翰福音 3:16'],
  ['因为众人在山峰的羊群里面', '因為眾人在山峰的羊群裡面'],
  ['祢的恩典，我赞美祢', '祢的恩典，我讚美祢'],
  ['我跟着你，靠着耶稣离开污秽', '我跟著你，靠著耶穌離開污穢'],
  ['著名的土著', '著名的土著'],
  ['', ''],
])('%s', (simplified, traditional) => {
  expect(toTraditional(simplified)).toBe(traditional)
  // Text that is already Traditional must pass unharmed, 乾渴 and 著名 included.
  expect(toTraditional(traditional)).toBe(traditional)
  expect(toSimplified(traditional)).toBe(simplified)
})
