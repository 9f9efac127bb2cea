/*
 * Tries the routes of teams and of the schedule on running services, as the owner and a viewer of
 * one team. The tests share that team and build on each other, so their order matters: the viewer
 * joins in the first, the weekly event and the absence on 2026-03-15 come from a later one, and
 * the last test lets the viewer leave.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Person, type ServicesForTest, startServicesForTest } from '../people.fixture'

let services: ServicesForTest
let owner: Person
let viewer: Person
let team: string
let space: string

beforeAll(async () => {
  services = await startServicesForTest()
  owner = await services.signIn('owner@example.org')
  viewer = await services.signIn('viewer@example.org')
  const { teamId, spaceId } = (await owner.call('POST', '/api/teams', { name: '敬拜团队' })).body
  team = `/api/teams/${teamId}`
  space = `/api/spaces/${spaceId}`
})
afterAll(() => services.dispose())

/**
 * Gives the body of a success but the whole reply of anything else, so that a test can compare a
 * refusal by its `status`.
 */
const ask = async (person: Person, method: string, path: string, body?: object) => {
  const reply = await person.call(method, path, body)
  return reply.status === 200 ? reply.body : reply
}

test('people are invited by address, and only those who are known', async () => {
  const invite = (email: string) => ask(owner, 'POST', `${team}/invite-by-email`, { email, role: 'viewer' })
  expect(await invite('nobody@example.org')).toMatchObject({ status: 404 })
  // From here on the viewer is a member, which the following tests need.
  expect(await invite('viewer@example.org')).toEqual({})
  expect(await invite('viewer@example.org')).toMatchObject({ status: 409 })
  expect(await ask(viewer, 'POST', `${team}/invite-by-email`, { email: 'x', role: 'viewer' })).toMatchObject({
    status: 403,
  })
})

test('a role of the team’s own is gone everywhere once it is deleted', async () => {
  await ask(owner, 'POST', `${team}/worship-roles`, { name: '灯光' })
  const [{ id }] = (await ask(viewer, 'GET', `${team}/worship-roles`)).roles
  // The team's own role is the primary one, so the test also shows that its deletion leaves the
  // other role as it was.
  const roles = [
    { roleId: 'keys', isPrimary: false },
    { roleId: id, isPrimary: true },
  ]
  await ask(owner, 'PUT', `${team}/members/${viewer.id}/worship-roles`, { roles })
  const listed = async () => (await ask(viewer, 'GET', `${team}/member-worship-roles`)).assignments
  expect(await listed()).toEqual({ [viewer.id]: roles })
  await ask(owner, 'DELETE', `${team}/worship-roles/${id}`)
  expect(await listed()).toEqual({ [viewer.id]: [roles[0]] })
})

test('an event asks people to serve, and warns of whoever is away', async () => {
  // Looking at March first sets the period of this device, because the dates sent next name none.
  await ask(viewer, 'GET', `${team}/availability?from=2026-03-01&to=2026-03-31`)
  await ask(viewer, 'PUT', `${team}/members/${viewer.id}/availability`, { dates: ['2026-03-15'] })
  const written = {
    title: '主日敬拜',
    eventDate: '2026-03-15',
    startTime: '10:00:00',
    recurrenceRule: { type: 'weekly' },
  }
  expect(await ask(viewer, 'POST', `${space}/events`, written)).toMatchObject({ status: 403 })
  const { event } = await ask(owner, 'POST', `${space}/events`, written)
  const assignments = [{ userId: viewer.id, roleId: 'keys' }]
  // The series is checked for weeks ahead, but the viewer is away on one of its days only, so
  // exactly one warning is expected.
  expect(
    await ask(owner, 'PUT', `${space}/events/${event.id}/role-assignments`, { assignments }),
  ).toMatchObject({
    warnings: [expect.stringContaining('在 2026-03-15 不可用')],
  })
  const { events } = await ask(viewer, 'GET', `${space}/events?from=2026-03-15&to=2026-03-15`)
  // An exact comparison: a null for an empty column such as `end_time`, or a `hasLeft` for a
  // present member, would make it fail.
  expect(events).toEqual([
    {
      id: event.id,
      title: '主日敬拜',
      event_date: '2026-03-15',
      start_time: '10:00:00',
      recurrence_rule: { type: 'weekly' },
      roleAssignments: [{ ...assignments[0], displayName: expect.any(String) }],
    },
  ])
  // A text of another form, a day that February doesn't have and one at the very end of the
  // calendar are each refused.
  for (const eventDate of ['15.3.', '2026-02-30', '9999-12-31']) {
    expect(await ask(owner, 'POST', `${space}/events`, { ...written, eventDate })).toMatchObject({
      status: 400,
    })
  }
})

test('a repeating event stands on each of its days, and a change to one applies to all', async () => {
  const written = { title: '祷告会', eventDate: '2026-06-03', recurrenceRule: { type: 'weekly' } }
  await ask(owner, 'POST', `${space}/events`, written)
  const listed = async () => {
    const { events } = await ask(viewer, 'GET', `${space}/events?from=2026-06-01&to=2026-06-21`)
    return events.filter(({ title }: { title: string }) => title === '祷告会')
  }
  const days = async () => (await listed()).map((event: { event_date: string }) => event.event_date)
  expect(await days()).toEqual(['2026-06-03', '2026-06-10', '2026-06-17'])
  // Three ids, though a single row stands behind all three days.
  expect(new Set((await listed()).map(({ id }: { id: string }) => id)).size).toBe(3)

  // Lists anew before each change, since the ids of later days contain the first day, and that may
  // have moved.
  const change = async (day: number, body: object) =>
    ask(owner, 'PATCH', `${space}/events/${encodeURIComponent((await listed())[day].id)}`, body)
  // Sent twice, since the first answer was lost on the way.
  const { id } = (await listed())[1]
  // Both times the id says that 2026-06-10 belongs to a series from 2026-06-03, so both arrive at
  // 2026-06-04.
  for (let time = 0; time < 2; time++) {
    await ask(owner, 'PATCH', `${space}/events/${id}`, { ...written, eventDate: '2026-06-11' })
  }
  expect(await days()).toEqual(['2026-06-04', '2026-06-11', '2026-06-18'])
  // Without its rule the event no longer repeats as before, so it begins anew on the day that was
  // sent, and the other days vanish.
  await change(1, { ...written, eventDate: '2026-06-11', recurrenceRule: null })
  expect(await days()).toEqual(['2026-06-11'])
  // Makes it weekly again from 2026-06-11, so that the deletion below can name a later day and
  // still has to remove them all.
  await change(0, { ...written, eventDate: '2026-06-11' })
  await ask(owner, 'DELETE', `${space}/events/${(await listed())[1].id}`)
  expect(await days()).toEqual([])
})

test('marking one month leaves the others alone, and nobody marks for others', async () => {
  // Names no period, so the services have to use the one that was looked at last.
  const mark = (dates: string[]) => ask(viewer, 'PUT', `${team}/members/${viewer.id}/availability`, { dates })
  const look = async (from: string, to: string) =>
    (await ask(viewer, 'GET', `${team}/availability?from=${from}&to=${to}`)).entries.map(
      (entry: { unavailable_date: string }) => entry.unavailable_date,
    )
  // Makes April the period of the viewer's device.
  await look('2026-04-01', '2026-04-30')
  // The same person has a calendar open at home, too.
  await ask(await services.signIn(viewer.email), 'GET', `${team}/availability?from=2026-05-01&to=2026-05-31`)
  // The first of May lies outside April. It is added all the same, and the empty list that follows
  // must not remove it.
  await mark(['2026-04-05', '2026-05-01'])
  await mark([])
  expect(await look('2026-03-01', '2026-05-31')).toEqual(['2026-03-15', '2026-05-01'])
  // The next month has been asked for already when a day of this one is sent.
  const april = { dates: ['2026-04-12'], from: '2026-04-01', to: '2026-04-30' }
  // The look before this made March to May the device's period. Only because April is named here
  // do the days in March and May stay.
  await ask(viewer, 'PUT', `${team}/members/${viewer.id}/availability`, april)
  expect(await look('2026-03-01', '2026-05-31')).toEqual(['2026-03-15', '2026-04-12', '2026-05-01'])
  // Even the owner of the team is refused.
  expect(await ask(owner, 'PUT', `${team}/members/${viewer.id}/availability`, { dates: [] })).toMatchObject({
    status: 403,
  })
})

test('a service that somebody was to serve in can be changed after they have left the team', async () => {
  const { events } = await ask(owner, 'GET', `${space}/events?from=2026-03-15&to=2026-03-15`)
  const path = `${space}/events/${events[0].id}/role-assignments`
  await ask(viewer, 'DELETE', `${team}/members/${viewer.id}`)
  // Whoever plans sees it on each of its coming days.
  const { events: later } = await ask(owner, 'GET', `${space}/events?from=2026-03-22&to=2026-03-22`)
  // The assignment outlives the membership, and the list marks the person instead of dropping
  // them.
  expect(later[0].roleAssignments).toMatchObject([{ userId: viewer.id, hasLeft: true }])
  const assign = (...people: Person[]) =>
    ask(owner, 'PUT', path, { assignments: people.map(({ id }) => ({ userId: id, roleId: 'keys' })) })
  // Whoever has left may stay assigned while others are added.
  expect(await assign(viewer, owner)).toHaveProperty('warnings')
  await assign(owner)
  // Once taken out, though, a person who isn't in the team can't be assigned again.
  expect(await assign(viewer)).toMatchObject({ status: 400 })
})
