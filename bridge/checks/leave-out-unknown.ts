import { say } from '../say'
import { DamagedProgram } from './damaged-program'
import { DEPTH, SUMS } from './limits'
import type { DataPath } from './mend'
import { KNOWN_FIELDS } from './program-schema'

interface Kept {
  readonly data: unknown
  /** where a text was left out */
  readonly dropped: readonly DataPath[]
}

/**
 * A programme without what is too much in fields of a later version. They stay on their records, and nothing here shows
 * them: nobody could find out what holds each step up. Throws `DamagedProgram` for more than anybody could go through.
 */
export function leaveOutUnknown(programme: unknown): Kept {
  const dropped: DataPath[] = []
  let room: number = SUMS.unknownLetters
  let values = 0

  const keep = (value: unknown, path: DataPath, isKnown: boolean): unknown => {
    if (path.length > DEPTH) throw new DamagedProgram(say('program-too-deep'))
    if (++values > SUMS.values) throw new DamagedProgram(say('program-too-large'))
    if (Array.isArray(value)) return value.map((entry, index) => keep(entry, [...path, index], isKnown))
    if (typeof value === 'object' && value !== null) {
      const fields = Object.entries(value).map(([name, field]) => [
        name,
        keep(field, [...path, name], KNOWN_FIELDS.has(name)),
      ])
      return Object.fromEntries(fields)
    }
    if (typeof value !== 'string' || isKnown) return value
    if (value.length > room) {
      dropped.push(path)
      return null
    }
    room -= value.length
    return value
  }

  return { data: keep(programme, [], true), dropped }
}
