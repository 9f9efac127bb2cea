/*
 * Checks how routes become addresses, how refusals get their code, and that what people send is
 * bounded. The last check gathers the rows by importing the neighbouring modules, then walks each
 * body's schema down to its texts and lists.
 */
import { readdirSync } from 'node:fs'
import { type GenericSchema, safeParse } from 'valibot'
import { expect, test } from 'vitest'
import { codeOf } from './failures'
import { files } from './files'
import { pathOfRoute, type Route } from './route'
import { schedule } from './schedule'

test('a place becomes an address, whatever its ids hold', () => {
  const event = { spaceId: 'a/b', eventId: 'x@2026-03-15' }
  expect(pathOfRoute(schedule.delete, event)).toBe('/api/spaces/a%2Fb/events/x%402026-03-15')
  const file = { spaceId: 's', fileId: 'f' }
  expect(pathOfRoute(files.download, file)).toBe('/api/spaces/s/files/f/download')
  // The path has no `:version`, so that value goes behind the question mark.
  expect(pathOfRoute(files.download, { ...file, version: 2 })).toBe(
    '/api/spaces/s/files/f/download?version=2',
  )
  // Encoding leaves dots as they are, and a URL parser would take `..` as a step up, so the delete
  // would reach another path.
  for (const fileId of ['..', '.', '']) expect(() => pathOfRoute(files.delete, { ...file, fileId })).toThrow()
})

// A known code outranks the status; an unknown one falls back to it, and 502 has no entry, which
// leaves `failed`.
test.each([
  ['the platform’s own word', 403, { code: 'locked' }, 'locked'],
  ['the word of somebody on the way', 403, { code: 'ACCESS_DENIED' }, 'no-right'],
  ['a web page', 502, '<h1>Bad gateway</h1>', 'failed'],
  ['nothing at all', 401, null, 'signed-out'],
])('a refusal is judged by %s', (_name, status, body, code) => {
  expect(codeOf(status, body)).toBe(code)
})

/** Every row of every table beside this file. */
async function readRoutes(): Promise<Route[]> {
  // The name may hold no dot before `.ts`, so `route.test.ts` doesn't import itself.
  const names = readdirSync(import.meta.dirname).flatMap((name) => /^[\w-]+(?=\.ts$)/.exec(name) ?? [])
  const modules: object[] = await Promise.all(names.map((name) => import(`./${name}.ts`)))
  return modules
    .flatMap((exported) => Object.values(exported))
    .flatMap((table) => (typeof table === 'object' ? (Object.values(table) as Route[]) : []))
    .filter((row) => typeof row?.path === 'string' && typeof row.method === 'string')
}

/** Of a schema as valibot keeps it, what tells where its texts and lists are. */
interface Node extends GenericSchema {
  readonly entries?: Readonly<Record<string, Node>>
  readonly wrapped?: Node
  readonly options?: readonly unknown[]
  readonly item?: Node
  readonly pipe?: readonly Node[]
}

const ENDLESS = 100_001

/** The names of the fields that take a text or a list of any length. */
function endlessIn(schema: Node, name: string): string[] {
  const { type, entries = {}, wrapped, options = [], item, pipe = [] } = schema
  // The options of a picklist are plain strings and drop out here. The steps of `pipe` aren't
  // walked: the first is the bare array, which would count as endless.
  const within = [wrapped, item, ...options].filter((part) => typeof part === 'object') as Node[]
  // Texts are tried out, with several letters because a pattern may refuse one and take another.
  const isEndless =
    type === 'string'
      ? [...'a1. '].some((letter) => safeParse(schema, letter.repeat(ENDLESS)).success)
      : type === 'array' && !pipe.some((step) => step.type === 'max_length')
  return [
    ...(isEndless ? [name] : []),
    ...Object.entries(entries).flatMap(([field, part]) => endlessIn(part, `${name}.${field}`)),
    ...within.flatMap((part) => endlessIn(part, name)),
  ]
}

test('each text that people send has a length, and each list a number of entries', async () => {
  const routes = await readRoutes()
  // Without rows the check below would pass having looked at nothing.
  expect(routes.length).toBeGreaterThan(50)
  const endless = routes.flatMap(({ method, path, body }) =>
    body ? endlessIn(body as Node, `${method} ${path}`) : [],
  )
  expect(endless).toEqual([])
})
