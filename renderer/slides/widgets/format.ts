/*
 * Turns a countdown's seconds and a local date into the texts that widgets show. Nothing is kept
 * between calls, so the same input gives the same text.
 */
import type { ClockWidget, CountdownDisplayMode } from '../../../bridge/records/widgets'

const WEEKDAY_ZH = ['星期日', '星期一', '星期二', '星期三', '星期四', '星期五', '星期六'] as const

export function formatTime(seconds: number, mode: CountdownDisplayMode): string {
  // Rounded up, so 0.2 seconds still read as 1 and zero appears only once the time is up; negative
  // values become 0.
  const whole = Math.max(0, Math.ceil(seconds))
  if (mode === 'seconds') return String(whole)
  const minutes = Math.floor(whole / 60)
  // Without hours the minutes run past 59: 3725 seconds give 62:05, where hms gives 01:02:05.
  const parts = mode === 'hms' ? [Math.floor(minutes / 60), minutes % 60, whole % 60] : [minutes, whole % 60]
  return parts.map(twoDigits).join(':')
}

/** Each token is replaced once, in this order, so that "MM" isn't taken for two "M". */
export function formatDate(date: Date, format: string): string {
  const weekday = WEEKDAY_ZH[date.getDay()]
  const tokens: readonly [token: string, value: string][] = [
    ['YYYY', String(date.getFullYear())],
    ['MM', twoDigits(date.getMonth() + 1)],
    ['M', String(date.getMonth() + 1)],
    ['DD', twoDigits(date.getDate())],
    ['D', String(date.getDate())],
    ['dddd', weekday],
    ['dd', weekday.slice(2)],
  ]
  return tokens.reduce((text, [token, value]) => text.replace(token, value), format)
}

export function formatClock(
  date: Date,
  { format, showSeconds }: Pick<ClockWidget, 'format' | 'showSeconds'>,
): string {
  const hours = date.getHours()
  const rest = [date.getMinutes(), ...(showSeconds ? [date.getSeconds()] : [])].map(twoDigits).join(':')
  if (format !== '12h') return `${twoDigits(hours)}:${rest}`
  // Hours 0 and 12 both leave the remainder 0, which has to read as 12.
  return `${hours < 12 ? '上午' : '下午'} ${hours % 12 || 12}:${rest}`
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0')
}
