// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import i18n from '../../texts'
import { getBaseFileName, getPageFileName, toExternalImagePage } from './picture-files'

// An extension needs at least one character behind the last dot, so "name." stays whole, while
// ".png" leaves nothing and gets the default title.
test.each([
  ['C:\\photos\\a.png', 'a.png', 'a'],
  ['/photos/a.b.png', 'a.b.png', 'a.b'],
  ['/photos/name.', 'name.', 'name.'],
  ['/photos/.png', '.png', '图片节目'],
  ['C:\\photos\\', 'C:\\photos\\', 'C:\\photos\\'],
])('the image %s is called %s and titled %s', async (path, fileName, title) => {
  // The default title is a translated text, so the language has to be set before it is compared.
  await i18n.changeLanguage('zh-CN')
  const page = toExternalImagePage(path, 0)
  expect(getPageFileName(page)).toBe(fileName)
  expect(getBaseFileName(page)).toBe(title)
})

test('an image without a source goes by its address, and none at all by the default title', () => {
  expect(getPageFileName({ ...toExternalImagePage('/cache/b.png', 0), sourcePath: undefined })).toBe('b.png')
  expect(getBaseFileName(undefined)).toBe('图片节目')
})
