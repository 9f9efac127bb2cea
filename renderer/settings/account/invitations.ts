import type { TFunction } from 'i18next'
import { buildUrl } from '../../cloud/platform-address'
import type { Profile } from './profile'

/** One code as the platform lists it. */
export interface InvitationCode {
  readonly id: string
  readonly code: string
  /** ISO 8601 */
  readonly created_at: string
  readonly expires_at: string
  /** who has come with it */
  readonly used_by?: string | null
  readonly used_at?: string | null
  readonly profiles?: (Profile & { readonly email?: string | null }) | null
}

const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS

export const hasExpired = ({ expires_at }: InvitationCode, now = Date.now()) => Date.parse(expires_at) < now

/** How long a code is still good for, in words. */
export function formatRemaining(t: TFunction<'settings'>, expiresAt: string, now = Date.now()): string {
  const remaining = Date.parse(expiresAt) - now
  if (remaining <= 0) return t('account.expired')
  const days = Math.floor(remaining / DAY_MS)
  const hours = Math.floor((remaining % DAY_MS) / HOUR_MS)
  return days > 0 ? t('account.expiresInDaysHours', { days, hours }) : t('account.expiresInHours', { hours })
}

/** The codes that still wait for a friend and were made in this month, by the clock of this computer. */
export function countThisMonth(waiting: readonly InvitationCode[], now = new Date()): number {
  const monthBegan = new Date(now.getFullYear(), now.getMonth()).getTime()
  return waiting.filter(({ created_at }) => Date.parse(created_at) >= monthBegan).length
}

/** The platform that comes with the program answers on its own computer only: nobody could come from elsewhere. */
export const canFriendsCome = () => !/^(127\.|localhost$|\[::1\])/.test(new URL(buildUrl('/')).hostname)

/** What goes to the friend. */
export const shareText = (code: string) =>
  `我邀请你使用 Selvane！浏览器中（非微信内）打开，${buildUrl(`/?code=${code}#download`)} ，进行注册下载。`

/** Moments in the lists read the same in every interface language. */
export const formatMoment = (iso: string) => new Date(iso).toLocaleString('zh-CN', { hour12: false })
