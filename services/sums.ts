import type { PlatformDatabase } from './database'

/**
 * How many rows of a table one owner may bring: more than any church comes to, and few enough that nobody waits while they
 * are listed. What is there already stays, however much it is.
 */
export interface Sum {
  readonly table: string
  /** the columns that name the owner */
  readonly of: readonly string[]
  readonly most: number
  /** Only rows with this value count, as far as there is one. */
  readonly only?: readonly [column: string, value: string]
}

/** The database itself holds to the sums, whichever route adds to a table. */
export function keepSums(database: PlatformDatabase, sums: readonly Sum[]): void {
  const known = database.prepare<[string], string>('SELECT sql FROM sqlite_master WHERE name = ?').pluck()
  for (const { table, of, most, only } of sums) {
    const name = [table, 'by', ...of].join('_')
    const columns = only ? [...of, only[0]] : of
    const isTheirs = columns.map((column) => `${column} = NEW.${column}`).join(' AND ')
    const counts = only ? `NEW.${only[0]} = '${only[1]}' AND ` : ''
    const trigger = `CREATE TRIGGER ${name} BEFORE INSERT ON ${table}
      WHEN ${counts}(SELECT count(*) FROM ${table} WHERE ${isTheirs}) >= ${most}
      BEGIN SELECT RAISE(ABORT, 'too many in ${table}'); END`
    if (known.get(name) === trigger) continue
    database.exec(`DROP TRIGGER IF EXISTS ${name}; ${trigger}`)
  }
}

export const isSumReached = (error: unknown) =>
  (error as { readonly code?: unknown } | undefined)?.code === 'SQLITE_CONSTRAINT_TRIGGER'
