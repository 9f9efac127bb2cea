import type { DisplayInfo, ProgramMark } from './records'
import { DEFAULT_OUTPUT } from './records/program'

/** What a programme says of its outputs. */
export interface OutputPlan {
  readonly mark?: ProgramMark
  /** the built-in one first, then the programme's order */
  readonly outputs: readonly { readonly id: string; readonly isForSingers: boolean }[]
  /** output to display; of a deleted one it stays, in case that is brought back */
  readonly named: Readonly<Record<string, number>>
}

/** What this computer remembers from one service to the next. */
export interface DisplayMemory {
  /** all displays that were ever connected */
  readonly seen: readonly number[]
  /** output to the display that somebody has last chosen for it here */
  readonly chosen: Readonly<Record<string, number>>
}

/** What somebody wants to see, whether there is a display for it or not. */
export interface Wishes {
  /** the last opened first */
  readonly open: readonly string[]
  /** Where the hall's page is, or was before the cable went, while the built-in output has no display of its own. */
  readonly guest?: { readonly displayId: number; readonly look: string }
  /** displays that show the hall's page without an output of their own */
  readonly plain: readonly number[]
}

export interface Facts {
  readonly plan: OutputPlan
  readonly memory: DisplayMemory
  /** in whatever order */
  readonly displays: readonly Pick<DisplayInfo, 'id' | 'isOperators' | 'isPrimary'>[]
  readonly wishes: Wishes
}

/** A display that is lit. */
export interface Seat {
  readonly displayId: number
  /** whose window it is */
  readonly id: string
  /** the output whose look it has; another one while the hall's page is a guest there */
  readonly look: string
}

export const NO_FACTS: Facts = {
  plan: { outputs: [{ id: DEFAULT_OUTPUT, isForSingers: false }], named: {} },
  memory: { seen: [], chosen: {} },
  displays: [],
  wishes: { open: [], plain: [] },
}

const PLAIN = '__display_'
/** The window of a display without an output of its own; it shows the built-in one. */
export const namePlainWindow = (displayId: number) => `${PLAIN}${displayId}`
export const isPlainWindow = (id: string) => id.startsWith(PLAIN)

// ---- The plan: facts in, seats out ----

export const seatAll = (facts: Facts): readonly Seat[] =>
  facts.displays.flatMap(({ id }) => findSeat(facts, id) ?? [])

/** What is open and not seen, with the display that it waits for: one without a cable, or one where it is covered. */
export function listWaiting(facts: Facts): readonly { readonly id: string; readonly displayId?: number }[] {
  const { guest, plain } = facts.wishes
  const wanted = [
    ...listOpen(facts).map((id) => ({
      id,
      displayId: (id === DEFAULT_OUTPUT ? guest?.displayId : undefined) ?? findHome(facts, id),
    })),
    ...plain.map((displayId) => ({ id: namePlainWindow(displayId), displayId })),
  ]
  return wanted.filter(({ id }) => !isSeen(facts, id))
}

/** Of several on one display the hall's are seen before the singers', and the last opened before the others. */
function findSeat(facts: Facts, displayId: number): Seat | undefined {
  const { open, guest, plain } = facts.wishes
  const id = findFirst(facts, listOpen(facts), displayId)
  if (id !== undefined) return { displayId, id, look: id }
  const isGuest = open.includes(DEFAULT_OUTPUT) && guest?.displayId === displayId
  if (isGuest) return { displayId, id: DEFAULT_OUTPUT, look: guest.look }
  return plain.includes(displayId)
    ? { displayId, id: namePlainWindow(displayId), look: DEFAULT_OUTPUT }
    : undefined
}

/**
 * The display where an output belongs, connected or not: the one that the programme names, if this computer knows it. A
 * number from another computer may be that of the operator's display here.
 */
export function findHome({ plan, memory, displays }: Facts, id: string): number | undefined {
  const { [id]: named } = plan.named
  const { [id]: chosen } = memory.chosen
  if (isOperatorsDisplay({ displays }, named)) return chosen
  return named !== undefined && memory.seen.includes(named) ? named : (chosen ?? named)
}

function findFirst(facts: Facts, ids: readonly string[], displayId: number): string | undefined {
  const own = ids.filter((id) => findHome(facts, id) === displayId)
  return own.find((id) => !isForSingers(facts, id)) ?? own[0]
}

const isForSingers = ({ plan }: Facts, id: string) =>
  plan.outputs.some((output) => output.id === id && output.isForSingers)

const listIds = ({ outputs }: OutputPlan) => outputs.map(({ id }) => id)

/** One that was deleted is still wanted, in case that is undone. */
const listOpen = ({ plan, wishes }: Facts) => wishes.open.filter((id) => listIds(plan).includes(id))

export const isConnected = ({ displays }: Facts, displayId: number | undefined) =>
  displays.some(({ id }) => id === displayId)

/** On which the operator works. */
export const isOperatorsDisplay = ({ displays }: Pick<Facts, 'displays'>, displayId: number | undefined) =>
  displays.some(({ id, isOperators }) => isOperators && id === displayId)

const isSeen = (facts: Facts, id: string) => seatAll(facts).some((seat) => seat.id === id)

// ---- What happens changes the facts, never the seats ----

const wish = (facts: Facts, wishes: Partial<Wishes>): Facts => ({
  ...facts,
  wishes: { ...facts.wishes, ...wishes },
})

export function openOutput(facts: Facts, id: string): Facts {
  const { open, plain } = facts.wishes
  if (isPlainWindow(id)) return wish(facts, { plain: [...plain, Number(id.slice(PLAIN.length))] })
  const opened = wish(facts, { open: [id, ...open.filter((other) => other !== id)] })
  return id === DEFAULT_OUTPUT ? showHall(opened) : opened
}

/** F5. */
export const lightHall = (facts: Facts): Facts => openOutput(leaveOperators(facts), DEFAULT_OUTPUT)

/** Each output that has a display, and the hall's page where none of them covers it. */
export function openAll(before: Facts): Facts {
  const facts = leaveOperators(before)
  const { open } = facts.wishes
  const isMeant = (id: string) => id === DEFAULT_OUTPUT || findHome(facts, id) !== undefined
  const closed = listIds(facts.plan).filter((id) => !open.includes(id) && isMeant(id))
  return showHall(wish(facts, { open: [...open, ...closed] }))
}

/** What it has covered is seen again, unless that looks the same: then nothing would seem to close. */
export function closeOutput(facts: Facts, id: string): Facts {
  const { open, guest, plain } = facts.wishes
  const seat = seatAll(facts).find((seat) => seat.id === id)
  const closed = wish(facts, {
    open: open.filter((other) => other !== id),
    guest: id === DEFAULT_OUTPUT ? undefined : guest,
    plain: plain.filter((displayId) => id !== namePlainWindow(displayId)),
  })
  const beneath = seat && findSeat(closed, seat.displayId)
  return beneath && beneath.look === seat.look ? closeOutput(closed, beneath.id) : closed
}

export const closeAll = (facts: Facts): Facts => ({ ...facts, wishes: NO_FACTS.wishes })

/** Somebody says which display an output belongs on. An open one takes its window along. */
export function chooseDisplay(facts: Facts, id: string, displayId: number | undefined): Facts {
  const { plan, memory, wishes } = facts
  const { [id]: _named, ...named } = plan.named
  const { [id]: _chosen, ...chosen } = memory.chosen
  const home = findHome(facts, id)
  const isOpen = wishes.open.includes(id)
  // An open window stays, also when it is meant for no display any more.
  const place = displayId ?? (isOpen ? home : undefined)
  const next: Facts = {
    ...facts,
    plan: { ...plan, named: displayId === undefined ? named : { ...named, [id]: displayId } },
    memory: { ...memory, chosen: place === undefined ? chosen : { ...chosen, [id]: place } },
  }
  return settle(isOpen && place !== home ? openOutput(next, id) : next)
}

/** Cables come and go. Whoever loses a display waits for it. */
export function connect(facts: Facts, displays: Facts['displays']): Facts {
  const added = displays.filter(({ id }) => !isConnected(facts, id)).map(({ id }) => id)
  const seen = [...new Set([...facts.memory.seen, ...added])]
  const isNew = seen.length > facts.memory.seen.length
  const memory = isNew ? { ...facts.memory, seen } : facts.memory
  return added.reduce(offerToHall, settle({ ...facts, displays, memory }))
}

/**
 * Another programme, or other outputs in this one. What is lit stays lit, with what the programme has for that display now;
 * what it doesn't know any more gives way to the hall's page.
 */
export function takePlan(facts: Facts, plan: OutputPlan): Facts {
  const { open, guest, plain } = facts.wishes
  const isAnother = plan.mark !== facts.plan.mark
  const next = { ...facts, plan }
  const lit = seatAll(facts)
  const places = new Set([
    ...lit.map(({ displayId }) => displayId),
    ...open.map((id) => findHome(facts, id)),
    ...plain,
  ])
  const ids = listIds(plan)
  const stays = (id: string) =>
    id === DEFAULT_OUTPUT || !isAnother || (ids.includes(id) && places.has(findHome(next, id)))
  // The hall's page stays where it is, also when that was its own display only in the last programme.
  const home = findHome(facts, DEFAULT_OUTPUT)
  const isHome = open.includes(DEFAULT_OUTPUT) && home !== undefined
  const hall = guest ?? (isHome ? { displayId: home, look: DEFAULT_OUTPUT } : undefined)
  const known = wish(next, { open: open.filter(stays), plain: [] })
  const left = settle(wish(known, { guest: hall && renew(known, hall, isAnother) }))

  const isNew = (id: string) => isAnother || !listIds(facts.plan).includes(id)
  const vacant = [...places].filter((place) => place !== undefined && !findSeat(left, place))
  const heirs = vacant.flatMap((place) => findFirst(next, ids.filter(isNew), place!) ?? [])
  const taken = wish(left, { open: [...left.wishes.open, ...heirs] })
  const isStillLit = (displayId: number) =>
    plain.includes(displayId) || lit.some((seat) => seat.displayId === displayId)
  return wish(taken, {
    plain: vacant.filter((place) => isStillLit(place!) && !findSeat(taken, place!)) as number[],
  })
}

// ---- The hall's page ----

/** The operator's own display is only lent to the hall's page, also if somebody has chosen it where no other was. */
const leaveOperators = (facts: Facts) =>
  isOperatorsDisplay(facts, findHome(facts, DEFAULT_OUTPUT))
    ? chooseDisplay(facts, DEFAULT_OUTPUT, undefined)
    : facts

/** The hall's page opens on the best display, where another output may cover it. */
function showHall(facts: Facts): Facts {
  if (isSeen(facts, DEFAULT_OUTPUT) || isConnected(facts, findHome(facts, DEFAULT_OUTPUT)))
    return settle(facts)
  const [best] = facts.displays.toSorted(
    (one, other) =>
      rank(facts, one.id) - rank(facts, other.id) ||
      Number(one.isPrimary) - Number(other.isPrimary) ||
      one.id - other.id,
  )
  return best ? moveHall(facts, best.id) : facts
}

/** By itself it leaves only what isn't for the hall. One that waits takes what is meant for nobody else. */
function offerToHall(facts: Facts, displayId: number): Facts {
  const { open, guest } = facts.wishes
  const isAtHome = isConnected(facts, findHome(facts, DEFAULT_OUTPUT))
  if (!open.includes(DEFAULT_OUTPUT) || isAtHome || guest?.displayId === displayId) return facts
  const now = isSeen(facts, DEFAULT_OUTPUT) && guest ? rank(facts, guest.displayId) : undefined
  const isBetter =
    now === undefined ? rank(facts, displayId) === FREE : now > HALLS && rank(facts, displayId) < now
  const isFree = !findSeat(facts, displayId) || now === OPERATORS
  return isBetter && isFree ? moveHall(facts, displayId) : facts
}

const moveHall = (facts: Facts, displayId: number) =>
  wish(facts, { guest: { displayId, look: findLook(facts, displayId) } })

/** Its own display is there: it is no guest any more. */
const settle = (facts: Facts): Facts =>
  facts.wishes.guest && isConnected(facts, findHome(facts, DEFAULT_OUTPUT))
    ? wish(facts, { guest: undefined })
    : facts

const findOwner = (facts: Facts, displayId: number) => findFirst(facts, listIds(facts.plan), displayId)

const [FREE, HALLS, SINGERS, OPERATORS] = [1, 2, 3, 4]

/** How well a display suits the hall's page while its own isn't there. */
function rank(facts: Facts, displayId: number): number {
  if (isOperatorsDisplay(facts, displayId)) return OPERATORS
  const owner = findOwner(facts, displayId)
  return owner === undefined ? FREE : isForSingers(facts, owner) ? SINGERS : HALLS
}

/** People see what belongs there; singers’ lines are for nobody else. */
function findLook(facts: Facts, displayId: number): string {
  const owner = findOwner(facts, displayId)
  return owner === undefined || isForSingers(facts, owner) ? DEFAULT_OUTPUT : owner
}

/** It keeps its look for as long as the programme has that. */
const renew = (facts: Facts, guest: NonNullable<Wishes['guest']>, isAnother: boolean) =>
  isAnother || !listIds(facts.plan).includes(guest.look)
    ? { ...guest, look: findLook(facts, guest.displayId) }
    : guest
