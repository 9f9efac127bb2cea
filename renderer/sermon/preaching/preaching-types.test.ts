/*
 * Keeps the catalogue's texts within the room that the cards and the guide give them. The texts of
 * a type are measured in characters against a range whose two ends both still fit, and tags don't
 * count where a text may have them. The last test covers the lookup by key and the number of the
 * ten steps.
 */
import { expect, test } from 'vitest'
import { getPreachingTypeInfo, PREACHING_TYPE_INFO, TEN_STEP_EXPOSITION } from './preaching-types'

const textOf = (html: string) => html.replace(/<[^>]*>/g, '')

/** Too long, and a card of the chooser or a line of the guide breaks; too short, and it says nothing. */
const lengths = {
  description: [23, 33],
  explain: [27, 47],
  feature: [24, 41],
  pro: [23, 38],
  con: [20, 41],
  tip: [54, 62],
  templateIntro: [47, 66],
} as const

test.each(PREACHING_TYPE_INFO.map((info) => [info.name, info] as const))(
  '%s fits the guide and the chooser',
  (_name, info) => {
    // All misfits of a type are gathered first, so that one run names each of them: a description
    // of 35 characters is reported as "35 for 23,33" with its text.
    const misfits = [
      ...Object.entries(lengths).map(([field, range]) => ({
        text: textOf(info[field as keyof typeof lengths]),
        range,
      })),
      ...info.sections.flatMap(({ title, guide, content }) => [
        { text: title, range: [4, 15] },
        { text: guide, range: [13, 35] },
        { text: content, range: [35, 76] },
      ]),
    ].filter(({ text, range: [least, most] }) => text.length < least || text.length > most)
    expect(misfits.map(({ text, range }) => `${text.length} for ${range}: ${text}`)).toEqual([])
    // One strong phrase and no other tag, since the guide puts this text in as HTML.
    expect(info.templateIntro.match(/<[^>]*>/g)).toEqual(['<strong>', '</strong>'])
    for (const { placeholder } of info.sections) {
      expect(placeholder.split('\n').length).toBeGreaterThanOrEqual(3)
      expect(placeholder.split('\n').length).toBeLessThanOrEqual(16)
    }
  },
)

test('a type is found by its exact key only', () => {
  expect(getPreachingTypeInfo('life-situation')?.name).toBe('应用讲道')
  expect(getPreachingTypeInfo('Expository')).toBeUndefined()
  expect(TEN_STEP_EXPOSITION.steps).toHaveLength(10)
})
