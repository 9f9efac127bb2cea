import { afterAll, beforeAll, expect, test } from 'vitest'
import i18n, { changeLanguage } from '.'
import { sayInInterfaceLanguage } from './from-main'
import book from './from-main?raw'

beforeAll(() => changeLanguage('en'))
afterAll(() => changeLanguage('zh-CN'))

test.each([
  ['加载失败: 第 2 项“诗篇”的经文不完整', 'Could not open the file: item 2 “诗篇” is incomplete (verses)'],
  ['保存失败: 磁盘空间不足 (ENOSPC)', 'Could not save: The disk is full (ENOSPC)'],
  [
    '有 4 处内容无法识别，已略过：第 1 项“歌”、第 2 项、样式与投影设置等',
    'Left out, because it couldn’t be read (4): item 1 “歌”, item 2, styles and outputs and others',
  ],
  [
    '加载失败: 样式与投影设置的屏幕配置过多，无法打开',
    'Could not open the file: Too much to open: styles and outputs (outputs)',
  ],
  [
    '无法连接到该地址，请检查 Base URL 和网络',
    'This address can’t be reached. Please check the Base URL and the network',
  ],
  ['正在打包... (3/12)', 'Packing the files (3/12)...'],
  ['正在生成图片（LibreOffice，12 页）...', 'Drawing the pages (LibreOffice, 12)...'],
  ['something new', 'something new'],
])('%s', (chinese, english) => {
  expect(sayInInterfaceLanguage(chinese)).toBe(english)
})

test('the other languages hear it as it was said', async () => {
  await changeLanguage('zh-TW')
  expect(sayInInterfaceLanguage('加载失败: 磁盘空间不足')).toBe('加載失敗: 磁盤空間不足')
  await i18n.changeLanguage('en')
})

test('every sentence is one that the main process says', () => {
  const sources = Object.values(
    import.meta.glob<string>(['/{main,bridge}/**/*.ts', '!/**/*.test.ts'], {
      query: '?raw',
      import: 'default',
      eager: true,
    }),
  ).join('\n')
  const sentences = [...book.matchAll(/^ {2,4}\[?'(.*?\p{Script=Han}.*?)',/gmu)].map(
    ([, sentence]) => sentence,
  )
  expect(sentences.length).toBeGreaterThan(50)
  const parts = sentences.flatMap((sentence) => sentence.split(/\{\w+\}/))
  expect(parts.filter((part) => !sources.includes(part))).toEqual([])
})
