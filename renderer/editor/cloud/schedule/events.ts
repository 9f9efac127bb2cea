import type { Dayjs } from 'dayjs'
import { askPlatform, pathOf } from '../../../cloud/ask-platform'
import type { PlatformProfile } from '../files/records'
import type { RoleAssignment } from '../team/use-worship-roles'

/** One service as the platform lists it. */
export interface ServiceEvent {
  readonly id: string
  readonly title: string
  readonly description?: string
  /** YYYY-MM-DD */
  readonly event_date: string
  /** HH:mm:ss */
  readonly start_time?: string
  readonly end_time?: string
  readonly location?: string
  readonly recurrence_rule?: { readonly type: Recurrence } | null
  readonly roleAssignments?: readonly (RoleAssignment & { readonly displayName?: string })[]
}

export type Recurrence = 'weekly' | 'biweekly' | 'monthly'

/** A day on which somebody can't serve. */
export interface AvailabilityEntry {
  readonly id: string
  readonly user_id: string
  /** YYYY-MM-DD */
  readonly unavailable_date: string
  readonly profiles?: PlatformProfile
}

export const asDate = (day: Dayjs) => day.format('YYYY-MM-DD')

const period = (from: string, to: string) => `?${new URLSearchParams({ from, to })}`

/** Undefined when nobody is signed in. Both days count. */
export async function loadEvents(spaceId: string, from: string, to: string) {
  const reply = await askPlatform<{ readonly events?: readonly ServiceEvent[] }>(
    pathOf('spaces', spaceId, 'events') + period(from, to),
  )
  return reply && (reply.events ?? [])
}

export async function loadUnavailable(teamId: string, from: string, to: string) {
  const reply = await askPlatform<{ readonly entries?: readonly AvailabilityEntry[] }>(
    pathOf('teams', teamId, 'availability') + period(from, to),
  )
  return reply && (reply.entries ?? [])
}
