// @vitest-environment happy-dom
import { App } from 'antd'
import dayjs from 'dayjs'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useAuthStore } from '../../../cloud/auth'
import { MemberAvailabilityPanel } from './MemberAvailabilityPanel'

// Tells React that updates are wrapped in act here; without it, it warns about the test
// environment.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.stubGlobal('church', { onEscape: () => () => {} })

/**
 * Both ends belong to the period. Days are written YYYY-MM-DD, so comparing them as text puts them
 * in the order of the calendar.
 */
type Period = { readonly from: string; readonly to: string }

/** The days that the platform keeps, and a line on which answers wait until the test lets them through. */
const platform = vi.hoisted(() => ({ days: new Set<string>(), waiting: [] as (() => void)[], isSlow: false }))
// vitest lifts this above the imports, so the factory can only use what vi.hoisted has made and
// has to import the routes itself.
vi.mock('../../../cloud/ask-platform', async () => {
  const { schedule } = await import('../../../../bridge/platform/schedule')
  // The period asked for last. It stands in where a write doesn't name its own from and to.
  let seen: Period
  const answer = (route: unknown, place: Period, body?: { dates: string[] } & Partial<Period>) => {
    if (route === schedule.unavailable) {
      seen = place
      const own = [...platform.days].filter((day) => day >= place.from && day <= place.to)
      return { entries: own.map((day) => ({ id: day, user_id: 'me', unavailable_date: day, profiles: {} })) }
    }
    if (route !== schedule.setUnavailable || !body) return { members: [] }
    const { from = seen.from, to = seen.to } = body
    // A write replaces its whole period: days in it that aren't sent again are lost, days outside
    // stay. Written under the wrong month, it would wipe that month's marks.
    for (const day of platform.days) if (day >= from && day <= to) platform.days.delete(day)
    for (const day of body.dates) platform.days.add(day)
    return {}
  }
  const askPlatform = async (...question: Parameters<typeof answer>) => {
    // The platform acts at once and only the answer waits, so writes take effect in the order in
    // which they were asked.
    const reply = answer(...question)
    if (platform.isSlow) await new Promise<void>((resolve) => platform.waiting.push(resolve))
    return reply
  }
  const askWithToken = (_token: string, ...question: Parameters<typeof answer>) => askPlatform(...question)
  return { askPlatform, askWithToken, requireToken: async () => 'token' }
})

const month = dayjs().startOf('month')
const day = (months: number, date: number) => month.add(months, 'month').date(date).format('YYYY-MM-DD')

test('on a slow line no marked day is lost, whichever month is on its way', async () => {
  platform.days = new Set([day(0, 5), day(1, 7)])
  useAuthStore.setState({ user: { id: 'me', email: 'me@example.org' } })
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <App>
        <MemberAvailabilityPanel open teamId="choir" onClose={() => {}} />
      </App>,
    ),
  )
  const marked = () =>
    [...document.querySelectorAll('button[aria-pressed=true][data-other-month=false]')].map((button) =>
      Number(button.querySelector('time')?.textContent),
    )
  const click = (date: number) =>
    act(async () =>
      [...document.querySelectorAll<HTMLElement>('button[data-other-month=false]')]
        .find((button) => button.querySelector('time')?.textContent === String(date))
        ?.click(),
    )
  const letThrough = async () => {
    // An answer that gets through may set off another request that waits in turn, so this goes on
    // until none is left.
    while (platform.waiting.length > 0)
      await act(async () => {
        for (const resolve of platform.waiting.splice(0)) resolve()
      })
  }
  expect(marked()).toEqual([5])

  platform.isSlow = true
  const next = document.querySelectorAll<HTMLElement>('.ant-select')[1]
  await act(async () => next.dispatchEvent(new MouseEvent('mousedown', { bubbles: true })))
  // Months count from 0, which makes the number the position in the list of options as well.
  const wanted = month.add(1, 'month').month()
  await act(async () => document.querySelectorAll<HTMLElement>('.ant-select-item-option')[wanted]?.click())
  // The old month stays until the new one is there, and so do its days.
  expect(marked()).toEqual([5])
  // The 9th is marked and unmarked again, the 10th stays: with the 5th from the start that leaves
  // 5 and 10.
  await click(9)
  await click(10)
  await click(9)
  expect(marked()).toEqual([5, 10])
  await letThrough()
  expect(marked()).toEqual([7])
  // Both months have to be right: the late changes went to the old one, and the 7th of the new one
  // has survived them.
  expect([...platform.days].sort()).toEqual([day(0, 5), day(0, 10), day(1, 7)])
  await act(async () => root.unmount())
})
