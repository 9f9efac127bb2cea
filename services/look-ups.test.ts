/*
 * Signs a member in to running services, notes the SQL their requests prepare, then has SQLite
 * explain each query, so that a table read from end to end shows up as a SCAN step. The plans come
 * from a second connection to the same database file, which is why the services are disposed of
 * last.
 */
import Database from 'better-sqlite3-multiple-ciphers'
import { expect, test, vi } from 'vitest'
import { startServicesForTest } from './people.fixture'

test('no look-up of a member goes through everything that all churches have', async () => {
  const services = await startServicesForTest()
  // Set after the start, so what the services prepare while starting is not judged, while the
  // sign-in below is.
  const prepare = vi.spyOn(Database.prototype, 'prepare')
  const ana = await services.signIn('ana@example.org')
  const { teamId, spaceId } = (await ana.call('POST', '/api/teams', { name: 'Choir' })).body
  const checksums = ['0'.repeat(32)]
  for (const [method, path, body] of [
    ['GET', '/api/spaces'],
    ['GET', `/api/spaces/${spaceId}/files`],
    ['POST', '/api/resources/resolve', { checksums }],
    ['GET', `/api/teams/${teamId}/members`],
    ['GET', `/api/teams/${teamId}/worship-roles`],
    ['GET', '/api/user/invitations'],
  ] as const) {
    expect(await ana.call(method, path, body)).toMatchObject({ status: 200 })
  }
  const queries = new Set(prepare.mock.calls.map(([query]) => query).filter((query) => /FROM/.test(query)))
  prepare.mockRestore()

  const database = new Database(`${services.folder}/platform.db`, { readonly: true })
  const stepsOf = (query: string) => {
    const names = [...query.matchAll(/:(\w+)/g)].map(([, name]) => [name, null])
    // Explaining runs nothing, so nulls will do as values. Named parameters go in as one object,
    // others one by one: two question marks split the query into three pieces and give two nulls.
    const places =
      names.length > 0 ? [Object.fromEntries(names)] : Array(query.split('?').length - 1).fill(null)
    return database.prepare(`EXPLAIN QUERY PLAN ${query}`).all(...places) as { detail: string }[]
  }
  // It never has many rows, and neither has what the query itself has found first.
  const isShort = (step: string) => step === 'SCAN device_codes' || step.startsWith('SCAN (subquery')
  const scans = [...queries].flatMap((query) =>
    stepsOf(query)
      .map(({ detail }) => detail)
      .filter((step) => step.startsWith('SCAN') && !isShort(step)),
  )
  database.close()
  await services.dispose()
  // Without the count, a spy that caught nothing would pass with an empty list of scans.
  expect([queries.size > 10, scans]).toEqual([true, []])
})
