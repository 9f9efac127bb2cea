import { check, maxLength, nullish, object, optional, picklist, pipe, regex, string } from 'valibot'
import { type Sentence, told } from '../say'
import { atMost, listOf, text } from './fields'
import { del, get, patch, post, put } from './route'
import { assignments, type PlatformProfile, type ServingPerson } from './teams'

export type Recurrence = 'weekly' | 'biweekly' | 'monthly'

/** One service on one day. A repeating event comes once for each of its days. */
export interface ServiceEvent {
  /** Of a repeating event, each day has one of its own. Whatever is done to one applies to all of them. */
  readonly id: string
  readonly title: string
  readonly description?: string
  /** YYYY-MM-DD */
  readonly event_date: string
  /** HH:mm:ss */
  readonly start_time?: string
  readonly end_time?: string
  readonly location?: string
  readonly recurrence_rule: { readonly type: Recurrence } | null
  readonly roleAssignments: readonly ServingPerson[]
}

/** A day on which somebody can't serve. */
export interface AvailabilityEntry {
  readonly id: string
  readonly user_id: string
  /** YYYY-MM-DD */
  readonly unavailable_date: string
  readonly profiles: PlatformProfile
}

/** Whether a text names a day that a calendar has; who plans for the year 9999 only wants to keep it busy. */
export const isDay = (text: string) =>
  /^(19|20|21)\d\d-\d\d-\d\d$/.test(text) &&
  !Number.isNaN(Date.parse(text)) &&
  new Date(text).toISOString().startsWith(text)

const date = pipe(string(told('date-wrong')), check(isDay, told('date-wrong')))
const time = nullish(pipe(string(), regex(/^([01]\d|2[0-3]):[0-5]\d:[0-5]\d$/, told('time-wrong'))))

/** Both days count. */
const period = { from: date, to: date }

const writtenEvent = {
  title: pipe(text, maxLength(200, told('title-too-long'))),
  description: nullish(atMost(2000)),
  eventDate: date,
  startTime: time,
  endTime: time,
  location: nullish(atMost(200)),
  recurrenceRule: nullish(
    object({ type: picklist(['weekly', 'biweekly', 'monthly'], told('repetition-unknown')) }),
  ),
}

const EVENTS = '/api/spaces/:spaceId/events'
const EVENT = `${EVENTS}/:eventId` as const

/** When a team serves, who is to serve, and who can't. */
export const schedule = {
  events: get(EVENTS, period).answers<{ readonly events: readonly ServiceEvent[] }>(),
  create: post(EVENTS, writtenEvent).answers<{ readonly event: { readonly id: string } }>(),
  change: patch(EVENT, writtenEvent),
  delete: del(EVENT),
  /** Takes whoever is asked, and warns of those who said that they can't. */
  assign: put(`${EVENT}/role-assignments`, { assignments }).answers<{
    readonly warnings: readonly string[]
    /** the same as sentences; earlier platforms have none */
    readonly sentences?: readonly Sentence[]
  }>(),

  unavailable: get('/api/teams/:teamId/availability', period).answers<{
    readonly entries: readonly AvailabilityEntry[]
  }>(),
  /**
   * Replaces the own days of a period; those of other months stay. Earlier programs don't name it: for them it is the one
   * that they looked at last.
   */
  setUnavailable: put('/api/teams/:teamId/members/:userId/availability', {
    dates: listOf(date, 400),
    from: optional(date),
    to: optional(date),
  }),
}
