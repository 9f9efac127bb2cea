import type { Recurrence } from '../../bridge/platform/schedule'

const DAY_MS = 24 * 60 * 60 * 1000

// Days are "YYYY-MM-DD" texts, which sort by themselves. They are reckoned in UTC, where every day has 24 hours.
const toMs = (day: string) => Date.parse(`${day}T00:00:00Z`)
const toDay = (ms: number) => new Date(ms).toISOString().slice(0, 10)

export const daysBetween = (from: string, to: string) => Math.round((toMs(to) - toMs(from)) / DAY_MS)
export const addDays = (day: string, count: number) => toDay(toMs(day) + count * DAY_MS)

/** On the same day of a later month, or on that month's last one when it is too short. */
function addMonths(day: string, count: number): string {
  const [year, month, date] = day.split('-').map(Number)
  const lastDate = new Date(Date.UTC(year, month + count, 0)).getUTCDate()
  return toDay(Date.UTC(year, month - 1 + count, Math.min(date, lastDate)))
}

/** The days of a series that lie in a period; both its ends count. */
export function repetitions(
  first: string,
  rule: Recurrence | null,
  { from, to }: { readonly from: string; readonly to: string },
): string[] {
  if (rule === null) return first >= from && first <= to ? [first] : []
  const days: string[] = []
  const nth = (step: number) =>
    rule === 'monthly' ? addMonths(first, step) : addDays(first, step * (rule === 'weekly' ? 7 : 14))
  // Long after its beginning a series isn't counted from there.
  const length = { weekly: 7, biweekly: 14, monthly: 31 }[rule]
  let step = Math.max(0, Math.floor(daysBetween(first, from) / length))
  for (let day = nth(step); day <= to; day = nth(++step)) if (day >= from) days.push(day)
  return days
}
