// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { ProgramDocument } from '../../../bridge/records'
import { DEFAULT_STYLE } from '../../../bridge/records/defaults'
import { sermon } from '../../program/samples.fixture'
import { nameLeftBehind } from './originals'

const sermonWith = (pictures: readonly string[]): ProgramDocument => {
  const pages = pictures.map((imagePath) => ({ projectionType: 'image', imagePath }) as const)
  return {
    program: [sermon('s', pages)],
    defaultStyle: DEFAULT_STYLE,
    profiles: [],
    displayAssignments: {},
  }
}

test('what stays behind is named as people know it, as far as there is room', () => {
  expect(nameLeftBehind(sermonWith(['file:///home/ann/%E6%B4%97%E7%A4%BC%201.jpg', '/ann/100%.jpg']))).toBe(
    '洗礼 1.jpg、100%.jpg',
  )
  const many = Array.from({ length: 60 }, (_, index) => `/ann/${index}.jpg`)
  expect(nameLeftBehind(sermonWith(many))).toMatch(/^0\.jpg、.*、11\.jpg 等60个$/)
})
