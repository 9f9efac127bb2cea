import {
  type GenericSchema,
  type InferInput,
  type InferOutput,
  type ObjectEntries,
  type ObjectSchema,
  object,
} from 'valibot'
import { KnownFailure, say } from '../say'

/**
 * One route of the cloud platform. The services answer it and the program asks for it by the same row, so that what is
 * sent and what comes back is declared once. The tables beside this file hold all routes, one table for each subject.
 */
export interface Route {
  readonly method: Method
  /** `:name` stands for one segment */
  readonly path: string
  /** what may follow the question mark */
  readonly query?: GenericSchema
  /** what is sent; strangers can write it, so the services check it */
  readonly body?: GenericSchema
  /** how many bytes of body are read, where most routes' `USUAL_BODY` is too few or too many */
  readonly largestBody?: number
  /** Its status says all there is to say: what is deleted is gone, whatever stands in the answer. */
  readonly tellsByStatus?: boolean
  /** lives in the type only */
  readonly reply?: unknown
}

/** Bytes. It takes no noticeable time to read, whoever sends it. */
export const USUAL_BODY = 1024 ** 2

export type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

/** Where nothing has to be said, the platform says this. */
export type Done = Readonly<Record<string, never>>

interface Row<Path extends string, Query, Body, Reply> {
  readonly method: Method
  readonly path: Path
  readonly query?: Query
  readonly body?: Body
  readonly largestBody?: number
  readonly tellsByStatus?: boolean
  readonly reply?: Reply
}

/** A row as it is written down; without `answers` a success has nothing to tell. */
interface NewRow<Path extends string, Query, Body> extends Row<Path, Query, Body, Done> {
  answers<Reply>(): Row<Path, Query, Body, Reply>
}

const row = <Path extends string, Query, Body>(
  method: Method,
  path: Path,
  query?: Query,
  body?: Body,
  largestBody?: number,
): NewRow<Path, Query, Body> => {
  const fields = {
    method,
    path,
    ...(query && { query }),
    ...(body && { body }),
    ...(largestBody && { largestBody }),
  }
  return { ...fields, tellsByStatus: method === 'DELETE', answers: () => fields }
}

type Fields<Entries extends ObjectEntries> = ObjectSchema<Entries, undefined>

export function get<const Path extends string>(path: Path): NewRow<Path, undefined, undefined>
export function get<const Path extends string, const Query extends ObjectEntries>(
  path: Path,
  query: Query,
): NewRow<Path, Fields<Query>, undefined>
// biome-ignore lint/suspicious/noExplicitAny: the overloads say what comes of which arguments
export function get(path: string, query?: ObjectEntries): any {
  return row('GET', path, query && object(query))
}

type Sender = {
  <const Path extends string>(path: Path): NewRow<Path, undefined, undefined>
  <const Path extends string, const Body extends ObjectEntries>(
    path: Path,
    body: Body,
    largestBody?: number,
  ): NewRow<Path, undefined, Fields<Body>>
}
const sender =
  (method: Method): Sender =>
  (path: string, body?: ObjectEntries, largestBody?: number) =>
    // biome-ignore lint/suspicious/noExplicitAny: the overloads say what comes of which arguments
    row(method, path, undefined, body && object(body), largestBody) as any

export const post = sender('POST')
export const put = sender('PUT')
export const patch = sender('PATCH')
export const del = sender('DELETE')

type NamesIn<Path extends string> = Path extends `${string}:${infer Rest}`
  ? Rest extends `${infer Name}/${infer More}`
    ? Name | NamesIn<`/${More}`>
    : Rest
  : never

/** What a row says of its query or body; nothing when it has none. */
type SchemaOf<R extends Route, Part extends 'query' | 'body'> = Exclude<R[Part], undefined>
type Checked<Schema> = Schema extends GenericSchema ? InferOutput<Schema> : undefined

export type ParamsOf<R extends Route> = { readonly [Name in NamesIn<R['path']>]: string }
/** Names the place that is asked: the ids in the path, and what follows the question mark. */
export type PlaceOf<R extends Route> = ParamsOf<R> &
  ([SchemaOf<R, 'query'>] extends [never] ? unknown : InferInput<SchemaOf<R, 'query'>>)
/** The body as one more argument, where there is one. */
export type Sending<R extends Route> = [SchemaOf<R, 'body'>] extends [never]
  ? []
  : [body: InferInput<SchemaOf<R, 'body'>>]
export type ReplyOf<R extends Route> = R extends { readonly reply?: infer Reply } ? Reply : never

/** What the services get to see: checked, and without fields that nobody reads. */
export type QueryOf<R extends Route> = Checked<SchemaOf<R, 'query'>>
export type BodyOf<R extends Route> = Checked<SchemaOf<R, 'body'>>

/** The path of a route with its ids and its query. */
export function pathOfRoute<R extends Route>(route: R, place: PlaceOf<R>): string {
  const values = place as Readonly<Record<string, string | number | undefined>>
  const inPath = new Set<string>()
  const path = route.path.replace(/:(\w+)/g, (_segment, name: string) => {
    inPath.add(name)
    return asSegment(values[name])
  })
  const query = Object.entries(values)
    .filter(([name, value]) => !inPath.has(name) && value !== undefined)
    .map(([name, value]) => `${name}=${encodeURIComponent(String(value))}`)
  return query.length > 0 ? `${path}?${query.join('&')}` : path
}

/** Ids come out of other people's files, too: whatever one holds, it stays one segment. */
function asSegment(id: string | number | undefined): string {
  const text = String(id ?? '')
  if (!text || text === '.' || text === '..') throw new KnownFailure(say('cloud-reference-invalid'))
  return encodeURIComponent(text)
}
