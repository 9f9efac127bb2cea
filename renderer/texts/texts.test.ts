// @vitest-environment happy-dom
import { afterEach, beforeAll, describe, expect, test } from 'vitest'
import i18n, { changeLanguage } from '.'
import { resources } from './resources'

interface Tree {
  readonly [key: string]: string | Tree
}

/**
 * Each level adds its key and a dot, so { lock: { title: 'x' } } becomes ['lock.title', 'x'], the
 * form in which a key is looked up. Pairs keep the order of the source.
 */
function flatten(tree: Tree, path = ''): [path: string, text: string][] {
  return Object.entries(tree).flatMap(([key, value]): [string, string][] =>
    typeof value === 'string' ? [[path + key, value]] : flatten(value, `${path}${key}.`),
  )
}

/**
 * Sorted, because word order differs between the languages. Repeats stay in, so a name used twice
 * in one must be used twice in the other.
 */
const placeholders = (text: string) => [...text.matchAll(/{{(\w+)}}/g)].map((match) => match[1]).sort()

describe('the texts', () => {
  const zh = flatten(resources.zh)
  const en = flatten(resources.en)

  test('stand in both languages, in the same order', () => {
    // Chinese needs one plural form, so the English "_one" entries have no partner and are left
    // out.
    const paths = en.map(([path]) => path).filter((path) => !path.endsWith('_one'))
    expect(paths).toEqual(zh.map(([path]) => path))
    expect([...zh, ...en].filter(([, text]) => !text.trim())).toEqual([])
  })

  test('have the same placeholders in both languages', () => {
    const english = new Map(en)
    // A path that English lacks counts as a text without placeholders.
    const differing = zh.filter(
      ([path, text]) => placeholders(text).join() !== placeholders(english.get(path) ?? '').join(),
    )
    expect(differing).toEqual([])
  })

  test('never speak of "1 songs" in English', () => {
    const hasOne = new Set(en.map(([path]) => path))
    // Catches "song(s)" as well as "{{count}} selected songs". Such a text passes if it is a
    // "_one" form or has one beside it.
    const counted = /\(s\)|{{(count|total)}} [a-z ]*s\b/
    const wrong = en.filter(
      ([path, text]) => counted.test(text) && !path.endsWith('_one') && !hasOne.has(`${path}_one`),
    )
    expect(wrong).toEqual([])
    const byNumber = i18n.getFixedT('en', 'editor')
    expect([0, 1, 2].map((count) => byNumber('arrangement.songCount', { count }))).toEqual([
      '0 songs',
      '1 song',
      '2 songs',
    ])
  })
})

describe('a look-up', () => {
  // The language belongs to the shared i18n instance, so each test has to hand it back.
  beforeAll(() => i18n.changeLanguage('zh-CN'))
  afterEach(() => i18n.changeLanguage('zh-CN'))

  test.each([
    ['zh-CN', '你正在编辑 · 讲台，锁定至 9:30'],
    ['en', 'You are editing · 讲台, locked until 9:30'],
    ['zh-TW', '你正在編輯 · 讲台，鎖定至 9:30'],
  ])('in %s', async (language, expected) => {
    await changeLanguage(language)
    expect(i18n.language).toBe(language)
    // The device name keeps its Simplified 讲 in zh-TW, while 锁定 around it becomes 鎖定.
    expect(i18n.t('fileList.lockDescSelf', { device: ' · 讲台', time: '9:30' })).toBe(expected)
  })

  test('shows values as they are, whatever they contain', () => {
    // Markup, a nested look-up and a placeholder in one value: none may be escaped or resolved.
    const title = '<b>$t(cancel)</b> {{section}} & "a"'
    expect(i18n.t('titleBar.resumeInfo', { title, section: 2 })).toBe(`上次进度：${title}（第 2 段）`)
  })

  test('finds a text of another namespace', () => {
    expect(i18n.t('editor:image.countTitle', { count: 1 })).toBe('图片节目（1 张）')
    expect(i18n.t('cancel', { ns: 'common' })).toBe('取消')
  })

  test('takes the caller’s default for a text that is missing, and converts it too', async () => {
    expect(i18n.t('editor:profile.neverWritten', '显示器')).toBe('显示器')
    await changeLanguage('zh-TW')
    expect(i18n.t('editor:profile.neverWritten', '显示器')).toBe('顯示器')
  })

  test('never shows a technical sentence for a group', () => {
    // The cast gets a group past the key types; the answer must be the bare key.
    const group = 'update' as 'cancel'
    expect(i18n.t(group)).toBe('update')
  })
})
