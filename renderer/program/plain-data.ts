/**
 * Whether two plain values would be saved as the same text. None is written for it: a drawing or a manuscript that both
 * have in common costs nothing.
 */
export function sameJson(a: unknown, b: unknown): boolean {
  if (a === b || Object.is(a, b)) return true
  if (!isRecord(a) || !isRecord(b) || Array.isArray(a) !== Array.isArray(b)) return false
  const [own, other] = [listSaved(a), listSaved(b)]
  return (
    own.length === other.length &&
    own.every(([key, value], index) => key === other[index][0] && sameJson(value, other[index][1]))
  )
}

const isRecord = (value: unknown) => typeof value === 'object' && value !== null

/** A field without a value isn't saved, and a place in a list without one as null. */
const listSaved = (record: object): [string, unknown][] =>
  Array.isArray(record)
    ? record.map((value, index) => [String(index), value ?? null])
    : Object.entries(record).filter(([, value]) => value !== undefined)

/**
 * The record with the given fields laid over it, where a missing or undefined field inherits.
 * Returns the record itself when nothing changes, so that its readers stay quiet.
 */
export function layOver<T extends object>(record: T, fields: Partial<T> | undefined): T {
  if (!fields) return record
  const given = withoutMissing(fields)
  const changes = (Object.keys(given) as (keyof T)[]).some((key) => !Object.is(record?.[key], given[key]))
  return changes ? { ...record, ...given } : record
}

/** As `layOver`, but a field given as undefined is taken off the record. */
export function amend<T extends object>(record: T, fields: Partial<T>): T {
  const changes = (Object.keys(fields) as (keyof T)[]).some((key) => !Object.is(record[key], fields[key]))
  return changes ? withoutMissing({ ...record, ...fields }) : record
}

/** The record without the fields that hold undefined; the others keep their order. */
export function withoutMissing<T extends object>(record: T): T {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T
}

export function without<T extends object, K extends keyof T>(record: T, ...keys: K[]): Omit<T, K> {
  return Object.fromEntries(Object.entries(record).filter(([key]) => !keys.includes(key as K))) as Omit<T, K>
}

/** The record, or nothing when no field of it holds a value. */
export function unlessEmpty<T extends object>(record: T | undefined): T | undefined {
  return record && Object.values(record).some((value) => value !== undefined) ? record : undefined
}

export function clamp(value: number, lowest: number, highest: number): number {
  return Math.min(Math.max(value, lowest), highest)
}

/** The index held inside a list of that length; 0 for an empty list. */
export function clampIndex(index: number, count: number): number {
  return clamp(index, 0, Math.max(count - 1, 0))
}

/** Computes again only when an argument has changed, so that a page may use the result as a snapshot. */
export function rememberLast<A extends readonly unknown[], R>(compute: (...args: A) => R): (...args: A) => R {
  let last: { args: A; result: R } | undefined
  return (...args) => {
    const known = last
    if (known && args.every((arg, index) => Object.is(arg, known.args[index]))) return known.result
    const result = compute(...args)
    last = { args, result }
    return result
  }
}

/** As `map`, but the same list when no entry changed. */
export function mapList<T>(list: readonly T[], change: (entry: T) => T): readonly T[] {
  const changed = list.map(change)
  return changed.some((entry, index) => entry !== list[index]) ? changed : list
}
