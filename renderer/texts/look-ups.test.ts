/*
 * Reads the source of the renderer as text and lists the translation keys that have no Chinese
 * text. `unknownKeys` gathers the namespaces, key prefixes and translator names of a source, then
 * asks `isText` about each key found. It sees only keys written out as literals. The table tries
 * it on small snippets; the last test runs it over the real sources.
 */
import { expect, test } from 'vitest'
import { namespaces, resources } from './resources'

// The types catch a wrong key only where the translator's own type is kept: a default text, a cast or a
// plain function type lets any key pass.
const sources = import.meta.glob<string>(['/renderer/**/*.{ts,tsx}', '!/renderer/**/*.test.*'], {
  query: '?raw',
  import: 'default',
  eager: true,
})

function isText(namespace: string, path: string): boolean {
  const texts: unknown = resources.zh[namespace as keyof typeof resources.zh]
  const found = path.split('.').reduce((group, key) => (group as Record<string, unknown>)?.[key], texts)
  // A path that ends at a group isn't a text: "update" alone is reported, though keys below it
  // exist.
  return typeof found === 'string'
}

const all = (source: string, pattern: RegExp) => [...source.matchAll(pattern)].map((match) => match[1])

function unknownKeys(source: string): string[] {
  const bound = all(source, /(?:useTranslation\(|TFunction<|\bns:)\s*\[?\s*'(\w+)'/g)
  if (source.includes('useTranslation()') || source.includes('i18n.t(')) bound.push('common')
  // A source that names no namespace may use a key from any of them.
  const candidates = bound.length > 0 ? bound : namespaces

  // The empty prefix stays in, so a key written out in full passes even where a `keyPrefix` is
  // used.
  const prefixes = ['', ...all(source, /keyPrefix: '([\w.]+)'/g).map((prefix) => `${prefix}.`)]

  const translators = ['t', ...all(source, /\bt:\s*(\w+)\s*[,}][^\n]*useTranslation/g)].join('|')
  // The lookbehind keeps out names that merely end in a translator's name, such as `split(` and
  // `set(`.
  const keys = all(source, new RegExp(`(?<![\\w$])(?:${translators})\\(\\s*['"]([\\w:.]+)['"]`, 'g'))
  return keys.filter((key) => {
    // "common:cancel" gives the path "cancel" and the namespace "common"; without a colon the
    // namespace is undefined.
    const [path, namespace] = key.split(':').reverse()
    const places = namespace ? [namespace] : candidates
    return !places.some((place) => prefixes.some((prefix) => isText(place, prefix + path)))
  })
}

test.each([
  [
    'a bound screen',
    `const { t } = useTranslation('editor')\n t('widget.title') + t('widget.titel')`,
    ['widget.titel'],
  ],
  ['another namespace', `t('common:cancel') + t('editor:cancel')`, ['editor:cancel']],
  ['a group in place of a text', `useTranslation(); t('update')`, ['update']],
  [
    'a second translator',
    `const { t: say } = useTranslation('sync')\n say('connect') + say('conect')`,
    ['conect'],
  ],
  [
    'a group of texts',
    `const { t } = useTranslation('editor', { keyPrefix: 'widget' })\n t('title') + t('titel')`,
    ['titel'],
  ],
  ['other functions', `test('nothing'); split('x.y'); set('z')`, []],
])('%s', (_name, source, expected) => {
  expect(unknownKeys(source)).toEqual(expected)
})

test('every text that a page asks for exists', () => {
  const unknown = Object.entries(sources).flatMap(([file, source]) =>
    unknownKeys(source).map((key) => `${file}: ${key}`),
  )
  expect(unknown).toEqual([])
})
