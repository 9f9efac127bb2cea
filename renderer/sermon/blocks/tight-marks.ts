import { type AnyExtension, Mark, markInputRule, markPasteRule } from '@tiptap/core'

const SIGNS = new Map([
  ['bold', ['**', '__']],
  ['italic', ['*', '_']],
  ['highlight', ['==']],
])

const findBetween = (sign: string, end: string, flags?: string) => {
  const [letter] = sign
  const literal = sign.replaceAll('*', '\\*')
  return new RegExp(
    `(?:^|\\s)(${literal}(?!\\s)([^${letter}]+)(?<!\\s)${literal}(?!\\s+${literal}))${end}`,
    flags,
  )
}

/** Signs with a blank inside them mark no letters, and stay: "2 * 3 * 4", or "God is __ and __" to be filled in. */
export function keepLooseSigns(extension: AnyExtension): AnyExtension {
  const signs = SIGNS.get(extension.name)
  if (!signs || !(extension instanceof Mark)) return extension
  return extension.extend({
    addInputRules() {
      return signs.map((sign) => markInputRule({ find: findBetween(sign, '$'), type: this.type }))
    },
    addPasteRules() {
      return signs.map((sign) => markPasteRule({ find: findBetween(sign, '', 'g'), type: this.type }))
    },
  })
}
