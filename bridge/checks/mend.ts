import * as v from 'valibot'

/** Where a value stands in a record: `['program', 2, 'title']`. */
export type DataPath = readonly (string | number)[]

interface Mended<T> {
  readonly data: T
  /** what was taken out because it couldn't be used */
  readonly dropped: readonly DataPath[]
}

/**
 * Reads data of unknown origin. What isn't as the schema wants it is taken out, so that its default holds or its list
 * goes on without it; null says "nothing here", and isn't counted. `refuse` sees each such value before, and throws
 * where the rest would be worthless without it.
 */
export function mend<T>(
  schema: v.GenericSchema<unknown, T>,
  data: unknown,
  refuse: (path: DataPath, value: unknown) => void,
): Mended<T> {
  let checked = v.safeParse(schema, data)
  if (checked.success) return { data: checked.output, dropped: [] }

  const root = { data: structuredClone(data) }
  const dropped: DataPath[] = []
  while (!checked.success) {
    const holes = new Set<unknown[]>()
    for (const issue of checked.issues) {
      const path = pathOf(issue)
      const wrong = find(root.data, path)
      if (wrong === HOLE) continue
      refuse(path, wrong)
      // Without a field that has no default, the record around it is what can't be used.
      const target = wrong === undefined ? path.slice(0, -1) : path
      refuse(target, wrong)
      const holder = find(root.data, target.slice(0, -1))
      const key = target.at(-1)!
      if (Array.isArray(holder)) {
        holder[key as number] = HOLE
        holes.add(holder)
      } else if (isRecord(holder)) {
        delete holder[key]
      }
      if (wrong !== null) dropped.push(target)
    }
    for (const list of holes) list.splice(0, list.length, ...list.filter((entry) => entry !== HOLE))
    checked = v.safeParse(schema, root.data)
  }
  return { data: checked.output, dropped }
}

const HOLE = Symbol('taken out')

const pathOf = (issue: v.BaseIssue<unknown>): DataPath =>
  (issue.path ?? []).map(({ key }) => key as string | number)

const isRecord = (value: unknown): value is Record<string | number, unknown> =>
  typeof value === 'object' && value !== null

export function find(data: unknown, path: DataPath): unknown {
  return path.reduce((value, key) => (isRecord(value) ? value[key] : value === HOLE ? HOLE : undefined), data)
}
