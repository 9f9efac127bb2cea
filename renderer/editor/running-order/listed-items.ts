import type { Slide } from '../../../bridge/records/program'
import type { ProgramState } from '../../program/state'

type Items = readonly Slide[]

const looksTheSame = (a: Slide, b: Slide) =>
  a === b || (a.id === b.id && a.type === b.type && a.title === b.title && a.placeholder === b.placeholder)

/**
 * Selects the items for the list, which shows little of them: a step inside an item or a second of a playing
 * video leaves the selection as it was.
 */
export function createListedItems(): (state: ProgramState) => Items {
  let listed: Items = []
  return ({ program }) => {
    const isSame =
      program.length === listed.length && program.every((item, i) => looksTheSame(item, listed[i]))
    if (!isSame) listed = program
    return listed
  }
}
