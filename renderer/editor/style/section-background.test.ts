/*
 * Checks how a section gets a background of its own when it is toned, and how it returns to that
 * of its item.
 */
import { expect, test } from 'vitest'
import type { BackgroundConfig, PartialSlideStyle } from '../../../bridge/records/style'
import { adjustBackground, withInheritedBackground } from './section-background'

const item: BackgroundConfig = {
  type: 'image',
  path: 'sky.jpg',
  resourceId: 'r',
  overlay: 20,
  overlayColor: '#ff0000',
  glass: true,
}
const own = { background: { type: 'video', path: 'sea.mp4', resourceId: 's' } } as const

// The inherited picture also loses its resourceId and overlayColor, and brightness is filled in
// with 100. toStrictEqual demands that unset fields are absent, not undefined.
test.each<[string, PartialSlideStyle | undefined, BackgroundConfig]>([
  [
    'takes the picture over from its item, without the glass',
    { text: { fontSize: 60 } },
    { type: 'image', path: 'sky.jpg', overlay: 20, blur: 5, brightness: 100 },
  ],
  ['keeps its own picture', own, { ...own.background, blur: 5 }],
])('a section toned for itself %s', (_name, style, background) => {
  expect(adjustBackground(style, item, { blur: 5 })).toStrictEqual({ ...style, background })
})

test('a section with nothing of its own but a background has no style after that', () => {
  // An empty object would still count as a style of its own, hence undefined.
  expect(withInheritedBackground(own)).toBeUndefined()
  expect(withInheritedBackground({ ...own, text: { fontSize: 60 } })).toStrictEqual({
    text: { fontSize: 60 },
  })
})
