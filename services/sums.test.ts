/*
 * Holds the declared sums against the real database and against the running services. The first
 * test opens an empty database and wants each of its tables either in the sums of a domain or in
 * the list of exceptions, so a new table fails until somebody has decided how it is limited. The
 * second fills one sum through the API up to the refusal and then makes room again.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openData } from './app'
import { domains } from './domains'
import { type Person, startServicesForTest } from './people.fixture'

/** Why nobody can fill these, though no sum is named for them. */
const OTHERWISE_LIMITED: Readonly<Record<string, string>> = {
  settings: 'the platform’s own',
  songs: 'the platform’s own',
  song_vectors: 'the platform’s own',
  admissions: 'the keeper’s own',
  users: 'a new one takes an invitation',
  passwords: 'one for each person',
  password_guesses: 'forgotten after a day',
  devices: 'the oldest of a person go',
  device_codes: 'the oldest go',
  usage_events: 'the oldest go',
  avatar_uploads: 'end after ten minutes',
  teams: 'each has an owner among its members',
  spaces: 'one for each team or person',
  objects: 'their bytes count',
  uploads: 'their bytes count',
  incoming_objects: 'their bytes count',
  space_backgrounds: 'each is a file',
  version_media: 'a version names so many at most',
  version_texts: 'their bytes count',
  file_locks: 'one for each file',
  member_service_roles: 'written anew each time, from a list',
  file_service_roles: 'counted when they are written, over all files of a space',
  event_service_roles: 'counted when they are written, over all services of a space',
}

test('each table that people add to has a sum', async () => {
  const folder = await mkdtemp(join(tmpdir(), '.selvane-sums-'))
  const database = openData(folder)
  const tables = database
    .prepare<[], string>(`SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'`)
    .pluck()
    .all()
  // Closed first, since the folder with its file is removed next.
  database.close()
  await rm(folder, { recursive: true })
  // A domain may declare no sums, and a table may have several, as team_members does; the Set
  // below takes out the repeats.
  const summed = domains.flatMap(({ sums = [] }) => sums.map(({ table }) => table))
  // The comparison works both ways: an exception for a table that no longer exists fails as well.
  expect(tables.sort()).toEqual([...new Set([...summed, ...Object.keys(OTHERWISE_LIMITED)])].sort())
})

test('who has come to a sum is told so, and goes on when something is deleted', async () => {
  const services = await startServicesForTest()
  const ana: Person = await services.signIn('ana@example.org')
  const found = () => ana.call('POST', '/api/teams', { name: 'One more' })
  let last = await found()
  // One team from before the loop and 99 from it make 100, the most that one person may own. The
  // next one is refused.
  for (let count = 1; count < 100; count++) last = await found()
  expect(await found()).toMatchObject({
    status: 413,
    body: { code: 'no-room', said: { code: 'too-much-kept' } },
  })
  // The variable holds the hundredth team. Deleting it takes its membership row along, and that
  // row is what was counted.
  expect((await ana.call('DELETE', `/api/teams/${last.body.teamId}`)).status).toBe(200)
  expect((await found()).status).toBe(200)
  // In the teams of others one only takes part.
  const ben: Person = await services.signIn('ben@example.org')
  const { teamId } = (await ben.call('POST', '/api/teams', { name: 'Another' })).body
  // Ana owns 100 teams again by now. She can still be taken in as a viewer, because the sum counts
  // only rows with the role of owner.
  await services.control.join(teamId, 'ana@example.org', 'viewer')
  await services.dispose()
})
