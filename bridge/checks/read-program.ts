import { generateId } from '../generate-id'
import type { ProgramDocument } from '../records/program'
import type { PartialSlideStyle } from '../records/style'
import { type Filling, type Said, say } from '../say'
import { DamagedProgram } from './damaged-program'
import { leaveOutUnknown } from './leave-out-unknown'
import { fromHosts, type MayName } from './media-sources'
import { type DataPath, find, mend } from './mend'
import { partialStyle, programSchema } from './program-schema'
import { refuseMedia } from './refuse-media'
import { refuseOversize } from './refuse-oversize'

export interface ReadProgram {
  readonly document: ProgramDocument
  /** what the operator should know of a programme that was mended; absent when nothing was lost */
  readonly warning?: Required<Said>
  /** The document lacks something that the data hold, whatever it is. Written over them, that would be lost. */
  readonly isPartial?: true
}

/**
 * The door for every programme that this program hasn't written itself: files, uploads, cloud spaces, other programs.
 * Whoever is through it holds what the records promise. Gaps are filled; what can't be used, and files that `mayName`
 * doesn't allow, are left out and told of. Throws `DamagedProgram` when an item has lost what it consists of, and when a
 * programme is larger than any service.
 */
export function readProgram(data: unknown, mayName: MayName = fromHosts(new Set())): ReadProgram {
  const { data: known, dropped } = leaveOutUnknown(data)
  const read = readKnown(known, mayName)
  if (dropped.length === 0) return read
  const loss = say('parts-dropped', { count: dropped.length, places: nameItems(data, dropped) })
  const warning = read.warning ? say('both-lines', { first: loss, second: read.warning }) : loss
  return { ...read, warning, isPartial: true }
}

function readKnown(data: unknown, mayName: MayName): ReadProgram {
  refuseOversize(data, (path, what) => {
    throw new DamagedProgram(say('too-much-to-open', { places: nameList(data, path), what: say(what) }))
  })
  const { data: own, refused } = refuseMedia(data, mayName)
  const mended = mendProgram(own)
  if (refused.length === 0) return mended
  const refusal = say('media-refused', { count: refused.length, places: nameItems(data, refused) })
  const { warning: first, isPartial } = mended
  const named = listNamedPictures(mended.document)
  const isLost = (path: DataPath) => !named.has(String(find(data, path)))
  return {
    ...mended,
    warning: first ? say('both-lines', { first, second: refusal }) : refusal,
    ...((isPartial || refused.some(isLost)) && { isPartial: true }),
  }
}

/** What manuscripts name, the pictures of their sermon's pages among it: those come back from there. */
function listNamedPictures({ program }: ProgramDocument): ReadonlySet<string> {
  const manuscripts = program.map((item) => (item.type === 'sermon' && item.manuscript) || '')
  return new Set(manuscripts.flatMap((text) => text.split(/[()<>"'\n]/)).map((piece) => piece.trim()))
}

/**
 * Asks what `readProgram` will ask, before a programme is saved. Throws `DamagedProgram` for one that it would refuse:
 * its work would be lost. Answers what the operator should know of one that would come back without a part of it.
 */
export function checkOpensAgain(programme: ProgramDocument): Required<Said> | undefined {
  refuseOversize(programme, (path, what) => {
    throw new DamagedProgram(say('too-much-to-save', { places: nameList(programme, path), what: say(what) }))
  })
  if (mendData(programme).dropped.length === 0) return undefined
  // As it will stand in the file, which has no room for what is undefined or no number.
  const { dropped } = mendData(JSON.parse(JSON.stringify(programme)))
  return dropped.length > 0 ? say('not-read-again', { places: nameItems(programme, dropped) }) : undefined
}

const mendData = (data: unknown) =>
  mend(programSchema, data, (path, value) => refuseWithoutContent(data, path, value))

/** The same for a programme that has been through the door before, or that was written here. */
export function mendProgram(data: unknown): ReadProgram {
  const { data: document, dropped } = mendData(data)
  // A later version may have written more than this one knows.
  const isMore = ([key, value]: [string, unknown]) => value !== null && !(key in document)
  const isPartial = dropped.length > 0 || Object.entries(Object(data)).some(isMore)
  return {
    document: {
      ...document,
      program: withOwnIds(document.program),
      profiles: withOwnIds(document.profiles),
    },
    ...(isPartial && { isPartial }),
    ...(dropped.length > 0 && {
      warning: say('parts-dropped', { count: dropped.length, places: nameItems(data, dropped) }),
    }),
  }
}

/** A style that others have made, without what can't be drawn. */
export const readStyle = (data: unknown): PartialSlideStyle =>
  typeof data === 'object' && data !== null ? mend(partialStyle, data, () => {}).data : {}

/** The lists that an item or a passage consists of. */
const CONTENTS: Readonly<Record<string, 'lyrics' | 'pages' | 'verses' | 'sermon-pages'>> = {
  sections: 'lyrics',
  pages: 'pages',
  passages: 'verses',
  verses: 'verses',
  projectionSlides: 'sermon-pages',
}

function refuseWithoutContent(data: unknown, path: DataPath, value: unknown): void {
  const [list, index] = path
  if (list !== 'program' && path.length > 0) return
  if (typeof index !== 'number') throw new DamagedProgram(say('no-program'))
  if (path.length === 2) throw new DamagedProgram(say('item-unreadable', { place: nameItem(data, index) }))
  const lost = CONTENTS[path.at(-1)!]
  if (lost && value !== null) {
    throw new DamagedProgram(say('item-incomplete', { place: nameItem(data, index), what: say(lost) }))
  }
}

/** Items and outputs are told apart by their ids, so none may stand twice. */
function withOwnIds<T extends { readonly id: string }>(list: readonly T[]): readonly T[] {
  const taken = new Set<string>()
  return list.map((entry) => {
    const own = entry.id && !taken.has(entry.id) ? entry : { ...entry, id: generateId() }
    taken.add(own.id)
    return own
  })
}

const nameList = (data: unknown, path: DataPath) =>
  path.join() === 'program' ? say('the-program') : nameItems(data, [path])

const MAX_NAMED = 3

function nameItems(data: unknown, found: readonly DataPath[]): Filling {
  // Of several things in one place, the place is named once.
  const places = new Map<unknown, Said>(
    found.map(([list, index]) =>
      list === 'program' && typeof index === 'number'
        ? [index, nameItem(data, index)]
        : ['', say('the-styles')],
    ),
  )
  const names = [...places.values()].slice(0, MAX_NAMED)
  return places.size > MAX_NAMED ? say('names-and-more', { names }) : names
}

function nameItem(data: unknown, index: number): Said {
  const { title } = ((data as ProgramDocument).program[index] ?? {}) as { readonly title?: unknown }
  const number = index + 1
  return typeof title === 'string' && title
    ? say('item-with-title', { number, title: title.slice(0, 20) })
    : say('item-number', { number })
}
