export type WidgetType = 'countdown' | 'clock' | 'svg-animation' | 'marquee' | 'date'

export type WidgetPosition =
  | 'top-left'
  | 'top-center'
  | 'top-right'
  | 'center-left'
  | 'center'
  | 'center-right'
  | 'bottom-left'
  | 'bottom-center'
  | 'bottom-right'

interface WidgetBase {
  readonly id: string
  readonly position: WidgetPosition
  /** shift from the anchor in canvas px, right and down positive */
  readonly offsetX?: number
  readonly offsetY?: number
  readonly width?: number
  readonly height?: number
  /** percent */
  readonly opacity?: number
  readonly fontSize?: number
  readonly color?: string
}

export type CountdownDisplayMode = 'hms' | 'ms' | 'seconds'

export interface CountdownWidget extends WidgetBase {
  readonly type: 'countdown'
  /** seconds */
  readonly duration: number
  readonly displayMode: CountdownDisplayMode
  readonly showProgressBar: boolean
  readonly showEndMessage: boolean
  readonly endMessage: string
}

export interface ClockWidget extends WidgetBase {
  readonly type: 'clock'
  readonly format: '24h' | '12h'
  readonly showSeconds: boolean
}

export interface SvgAnimationWidget extends WidgetBase {
  readonly type: 'svg-animation'
  /** as pasted by the operator, scripts and all: it is only ever drawn as a picture */
  readonly svgContent: string
}

export interface MarqueeWidget extends WidgetBase {
  readonly type: 'marquee'
  readonly text: string
  /** canvas px per second */
  readonly speed?: number
  readonly direction?: 'left' | 'right'
}

export interface DateWidget extends WidgetBase {
  readonly type: 'date'
  readonly dateFormat?: string
}

/** An overlay drawn above the page content on every output. */
export type Widget = CountdownWidget | ClockWidget | SvgAnimationWidget | MarqueeWidget | DateWidget

/** The live state of a countdown at the moment the operator last set it; outputs tick on by themselves. */
export interface WidgetRuntimeState {
  readonly isRunning: boolean
  /** seconds */
  readonly remainingTime: number
}

/** A countdown that the operator has started. */
export interface RunningCountdown {
  readonly widgetId: string
  readonly state: WidgetRuntimeState
  /** by this computer's clock, in milliseconds since 1970 */
  readonly startedAt: number
}

export type WidgetStates = Readonly<Record<string, WidgetRuntimeState>>
