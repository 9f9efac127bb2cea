import {
  CalendarOutlined,
  ClockCircleOutlined,
  FieldTimeOutlined,
  PlayCircleOutlined,
  SwapOutlined,
} from '@ant-design/icons'
import type { ReactNode } from 'react'
import type { WidgetType } from '../../bridge/records'

export { DURATION_PRESETS, FORMAT_PRESETS, POSITIONS } from './widgets'

/** In the order of the menu that adds a widget. */
export const WIDGET_TYPE_ICONS: Readonly<Record<WidgetType, ReactNode>> = {
  countdown: <FieldTimeOutlined aria-hidden />,
  clock: <ClockCircleOutlined aria-hidden />,
  'svg-animation': <PlayCircleOutlined aria-hidden />,
  marquee: <SwapOutlined aria-hidden />,
  date: <CalendarOutlined aria-hidden />,
}

/** The label of a type is the editor text `widget.<value>`. */
export const WIDGET_TYPE_KEYS = {
  countdown: 'typeCountdown',
  clock: 'typeClock',
  'svg-animation': 'typeSvgAnimation',
  marquee: 'typeMarquee',
  date: 'typeDate',
} as const satisfies Record<WidgetType, string>
