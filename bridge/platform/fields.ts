import {
  array,
  check,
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

// What the routes' bodies are made of. A check with a text of its own says it to the person who has typed. Each text has
// a length, each list a number of entries, and `route.test.ts` finds the one that lacks it: whoever is let in could hold
// up everybody else with it. No church comes near them.

const LONGEST_LINE = 1000

export const atMost = (letters: number) => pipe(string(), maxLength(letters, told('content-too-long')))

/** A name, an address or an id. Blank counts as missing. */
export const text = pipe(atMost(LONGEST_LINE), trim(), nonEmpty())
export const maybeText = nullish(atMost(LONGEST_LINE))
/** A verse or a whole song, to look for others like it. */
export const wanted = pipe(atMost(5000), trim(), nonEmpty())
export const LONGEST_TEXT = 20_000
/** What people write in several lines. */
export const maybeLongText = nullish(atMost(LONGEST_TEXT))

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

export const listOf = <Entry extends GenericSchema>(entry: Entry, most: number) =>
  pipe(array(entry), maxLength(most, told('content-too-long')))

/** A programme, given back as it came. It may take the whole body. */
export const programme = custom<object>((value) => typeof value === 'object' && value !== null)

const LONGEST_RECORD = 50_000
/** The same for settings. Others get those of many at once. */
export const record = pipe(
  programme,
  check((value) => JSON.stringify(value).length <= LONGEST_RECORD, told('content-too-long')),
)

/** Roles that are given; the owner's comes with founding the team. */
export const givenRole = picklist(['admin', 'editor', 'viewer'], told('right-unknown'))
export type GivenRole = 'admin' | 'editor' | 'viewer'
export type Role = 'owner' | GivenRole
