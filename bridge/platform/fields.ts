import {
  array,
  custom,
  type GenericSchema,
  integer,
  maxLength,
  maxValue,
  minValue,
  nonEmpty,
  nullish,
  number,
  optional,
  picklist,
  pipe,
  string,
  transform,
  trim,
  union,
} from 'valibot'
import { told } from '../say'

// What the routes' bodies are made of. A check with a text of its own says it to the person who has typed.

/** Blank counts as missing. */
export const text = pipe(string(), trim(), nonEmpty())
export const maybeText = nullish(string())

const wholeNumber = pipe(number(), integer(), maxValue(Number.MAX_SAFE_INTEGER))
export const bytes = pipe(wholeNumber, minValue(0))
export const versionNumber = pipe(wholeNumber, minValue(1))

/** A number in an address; whatever is none counts as left out. */
export const count = pipe(
  optional(union([string(), number()])),
  transform((given) => {
    const whole = Math.floor(Number(given))
    return whole > 0 ? whole : undefined
  }),
)

/** Whoever sends more entries than anybody needs would keep everybody else waiting. */
export const listOf = <Entry extends GenericSchema>(entry: Entry, most: number) =>
  pipe(array(entry), maxLength(most, told('content-too-long')))

/** Given back as it came. */
export const record = custom<object>((value) => typeof value === 'object' && value !== null)

/** Roles that are given; the owner's comes with founding the team. */
export const givenRole = picklist(['admin', 'editor', 'viewer'], told('right-unknown'))
export type GivenRole = 'admin' | 'editor' | 'viewer'
export type Role = 'owner' | GivenRole
