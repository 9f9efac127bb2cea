import { expect, test } from 'vitest'
import type { StyleOverrides } from '../../bridge/records'
import { countItemsWith } from './media-uses'
import { notice, openProgram, output } from './samples.fixture'
import { DEFAULT_STYLE } from './style'

const picture = { id: 'user:image:1', localPath: '/pictures/sky.jpg' }
const sky = { background: { type: 'image', path: picture.localPath } } as const
const sea = { background: { type: 'image', path: '/pictures/sea.jpg' } } as const

test.each<[string, number, typeof sky | typeof sea, StyleOverrides | undefined]>([
  ['behind all but one that has its own', 2, sky, undefined],
  ['behind everything on one output', 3, sea, sky],
  ['behind one item on one output', 1, sea, { slideOverrides: { b: sky } }],
  ['on no output', 0, sea, { slideOverrides: { gone: sky } }],
])('a picture %s counts for %i of three items', (_where, count, defaultStyle, styleOverrides) => {
  openProgram({
    program: [notice('a'), notice('b'), notice('c', { style: sea })],
    defaultStyle: { ...DEFAULT_STYLE, ...defaultStyle },
    profiles: [output('hall', { styleOverrides })],
  })
  expect(countItemsWith(picture)).toBe(count)
})
