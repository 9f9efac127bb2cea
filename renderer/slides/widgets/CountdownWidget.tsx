/*
 * Draws a countdown as time or end message, with an optional bar below. The widget's duration and
 * the runtime state are first merged into one state, from which the hook derives the seconds left.
 * That number alone then decides the text, the colour and the length of the bar.
 */
import { useMemo } from 'react'
import type { CountdownWidget, WidgetRuntimeState } from '../../../bridge/records/widgets'
import { getCountdownState } from '../../program/widgets'
import { formatTime } from './format'
import { useRemainingTime } from './use-remaining-time'

const FINISHED = '#52c41a'
const URGENT = '#ff4d4f'

interface CountdownProps {
  readonly widget: CountdownWidget
  readonly state?: WidgetRuntimeState
}

export function CountdownWidgetRenderer({ widget, state }: CountdownProps) {
  const { duration, displayMode, showProgressBar, showEndMessage, endMessage } = widget
  const { fontSize = 72, color = '#ffffff' } = widget
  const runtimeState = useMemo(() => getCountdownState({ duration }, state), [duration, state])
  const remaining = useRemainingTime(runtimeState)
  const isFinished = remaining <= 0
  // Finished is asked first, because 0 is also at most 10: 11 keeps the widget's colour, 10 turns
  // urgent, 0 turns finished.
  const timeColor = isFinished ? FINISHED : remaining <= 10 ? URGENT : color
  return (
    <div className="widget-countdown">
      {isFinished && showEndMessage && endMessage ? (
        <div className="widget-countdown-end" style={{ fontSize: fontSize / 2, color }}>
          {endMessage}
        </div>
      ) : (
        <div className="widget-countdown-time" style={{ fontSize, color: timeColor }}>
          {formatTime(remaining, displayMode)}
        </div>
      )}
      {showProgressBar && (
        <div className="widget-countdown-track">
          <div
            className="widget-countdown-bar"
            style={{ transform: `scaleX(${shareLeft(remaining, duration)})`, backgroundColor: timeColor }}
          />
        </div>
      )}
    </div>
  )
}

/**
 * A duration of 0 would give 0 / 0, which is no valid scale, so the bar stays full. With 30 of 120
 * left it is 0.25.
 */
function shareLeft(remaining: number, duration: number): number {
  return duration ? remaining / duration : 1
}
