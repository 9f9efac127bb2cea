import { expect, test } from 'vitest'
import type { Widget, WidgetPosition, WidgetType } from '../../bridge/records/widgets'
import { createDefaultWidget, placeBeside } from './widgets'

const at = (position: WidgetPosition, type: WidgetType = 'clock'): Pick<Widget, 'type' | 'position'> => ({
  type,
  position,
})

test.each<[string, WidgetType, ReturnType<typeof at>[], WidgetPosition]>([
  ['a clock alone', 'clock', [], 'bottom-right'],
  ['a clock beside another', 'clock', [at('bottom-right')], 'bottom-left'],
  ['a clock where a marquee runs below', 'clock', [at('bottom-center', 'marquee')], 'top-left'],
  ['a marquee with a clock in the middle', 'marquee', [at('center')], 'bottom-center'],
  ['a marquee with a clock in its row', 'marquee', [at('bottom-right')], 'top-left'],
  ['a marquee without a free row', 'marquee', [at('bottom-right'), at('top-right')], 'bottom-center'],
])('%s has its own place', (_name, type, others, position) => {
  expect(placeBeside(createDefaultWidget(type)!, others).position).toBe(position)
})
