import { randomUUID } from 'node:crypto'
import { Router } from 'express'
import { accessSpace, accessTeam, type Role, type SpaceAccess, signedInPerson } from '../access'
import { Refusal, requiredText } from '../http'
import type { Domain, Platform } from '../platform'
import { readAssignments } from '../teams/service-roles'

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

const DATE = /^\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])$/
const TIME = /^([01]\d|2[0-3]):[0-5]\d:[0-5]\d$/
const RECURRENCES = ['weekly', 'biweekly', 'monthly']

const readDate = (value: unknown): string => {
  if (typeof value !== 'string' || !DATE.test(value)) throw new Refusal(400, '日期格式不正确')
  return value
}

function readPeriod(query: Readonly<Record<string, unknown>>) {
  return { from: readDate(query.from), to: readDate(query.to) }
}

/** The columns of an event as the program writes it. What is left out is empty. */
function readEvent(body: Readonly<Record<string, unknown>>) {
  const optionalText = (field: string, longest: number) => {
    const text = body[field]
    if (text === undefined || text === null) return null
    if (typeof text !== 'string' || text.length > longest) throw new Refusal(400, '内容过长或格式不正确')
    return text
  }
  const time = (field: string) => {
    const text = optionalText(field, 8)
    if (text !== null && !TIME.test(text)) throw new Refusal(400, '时间格式不正确')
    return text
  }
  const recurrence = (body.recurrenceRule as { type?: unknown } | null | undefined)?.type ?? null
  if (recurrence !== null && !RECURRENCES.includes(recurrence as string))
    throw new Refusal(400, '没有这种重复方式')
  const title = requiredText(body, 'title')
  if (title.length > 200) throw new Refusal(400, '标题过长')
  return {
    title,
    description: optionalText('description', 2000),
    date: readDate(body.eventDate),
    start: time('startTime'),
    end: time('endTime'),
    location: optionalText('location', 200),
    recurrence,
  }
}

interface EventRow {
  readonly id: string
  readonly recurrence: string | null
  readonly event_date: string
}

function routes(platform: Platform): Router {
  const { database } = platform
  const router = Router()

  /** Services are planned by teams; a personal space has none. */
  function accessSchedule(
    response: Parameters<typeof accessSpace>[1],
    spaceId: string,
    needed: Role,
  ): SpaceAccess & { readonly teamId: string } {
    const space = accessSpace(platform, response, spaceId, needed)
    if (!space.teamId) throw new Refusal(400, '只有团队空间可以排班')
    return { ...space, teamId: space.teamId }
  }
  function findEvent(spaceId: string, eventId: string): EventRow {
    const event = database
      .prepare('SELECT id, recurrence, event_date FROM service_events WHERE id = ? AND space_id = ?')
      .get(eventId, spaceId) as EventRow | undefined
    if (!event) throw new Refusal(404, '排班不存在或已被删除')
    return event
  }

  router.get('/api/spaces/:spaceId/events', (request, response) => {
    const space = accessSchedule(response, request.params.spaceId, 'viewer')
    const { from, to } = readPeriod(request.query)
    const events = database
      .prepare(
        `SELECT id, title, description, event_date, start_time, end_time, location, recurrence
         FROM service_events WHERE space_id = ? AND event_date BETWEEN ? AND ?
         ORDER BY event_date, start_time IS NULL, start_time, rowid`,
      )
      .all(space.id, from, to) as EventRow[]
    const assigned = database.prepare(
      `SELECT user_id AS userId, role_id AS roleId, display_name AS displayName
       FROM event_service_roles JOIN users ON users.id = user_id WHERE event_id = ? ORDER BY place`,
    )
    response.json({
      events: events.map(({ recurrence, ...event }) => ({
        ...Object.fromEntries(Object.entries(event).filter(([, value]) => value !== null)),
        recurrence_rule: recurrence && { type: recurrence },
        roleAssignments: assigned.all(event.id),
      })),
    })
  })

  router.post('/api/spaces/:spaceId/events', (request, response) => {
    const space = accessSchedule(response, request.params.spaceId, 'editor')
    const event = { id: randomUUID(), spaceId: space.id, ...readEvent(request.body) }
    database
      .prepare(
        `INSERT INTO service_events
         VALUES (:id, :spaceId, :title, :description, :date, :start, :end, :location, :recurrence)`,
      )
      .run(event)
    response.json({ event: { id: event.id } })
  })

  router.patch('/api/spaces/:spaceId/events/:eventId', (request, response) => {
    const space = accessSchedule(response, request.params.spaceId, 'editor')
    const { id } = findEvent(space.id, request.params.eventId)
    database
      .prepare(
        `UPDATE service_events SET title = :title, description = :description, event_date = :date,
         start_time = :start, end_time = :end, location = :location, recurrence = :recurrence WHERE id = :id`,
      )
      .run({ id, ...readEvent(request.body) })
    response.json({})
  })

  router.delete('/api/spaces/:spaceId/events/:eventId', (request, response) => {
    const space = accessSchedule(response, request.params.spaceId, 'editor')
    database
      .prepare('DELETE FROM service_events WHERE id = ?')
      .run(findEvent(space.id, request.params.eventId).id)
    response.json({})
  })

  /** Takes whoever is asked, and warns of those who said that they can't. */
  router.put('/api/spaces/:spaceId/events/:eventId/role-assignments', (request, response) => {
    const space = accessSchedule(response, request.params.spaceId, 'editor')
    const event = findEvent(space.id, request.params.eventId)
    const assigned = database
      .prepare('SELECT user_id FROM event_service_roles WHERE event_id = ?')
      .pluck()
      .all(event.id)
    const assignments = readAssignments(platform, space.teamId, request.body?.assignments, assigned)
    database.transaction(() => {
      database.prepare('DELETE FROM event_service_roles WHERE event_id = ?').run(event.id)
      const add = database.prepare('INSERT OR IGNORE INTO event_service_roles VALUES (?, ?, ?, ?)')
      for (const [place, { userId, roleId }] of assignments.entries())
        add.run(event.id, userId, roleId, place)
    })()
    const absent = database
      .prepare(
        `SELECT DISTINCT display_name FROM event_service_roles
         JOIN unavailable_days USING (user_id) JOIN users ON users.id = user_id
         WHERE event_id = ? AND team_id = ? AND unavailable_date = ? ORDER BY place`,
      )
      .pluck()
      .all(event.id, space.teamId, event.event_date)
    response.json({ warnings: absent.map((name) => `${name} 在 ${event.event_date} 不可用`) })
  })

  /** The last period that somebody looked at on a device: the days they send from there belong to it. */
  const periods = new Map<string, { readonly from: string; readonly to: string }>()
  const calendarOf = (teamId: string, response: Parameters<typeof accessSpace>[1]) =>
    `${teamId} ${signedInPerson(response).deviceId}`

  router.get('/api/teams/:teamId/availability', (request, response) => {
    const team = accessTeam(platform, response, request.params.teamId, 'viewer')
    const { from, to } = readPeriod(request.query)
    // A single day is looked up for an event and says nothing about a calendar.
    if (from !== to) periods.set(calendarOf(team.id, response), { from, to })
    const entries = database
      .prepare(
        `SELECT unavailable_days.id, user_id, unavailable_date, display_name FROM unavailable_days
         JOIN users ON users.id = user_id
         WHERE team_id = ? AND unavailable_date BETWEEN ? AND ? ORDER BY unavailable_date, display_name`,
      )
      .all(team.id, from, to) as { display_name: string }[]
    response.json({
      entries: entries.map(({ display_name, ...entry }) => ({ ...entry, profiles: { display_name } })),
    })
  })

  /** Replaces the days of the period that was looked at; those of other months stay. */
  router.put('/api/teams/:teamId/members/:userId/availability', (request, response) => {
    const team = accessTeam(platform, response, request.params.teamId, 'viewer')
    const { userId } = signedInPerson(response)
    if (request.params.userId !== userId) throw new Refusal(403, '只能更改自己的日期')
    if (!Array.isArray(request.body?.dates)) throw new Refusal(400, '请求格式不正确')
    const dates: string[] = request.body.dates.map(readDate)
    const sorted = [...dates].sort()
    const { from, to } = periods.get(calendarOf(team.id, response)) ?? { from: sorted[0], to: sorted.at(-1) }
    database.transaction(() => {
      database
        .prepare(
          `DELETE FROM unavailable_days
           WHERE team_id = ? AND user_id = ? AND unavailable_date BETWEEN ? AND ?`,
        )
        .run(team.id, userId, from ?? '', to ?? '')
      const add = database.prepare('INSERT OR IGNORE INTO unavailable_days VALUES (?, ?, ?, ?)')
      for (const date of dates) add.run(randomUUID(), team.id, userId, date)
    })()
    response.json({})
  })

  return router
}

export const schedule: Domain = { schema, routes }
