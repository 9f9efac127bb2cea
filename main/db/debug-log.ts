import type { Database, Statement } from 'better-sqlite3-multiple-ciphers'

/** Read once: with the switch off, connections are handed out unwrapped and logging costs nothing. */
export const isDatabaseDebug = Boolean(process.env.QZ_DEV_DATABASE_DEBUG)

const longestScript = 200
const queries = new Set<PropertyKey>(['run', 'all', 'get'])

export function logDatabase(category: string, ...values: unknown[]): void {
  if (isDatabaseDebug) console.log(`[DB Debug] ${category}:`, ...values)
}

/** The same connection, with every script and statement written to the console. */
export function logStatements(db: Database): Database {
  return observeMethods(db, (name, method) => {
    if (name === 'exec') {
      return (script: string) => {
        logDatabase('EXEC', script.length > longestScript ? `${script.slice(0, longestScript)}...` : script)
        return method(script)
      }
    }
    if (name === 'prepare') return (sql: string) => logRuns(method(sql) as Statement, sql)
    return method
  })
}

function logRuns(statement: Statement, sql: string): Statement {
  return observeMethods(statement, (name, method) => {
    if (!queries.has(name)) return method
    return (...parameters: unknown[]) => {
      logDatabase('SQL', sql)
      if (parameters.length) logDatabase('PARAMS', toText(parameters))
      const result = method(...parameters)
      if (name === 'run') logDatabase('RESULT', `changes=${(result as { changes: number }).changes}`)
      return result
    }
  })
}

/** Vector rows have BigInt ids, which JSON can't write. */
function toText(parameters: unknown[]): string {
  return JSON.stringify(parameters, (_key, value) => (typeof value === 'bigint' ? Number(value) : value))
}

type Method = (...args: unknown[]) => unknown

/** The native objects insist on being `this` of their own methods; what returns `this` for chaining stays observed. */
function observeMethods<T extends object>(
  target: T,
  observe: (name: PropertyKey, method: Method) => unknown,
): T {
  const observed: T = new Proxy(target, {
    get(original, name) {
      const value = Reflect.get(original, name, original)
      if (typeof value !== 'function') return value
      return observe(name, (...args) => {
        const result = value.apply(original, args)
        return result === original ? observed : result
      })
    },
  })
  return observed
}
