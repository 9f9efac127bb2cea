/*
 * Keeps the events that a team plans, the people who are to serve at them and the days on which
 * members can't. Handlers first pass an access check and then query with the id that it gave back.
 * A series is a single row: `repetitions` spreads it over a period when it is read, and `idOfDay`
 * gives its later days ids that `findEvent` takes apart again. Changes, deletions and assignments
 * therefore reach the whole series. The periods that devices looked at last are held in memory
 * only and are gone after a restart.
 */
import { randomUUID } from 'node:crypto'
import { type Response, Router } from 'express'
import type { Role } from '../../bridge/platform/fields'
import type { BodyOf } from '../../bridge/platform/route'
import { isDay, type Recurrence, schedule as rows, type ServiceEvent } from '../../bridge/platform/schedule'
import type { ServingPerson } from '../../bridge/platform/teams'
import { say } from '../../bridge/say'
import { accessSpace, accessTeam, type SpaceAccess, signedInPerson } from '../access'
import { Refusal } from '../http'
import { JsonText } from '../json-text'
import type { Domain, Platform } from '../platform'
import { serve } from '../serve'
import { assignRoles } from '../teams/service-roles'
import { addDays, daysBetween, repetitions } from './repetitions'

/** When a team serves, who is to serve, and who can't. */
const schema = `
  CREATE TABLE IF NOT EXISTS service_events (
    id TEXT PRIMARY KEY,
    space_id TEXT NOT NULL REFERENCES spaces (id) ON DELETE CASCADE,
    title TEXT NOT NULL,
    description TEXT,
    event_date TEXT NOT NULL,
    start_time TEXT,
    end_time TEXT,
    location TEXT,
    recurrence TEXT
  );
  CREATE INDEX IF NOT EXISTS events_by_date ON service_events (space_id, event_date);
  CREATE TABLE IF NOT EXISTS event_service_roles (
    event_id TEXT NOT NULL REFERENCES service_events (id) ON DELETE CASCADE,
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    role_id TEXT NOT NULL,
    place INTEGER NOT NULL,
    PRIMARY KEY (event_id, user_id, role_id)
  );
  CREATE TABLE IF NOT EXISTS unavailable_days (
    id TEXT PRIMARY KEY,
    team_id TEXT NOT NULL,
    user_id TEXT NOT NULL,
    unavailable_date TEXT NOT NULL,
    UNIQUE (team_id, user_id, unavailable_date),
    FOREIGN KEY (team_id, user_id) REFERENCES team_members (team_id, user_id) ON DELETE CASCADE
  );
`

/** A calendar shows some weeks; whoever asks for centuries gets nothing out of it but a busy server. */
const LONGEST_PERIOD_DAYS = 400
/** Letters. A year of a large team takes a tenth of it. */
const LONGEST_ANSWER = 32 * 1024 ** 2
/** So far ahead people are told who can't serve. */
const WARNED_DAYS = 56

/**
 * What `idOfDay` and `findEvent` need of a row. For a series `event_date` is its first day, from
 * which the others are reckoned.
 */
interface EventRow {
  readonly id: string
  readonly recurrence: Recurrence | null
  readonly event_date: string
}

/**
 * The days of a series after its first one are called "id@first day@day". With the first one in it, a change that is
 * sent twice moves the series once.
 */
const idOfDay = ({ id, event_date }: EventRow, day: string) =>
  day === event_date ? id : [id, event_date, day].join('@')

/** The columns of an event as the program writes it. What is left out is empty. */
const columnsOf = (event: BodyOf<typeof rows.create>) => ({
  title: event.title,
  description: event.description ?? null,
  date: event.eventDate,
  start: event.startTime ?? null,
  end: event.endTime ?? null,
  location: event.location ?? null,
  recurrence: event.recurrenceRule?.type ?? null,
})

function routes(platform: Platform): Router {
  const { database } = platform
  const router = Router()

  /** Services are planned by teams; a personal space has none. */
  function accessSchedule(
    response: Response,
    spaceId: string,
    needed: Role,
  ): SpaceAccess & { readonly teamId: string } {
    const space = accessSpace(platform, response, spaceId, needed)
    if (!space.teamId) throw new Refusal(400, say('space-team-only'))
    // The check above narrows only the property, so a new object carries the proven `teamId` in
    // its type.
    return { ...space, teamId: space.teamId }
  }
  /** The event, and the day of it that is meant, with the first one as it was when the day was listed. */
  function findEvent(spaceId: string, eventId: string) {
    // A plain id leaves `first` and `day` undefined, while "e1@2026-06-03@2026-06-10" gives the
    // row e1, the first day as it was listed and the day that is meant.
    const [id, first, day] = eventId.split('@')
    // The space belongs to the condition, so an event of another space is as missing as one that
    // never existed.
    const event = database
      .prepare('SELECT id, recurrence, event_date FROM service_events WHERE id = ? AND space_id = ?')
      .get(id, spaceId) as EventRow | undefined
    // Both texts come from the request and go into date reckoning, where something that is no day
    // would end in an exception instead of a refusal.
    const isMadeUp = [first, day].some((text) => text !== undefined && !isDay(text))
    if (!event || isMadeUp) throw new Refusal(404, say('event-missing'))
    // A plain id means the stored date, which is right for a single event as well as for the first
    // day of a series.
    return { ...event, first: first ?? event.event_date, day: day ?? event.event_date }
  }
  function requirePeriod(period: { readonly from: string; readonly to: string }) {
    if (daysBetween(period.from, period.to) > LONGEST_PERIOD_DAYS)
      throw new Refusal(400, say('period-too-long'))
    return period
  }

  // Lists each day of the period on which an event takes place. Rows are spread into days, written
  // as JSON text at once and only then put in order.
  serve(router, rows.events, ({ params, query }, response) => {
    const space = accessSchedule(response, params.spaceId, 'viewer')
    const period = requirePeriod(query)
    // A series that began long before the period may still reach into it, so its row is fetched
    // whatever its first day, and `repetitions` decides. Events without a start time come last.
    const events = database
      .prepare(
        `SELECT id, title, description, event_date, start_time, end_time, location, recurrence
         FROM service_events
         WHERE space_id = ? AND event_date <= ? AND (event_date >= ? OR recurrence IS NOT NULL)
         ORDER BY start_time IS NULL, start_time, rowid`,
      )
      .all(space.id, period.to, period.from) as (EventRow & Pick<ServiceEvent, 'title'>)[]
    const assigned = database.prepare(
      `SELECT user_id AS userId, role_id AS roleId, display_name AS displayName,
         NOT EXISTS (SELECT 1 FROM team_members WHERE team_id = ? AND user_id = users.id) AS hasLeft
       FROM event_service_roles JOIN users ON users.id = user_id WHERE event_id = ? ORDER BY place`,
    )
    // SQLite gives `hasLeft` as 1 or 0. It becomes true for those who left and is dropped for
    // everybody else.
    const servingAt = (eventId: string) =>
      (assigned.all(space.teamId, eventId) as ServingPerson[]).map(({ hasLeft, ...person }) =>
        hasLeft ? { ...person, hasLeft: true } : person,
      )
    const listed = events.flatMap((row) => {
      // An event with no day in the period drops out here, before its people are looked up.
      const days = repetitions(row.event_date, row.recurrence, period)
      if (days.length === 0) return []
      const { recurrence, ...event } = row
      const filled = Object.entries(event).filter(([, value]) => value !== null)
      // Written once for all days of a series: a large team has a long list of people.
      const roleAssignments = JSON.stringify(servingAt(row.id))
      return days.map((day) => {
        // The order counts: `id` and `event_date` of the row are overwritten with those of the
        // day.
        const ofDay: Omit<ServiceEvent, 'roleAssignments'> = {
          ...(Object.fromEntries(filled) as typeof event),
          id: idOfDay(row, day),
          event_date: day,
          recurrence_rule: recurrence && { type: recurrence },
        }
        // Cuts off the closing brace and appends the finished list, so `{"id":"a"}` becomes
        // `{"id":"a","roleAssignments":[]}`. The comma is right only because `ofDay` has at least
        // its `id`.
        return { day, text: `${JSON.stringify(ofDay).slice(0, -1)},"roleAssignments":${roleAssignments}}` }
      })
    })
    // The list of people counts again for every day of a series, since it is sent with each of
    // them.
    if (listed.reduce((sum, { text }) => sum + text.length, 0) > LONGEST_ANSWER)
      throw new Refusal(400, say('period-too-long'))
    // The sort is stable, so events of the same day keep the query's order by start time.
    const inOrder = listed.sort((one, other) => (one.day < other.day ? -1 : Number(one.day > other.day)))
    const texts = inOrder.map(({ text }, place) => (place === 0 ? text : `,${text}`))
    return new JsonText('{"events":[', ...texts, ']}')
  })

  serve(router, rows.create, ({ params, body }, response) => {
    const space = accessSchedule(response, params.spaceId, 'editor')
    const event = { id: randomUUID(), spaceId: space.id, ...columnsOf(body) }
    // The statement names no columns, so its values follow the order of the table in `schema`, and
    // both have to change together.
    database
      .prepare(
        `INSERT INTO service_events
         VALUES (:id, :spaceId, :title, :description, :date, :start, :end, :location, :recurrence)`,
      )
      .run(event)
    return { event: { id: event.id } }
  })

  serve(router, rows.change, ({ params, body }, response) => {
    const space = accessSchedule(response, params.spaceId, 'editor')
    // `first` comes from the id that was sent, not from the row. With a series from 2026-06-03,
    // the id of 2026-06-10 and the new date 2026-06-11, the first day becomes 2026-06-04. Sent
    // again, the same id gives 2026-06-04 once more, where the stored date would have led to
    // 2026-06-05.
    const { id, recurrence, first, day } = findEvent(space.id, params.eventId)
    const written = columnsOf(body)
    // As long as it repeats as before, all its days move with the one that was moved. Else it begins anew on this one.
    const date =
      written.recurrence === recurrence ? addDays(first, daysBetween(day, written.date)) : written.date
    // Every column is written, so a field that the request leaves out is emptied and doesn't keep
    // its old value. `date` stands after `written` below and replaces the day that was sent.
    database
      .prepare(
        `UPDATE service_events SET title = :title, description = :description, event_date = :date,
         start_time = :start, end_time = :end, location = :location, recurrence = :recurrence WHERE id = :id`,
      )
      .run({ id, ...written, date })
    return {}
  })

  serve(router, rows.delete, ({ params }, response) => {
    const space = accessSchedule(response, params.spaceId, 'editor')
    // The id of any day leads to the one row, so the whole series goes, not just that day.
    database.prepare('DELETE FROM service_events WHERE id = ?').run(findEvent(space.id, params.eventId).id)
    return {}
  })

  serve(router, rows.assign, ({ params, body: { assignments } }, response) => {
    const space = accessSchedule(response, params.spaceId, 'editor')
    const event = findEvent(space.id, params.eventId)
    // Has to come before the query for absent people, which reads the assignments from the table.
    // Warnings only go into the answer and undo nothing.
    assignRoles(platform, space, { type: 'event', id: event.id }, assignments)
    // Counts from the day that was meant, not from the beginning of the series. A weekly event
    // looked at on 2026-03-15 is checked up to 2026-05-10, which makes nine days.
    const from = event.day
    const days = repetitions(event.event_date, event.recurrence, { from, to: addDays(from, WARNED_DAYS) })
    // Somebody with two roles at an event has two rows there; DISTINCT names them once for each
    // day.
    const absent = database.prepare(
      `SELECT DISTINCT display_name FROM event_service_roles
       JOIN unavailable_days USING (user_id) JOIN users ON users.id = user_id
       WHERE event_id = ? AND team_id = ? AND unavailable_date = ? ORDER BY place`,
    )
    const warnings = days.flatMap((day) =>
      absent
        .pluck()
        .all(event.id, space.teamId, day)
        .map((name) => say('person-absent', { name: String(name), day })),
    )
    // The same warnings go out as finished texts and as sentences that can still be put into
    // another language.
    return { warnings: warnings.map(({ message }) => message), sentences: warnings.map(({ said }) => said) }
  })

  /** The last period that somebody looked at on a device: the days that an earlier program sends belong to it. */
  const periods = new Map<string, { readonly from: string; readonly to: string }>()
  // With the device in the key, two devices of one person don't overwrite each other's period.
  const calendarOf = (teamId: string, response: Response) => `${teamId} ${signedInPerson(response).deviceId}`

  // Reading has an effect here: the period is remembered, and `setUnavailable` falls back on it.
  serve(router, rows.unavailable, ({ params, query }, response) => {
    const team = accessTeam(platform, response, params.teamId, 'viewer')
    const { from, to } = requirePeriod(query)
    // A single day is looked up for an event and says nothing about a calendar.
    if (from !== to) periods.set(calendarOf(team.id, response), { from, to })
    const entries = database
      .prepare(
        `SELECT unavailable_days.id, user_id, unavailable_date, display_name FROM unavailable_days
         JOIN users ON users.id = user_id
         WHERE team_id = ? AND unavailable_date BETWEEN ? AND ? ORDER BY unavailable_date, display_name`,
      )
      .all(team.id, from, to) as {
      id: string
      user_id: string
      unavailable_date: string
      display_name: string
    }[]
    return {
      entries: entries.map(({ display_name, ...entry }) => ({ ...entry, profiles: { display_name } })),
    }
  })

  // Replaces a person's days within one period: those that stand there are deleted, then the sent
  // ones are added.
  serve(router, rows.setUnavailable, ({ params, body: { dates, ...named } }, response) => {
    const team = accessTeam(platform, response, params.teamId, 'viewer')
    const { userId } = signedInPerson(response)
    // The role of a viewer is enough above because nobody, not even an owner, gets past this line
    // with another person's id.
    if (params.userId !== userId) throw new Refusal(403, say('own-days-only'))
    const sorted = [...dates].sort()
    const seen = periods.get(calendarOf(team.id, response))
    // The request's own period counts if it names both ends, else the one last seen on this
    // device, else the span of the dates. Sent alone, 2026-04-20 and 2026-04-05 replace what lies
    // from the 5th to the 20th.
    const { from = sorted[0], to = sorted.at(-1) } = named.from && named.to ? named : (seen ?? {})
    // In one transaction, so that a failure while adding brings back the days that were deleted.
    database.transaction(() => {
      database
        .prepare(
          `DELETE FROM unavailable_days
           WHERE team_id = ? AND user_id = ? AND unavailable_date BETWEEN ? AND ?`,
        )
        .run(team.id, userId, from ?? '', to ?? '')
      // A date outside the period wasn't deleted and may be there already, and a date may be sent
      // twice. The UNIQUE constraint makes the statement pass over both.
      const add = database.prepare('INSERT OR IGNORE INTO unavailable_days VALUES (?, ?, ?, ?)')
      for (const date of dates) add.run(randomUUID(), team.id, userId, date)
    })()
    return {}
  })

  return router
}

/**
 * There are no open routes, since every handler here depends on knowing who asks.
 */
export const schedule: Domain = {
  schema,
  sums: [
    { table: 'service_events', of: ['space_id'], most: 20_000 },
    { table: 'unavailable_days', of: ['team_id', 'user_id'], most: 10_000 },
  ],
  routes,
}
