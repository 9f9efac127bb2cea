import type {
  ClockWidget,
  CountdownWidget,
  DateWidget,
  MarqueeWidget,
  SvgAnimationWidget,
  Widget,
  WidgetPosition,
  WidgetRuntimeState,
  WidgetType,
} from '../../bridge/records/widgets'
import type { SomeFields } from './records'

type WithoutId<T> = T extends unknown ? Omit<T, 'id'> : never

export type NewWidget = WithoutId<Widget>
export type WidgetChanges = SomeFields<Widget>

/** The nine anchors, row by row. */
export const POSITIONS: readonly WidgetPosition[] = [
  'top-left',
  'top-center',
  'top-right',
  'center-left',
  'center',
  'center-right',
  'bottom-left',
  'bottom-center',
  'bottom-right',
]

/** Quick settings of a countdown; the label is the editor text `widget.<key>`. */
export const DURATION_PRESETS = [
  { key: 'countdown1min', seconds: 60 },
  { key: 'countdown3min', seconds: 180 },
  { key: 'countdown5min', seconds: 300 },
  { key: 'countdown10min', seconds: 600 },
  { key: 'countdown15min', seconds: 900 },
  { key: 'countdown30min', seconds: 1800 },
] as const

export const DEFAULT_DATE_FORMAT = 'YYYY年M月D日 dddd'

/** Date patterns with a sample as their label. */
export const FORMAT_PRESETS = [
  { label: '2026年3月8日 星期日', format: DEFAULT_DATE_FORMAT },
  { label: '2026-03-08', format: 'YYYY-MM-DD' },
  { label: '03/08', format: 'MM/DD' },
  { label: '3月8日', format: 'M月D日' },
  { label: '3月8日 星期日', format: 'M月D日 dddd' },
] as const

const COMMON = { position: 'bottom-right', fontSize: 32, color: '#ffffff' } as const

const NEW_WIDGETS: {
  readonly countdown: Omit<CountdownWidget, 'id'>
  readonly clock: Omit<ClockWidget, 'id'>
  readonly 'svg-animation': Omit<SvgAnimationWidget, 'id'>
  readonly marquee: Omit<MarqueeWidget, 'id'>
  readonly date: Omit<DateWidget, 'id'>
} = {
  countdown: {
    ...COMMON,
    type: 'countdown',
    position: 'center',
    fontSize: 72,
    duration: 300,
    displayMode: 'ms',
    showProgressBar: true,
    showEndMessage: false,
    endMessage: '',
  },
  clock: { ...COMMON, type: 'clock', fontSize: 48, format: '24h', showSeconds: true },
  'svg-animation': { ...COMMON, type: 'svg-animation', svgContent: '', width: 120, height: 120 },
  marquee: { ...COMMON, type: 'marquee', position: 'bottom-center', text: '', speed: 60, direction: 'left' },
  date: { ...COMMON, type: 'date', dateFormat: DEFAULT_DATE_FORMAT },
}

/** A new widget with its defaults, still without an id; nothing for a type of another version. */
export function createDefaultWidget(type: WidgetType): NewWidget | undefined {
  return Object.hasOwn(NEW_WIDGETS, type) ? { ...NEW_WIDGETS[type] } : undefined
}

/** The corners without the page's own title come first. */
const PLACES_TO_GO: readonly WidgetPosition[] = ['bottom-right', 'bottom-left', 'top-left', 'top-right']

type Placed = Pick<Widget, 'type' | 'position'>

const rowOf = ({ position }: Placed) => position.split('-')[0]

/** A marquee runs through its whole row. */
const isInTheWay = (one: Placed, other: Placed) =>
  one.type === 'marquee' || other.type === 'marquee'
    ? rowOf(one) === rowOf(other)
    : one.position === other.position

/** A new widget keeps off those that are there; where all corners are taken, it stays at its own place. */
export function placeBeside(widget: NewWidget, others: readonly Placed[]): NewWidget {
  const placed = [widget.position, ...PLACES_TO_GO].map((position) => ({ ...widget, position }))
  return placed.find((at) => !others.some((other) => isInTheWay(at, other))) ?? widget
}

/** A countdown that nobody has touched yet stands at its full duration. */
export function getCountdownState(
  widget: Pick<CountdownWidget, 'duration'>,
  state?: WidgetRuntimeState,
): WidgetRuntimeState {
  return state ?? { isRunning: false, remainingTime: widget.duration }
}
