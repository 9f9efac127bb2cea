/*
 * Checks the wording of the remaining time, the monthly count and which platform addresses friends
 * can reach.
 */
import { expect, test, vi } from 'vitest'
import i18n from '../../texts'
import { canFriendsCome, countThisMonth, formatRemaining } from './invitations'

const now = Date.parse('2026-03-10T12:00:00Z')
const HOUR = 3_600_000

// Hours are rounded down, so 59 minutes read as 0 hours.
test.each([
  [25.5, '1天1小时后过期'],
  [59 / 60, '0小时后过期'],
  [0, '已过期'],
])('a code with %s hours left: %s', (hours, expected) => {
  const expiresAt = new Date(now + hours * HOUR).toISOString()
  expect(formatRemaining(i18n.getFixedT('zh-CN', 'settings'), expiresAt, now)).toBe(expected)
})

test('the month begins at midnight here', () => {
  const made = (...local: [number, number, number, number, number]) => ({
    id: '',
    code: '',
    created_at: new Date(...local).toISOString(),
    expires_at: '',
  })
  // Months count from 0: the first is 28 February, the others lie in March.
  const codes = [made(2026, 1, 28, 23, 59), made(2026, 2, 1, 0, 0), made(2026, 2, 9, 8, 0)]
  expect(countThisMonth(codes, new Date(2026, 2, 10))).toBe(2)
})

// Only the whole name "localhost" is local, not a domain that begins with it.
test.each([
  ['http://127.0.0.1:8456', false],
  ['http://192.168.1.5:8456', true],
  ['https://localhost.church.org', true],
])('friends can come to %s: %s', (platformApiUrl, expected) => {
  vi.stubGlobal('environment', { platformApiUrl })
  expect(canFriendsCome()).toBe(expected)
})
