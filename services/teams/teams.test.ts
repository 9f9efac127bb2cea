/*
 * Tries the same four requests once for each lesser role and compares all the answers together.
 * Each role is played by a person of its own in one shared team.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Person, type ServicesForTest, startServicesForTest } from '../people.fixture'

let services: ServicesForTest
let owner: Person
let team: string

beforeAll(async () => {
  services = await startServicesForTest()
  owner = await services.signIn('lydia@example.org')
  team = `/api/teams/${(await owner.call('POST', '/api/teams', { name: '敬拜团队' })).body.teamId}`
})
afterAll(() => services.dispose())

test.each([
  ['viewer', { rename: 403, demote: 403, remove: 403, end: 403 }],
  ['editor', { rename: 403, demote: 403, remove: 403, end: 403 }],
  ['admin', { rename: 200, demote: 403, remove: 403, end: 403 }],
] as const)('a team’s %s can’t do what its owner may', async (role, allowed) => {
  const member = await services.signIn(`${role}@example.org`)
  await services.control.join(team.split('/').at(-1)!, member.email, role)
  const status = async (method: string, path: string, body?: unknown) =>
    (await member.call(method, path, body)).status
  const ownerPath = `${team}/members/${owner.id}`
  // The requests run in this order, one after the other, with the end of the team last: if it
  // succeeded, the others would find no team. An admin passes the role check for the owner's row
  // and is refused because it is the owner's.
  expect({
    rename: await status('PATCH', team, { name: `by the ${role}` }),
    demote: await status('PATCH', ownerPath, { role: 'viewer' }),
    remove: await status('DELETE', ownerPath),
    end: await status('DELETE', team),
  }).toEqual(allowed)
})
