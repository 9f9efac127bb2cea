/*
 * Plays events, written as short strings, against the seating functions and checks which look each
 * lit display ends up with. `happen` turns an event into a call that yields the next `Facts`, and
 * `look` reduces those to a map from display to look. A table of hand-picked stories comes first.
 * Then generated starts are explored step by step, with `judge` naming what is wrong with each
 * step, and different orders of the same events are compared. Both searches collect faults in a
 * map that must stay empty, so a failure prints one short example for each kind.
 */
import { expect, test } from 'vitest'
import { DEFAULT_OUTPUT as HALL } from './records/program'
import {
  chooseDisplay,
  closeAll,
  closeOutput,
  connect,
  type Facts,
  findHome,
  lightHall,
  listWaiting,
  NO_FACTS,
  type OutputPlan,
  openAll,
  openOutput,
  seatAll,
  takePlan,
} from './seats'

/**
 * AWAY is missing from `NAMES`, so no event can plug it in: an output named for it has its display
 * somewhere else.
 */
const [DESK, BEAMER, STAGE, STREAM, AWAY] = [1, 2, 3, 4, 9]
const NAMES: Readonly<Record<string, number>> = { DESK, BEAMER, STAGE, STREAM }

/**
 * The words are split at spaces in `happen`. The compiler accepts any word after `cable` or `to`,
 * and one that isn't in `NAMES` becomes an undefined display id.
 */
type Event =
  | 'F5'
  | 'all'
  | `${'open' | 'close' | 'cable'} ${string}`
  | `${string} to ${string}`
  | `next ${'programme' | 'but one'}`
  | 'delete stream'

/** Which look each lit display has. */
const look = (facts: Facts) => Object.fromEntries(seatAll(facts).map((seat) => [seat.displayId, seat.look]))

const describe = (ids: readonly number[]) =>
  ids.map((id) => ({ id, isOperators: id === DESK, isPrimary: false }))
/**
 * A key whose value is undefined still makes an output, only without a display. HALL comes first
 * even if it isn't named: `{ singers: STAGE }` gives the outputs HALL and singers, with 3 named
 * for the singers alone.
 */
const toPlan = (named: Readonly<Record<string, number | undefined>>, mark = 'today'): OutputPlan => ({
  mark,
  outputs: [HALL, ...Object.keys(named).filter((id) => id !== HALL)].map((id) => ({
    id,
    isForSingers: id === 'singers',
  })),
  named: Object.fromEntries(
    Object.entries(named).filter((entry): entry is [string, number] => entry[1] !== undefined),
  ),
})
/**
 * The two differ from the first plan in their mark and in their outputs: neither has `hall`, and
 * the second has HALL alone, so outputs that are open can drop out of the plan.
 */
const NEXT = toPlan({ stream: STREAM, singers: STAGE }, 'next')
const NEXT_BUT_ONE = toPlan({ [HALL]: STREAM }, 'next but one')

function begin(named: Readonly<Record<string, number | undefined>>, on: readonly number[]): Facts {
  // All four displays count as seen before, even those that aren't plugged in at the start. The
  // plan has to be there before `connect` gets the displays.
  const memory = { seen: [DESK, BEAMER, STAGE, STREAM], chosen: {} }
  return connect({ ...NO_FACTS, memory, plan: toPlan(named) }, describe(on))
}

function happen(facts: Facts, event: Event): Facts {
  const [what, id = '', where] = event.split(' ')
  const { displays } = facts
  // What is seated decides, not what is wished: F5 closes as soon as one display is lit, and
  // lights the hall otherwise.
  if (event === 'F5') return seatAll(facts).length > 0 ? closeAll(facts) : lightHall(facts)
  if (event === 'all') return openAll(facts)
  if (event === 'next programme') return takePlan(facts, NEXT)
  if (event === 'next but one') return takePlan(facts, NEXT_BUT_ONE)
  // Only the output goes. The mark and the entry in `named` stay, so this is still the same
  // programme, and an undo can bring back the old list.
  if (event === 'delete stream')
    return takePlan(facts, {
      ...facts.plan,
      outputs: facts.plan.outputs.filter((output) => output.id !== id),
    })
  if (what === 'open') return openOutput(facts, id)
  if (what === 'close') return closeOutput(facts, id)
  // Whatever is left by now has the form "output to display", so the first word is the output:
  // `stream to BEAMER` chooses display 2 for `stream`.
  if (what !== 'cable') return chooseDisplay(facts, what, NAMES[where])
  // A cable event toggles. A display that is plugged in goes to the front of the list, so `cable
  // BEAMER` twice turns [DESK, BEAMER] into [BEAMER, DESK].
  const isOn = displays.some((display) => display.id === NAMES[id])
  const others = displays.filter((display) => display.id !== NAMES[id])
  return connect(facts, isOn ? others : [...describe([NAMES[id]]), ...others])
}

// Each row has a title, the displays named for outputs, the displays plugged in at the start, the
// events, and the look of each lit display at the end. A display that isn't listed must be dark,
// so `{}` means that all are.
test.each<[string, Record<string, number | undefined>, number[], Event[], Record<number, string>]>([
  [
    'F5, then all',
    { singers: STAGE },
    [DESK, BEAMER, STAGE],
    ['F5', 'all'],
    { [BEAMER]: HALL, [STAGE]: 'singers' },
  ],
  [
    'the singers’ display first in the list',
    { singers: STAGE },
    [STAGE, DESK, BEAMER],
    ['F5'],
    { [BEAMER]: HALL },
  ],
  [
    'the same, and the hall’s is named',
    { [HALL]: BEAMER, singers: STAGE },
    [STAGE, DESK, BEAMER],
    ['F5'],
    { [BEAMER]: HALL },
  ],
  [
    'the projector switched on after F5',
    { singers: STAGE },
    [DESK, STAGE],
    ['F5', 'cable BEAMER'],
    { [BEAMER]: HALL },
  ],
  ['the livestream’s display off', { stream: STREAM }, [DESK, BEAMER], ['F5'], { [BEAMER]: HALL }],
  ['another computer’s livestream', { stream: AWAY }, [DESK, BEAMER], ['F5'], { [BEAMER]: HALL }],
  [
    'the projector’s cable slips',
    { stream: STREAM },
    [DESK, BEAMER],
    ['F5', 'all', 'cable BEAMER', 'cable BEAMER'],
    { [BEAMER]: HALL },
  ],
  [
    'an output put there by mistake',
    { stream: STREAM },
    [DESK, BEAMER, STREAM],
    ['F5', 'open stream', 'stream to BEAMER', 'stream to STREAM'],
    { [BEAMER]: HALL, [STREAM]: 'stream' },
  ],
  [
    'no names, the hall’s closed by hand, cables out and in',
    { hall: undefined, singers: undefined },
    [DESK, BEAMER, STAGE],
    ['all', 'cable STAGE', `close ${HALL}`, 'cable BEAMER', 'cable BEAMER'],
    {},
  ],
  [
    'somebody has chosen the only display at home',
    {},
    [DESK],
    [`${HALL} to DESK`, 'F5', 'cable BEAMER'],
    { [BEAMER]: HALL },
  ],
  ['the same, and F5 in the hall', {}, [DESK], [`${HALL} to DESK`, 'cable BEAMER', 'F5'], { [BEAMER]: HALL }],
  [
    'the hall’s own output on the projector',
    { hall: BEAMER, singers: STAGE },
    [DESK, BEAMER, STAGE],
    ['F5'],
    { [BEAMER]: 'hall' },
  ],
])('who is on the displays after %s', (_name, named, on, events, expected) => {
  expect(look(events.reduce(happen, begin(named, on)))).toEqual(expected)
})

// ---- Every programme, every set of displays, every order of events ----

const product = <T>(lists: readonly (readonly T[])[]): T[][] =>
  lists.reduce<T[][]>((all, list) => all.flatMap((one) => list.map((next) => [...one, next])), [[]])

/**
 * How many events in a row are played from each start. Setting the variable also replaces the
 * sample of starts by all of them.
 */
const DEPTH = Number(process.env.SEATS_DEPTH ?? 2)
/**
 * The order has to match the lists in `PLACES`, which are read by the same index.
 */
const IDS = [HALL, 'hall', 'stream', 'singers']
const EVENTS: readonly Event[] = [
  ...(['F5', 'all', 'next programme', 'next but one', 'delete stream'] as const),
  ...IDS.flatMap((id): Event[] => [`open ${id}`, `close ${id}`]),
  ...(['close __display_2', 'close __display_3', 'close __display_4'] as const),
  ...(['cable BEAMER', 'cable STAGE', 'cable STREAM'] as const),
  ...(['stream to BEAMER', 'stream to STREAM', 'singers to BEAMER', `${HALL} to BEAMER`] as const),
]

/** `null`: the programme has no such output; `undefined`: one without a display. */
const PLACES = product<number | null | undefined>([
  [undefined, BEAMER, AWAY, DESK],
  [null, BEAMER, AWAY],
  [null, STREAM, BEAMER, AWAY],
  [null, STAGE, BEAMER, undefined],
])
/**
 * 0 stands for a display that isn't plugged in and is filtered out, which leaves 8 sets, each with
 * the desk.
 */
const CONNECTED = product([[DESK], [0, BEAMER], [0, STAGE], [0, STREAM]]).map((ids) => ids.filter(Boolean))
/**
 * 4 × 3 × 4 × 4 plans with 8 sets of displays each make 1536 starts. Every seventh leaves 220, and
 * since 7 and 8 share no factor, the sample still goes through all the sets.
 */
const ALL_STARTS = PLACES.flatMap((places) => {
  const named = IDS.flatMap((id, at) => (places[at] === null ? [] : [[id, places[at] ?? undefined] as const]))
  return CONNECTED.map((on) => begin(Object.fromEntries(named), on))
})
/** A second's worth of them. `SEATS_DEPTH=4` plays every sequence of four events from every start, for half an hour. */
const STARTS = process.env.SEATS_DEPTH ? ALL_STARTS : ALL_STARTS.filter((_, at) => at % 7 === 0)

/**
 * The keys of both sides count, so a display that is lit on one side only differs too.
 */
const differing = (one: Record<string, string>, other: Record<string, string>) =>
  Object.keys({ ...one, ...other }).filter((id) => one[id] !== other[id])

/** What is wrong with the way from one plan to the next. */
function* judge(facts: Facts, event: Event, after: Facts): Generator<string> {
  const [now, then] = [look(facts), look(after)]
  const [kind, id] = event.split(' ')
  const changed = differing(now, then)
  const darkened = changed.filter((displayId) => !(displayId in then))
  const isLit = Object.keys(now).length > 0
  // Another programme and a deleted output count as opening: they may change what a display shows,
  // but not darken it.
  const isOpening = ['all', 'open', 'next', 'delete'].includes(kind) || (kind === 'F5' && !isLit)
  if (isOpening && darkened.length > 0) yield 'opening darkens a display'
  if (kind === 'F5' && isLit === Object.keys(then).length > 0) yield 'F5 does nothing'
  if (kind === 'open' && changed.length > 1) yield 'opening one changes another'
  if (kind === 'close' && changed.length > 1) yield 'closing one changes another'
  // Closing has to change something exactly when the output had a seat. One that was merely
  // waiting, or not open at all, must leave the displays as they are.
  const isSeen = seatAll(facts).some((seat) => seat.id === id)
  if (kind === 'close' && isSeen !== changed.length > 0)
    yield 'closing one changes nothing, or closes what is unseen'
  if (event.includes(' to ') && !facts.wishes.open.includes(kind) && changed.length > 0)
    yield 'a display chosen for a closed output changes what is lit'
  if (then[DESK] && !now[DESK] && after.displays.length > 1)
    yield 'the operator’s display is lit beside another'
  // The operator's display may be lit only while it is the sole one plugged in.
  if (then[DESK] && after.displays.length > 1) yield 'the operator’s display stays lit beside another'
  if (listWaiting(after).some((waiting) => waiting.id === HALL && waiting.displayId === undefined))
    yield 'the hall’s page waits for no display'
  const known = after.plan.outputs.map((output) => output.id)
  if (seatAll(after).some((seat) => !known.includes(seat.look)))
    yield 'a display looks like an output that has gone'
  if (kind === 'cable') yield* judgeCable(facts, event, after)
}

function* judgeCable(facts: Facts, event: Event, after: Facts): Generator<string> {
  const [now, then] = [look(facts), look(after)]
  const displayId = String(NAMES[event.split(' ')[1]])
  const elsewhere = differing(now, then).filter((id) => id !== displayId)
  if (after.displays.length < facts.displays.length) {
    if (elsewhere.length > 0) yield 'a cable that goes changes another display'
    // The same event again puts the cable back, and the displays should then look as they did
    // before it was pulled.
    const isBack = differing(now, look(happen(after, event))).length === 0
    const page = seatAll(facts).find(({ id }) => id === HALL)
    const isWaiting = facts.wishes.open.includes(HALL) && !page
    // The hall's page may take it, or leave the singers' for it, as for any that is plugged in.
    const mayMove = isWaiting || (page && page.displayId !== Number(displayId))
    if (!isBack && !mayMove) yield 'a cable put back changes what is lit'
  } else if (elsewhere.length > 0) {
    // These are the seats as they were before the new display came. Only the hall's page may have
    // left its place, and only for a better one.
    const left = seatAll(facts).filter((seat) => elsewhere.includes(String(seat.displayId)))
    if (left.length !== 1 || left[0].id !== HALL)
      yield 'a new display changes what was opened by hand elsewhere'
    const owners = after.plan.outputs.filter(({ id }) => findHome(after, id) === left[0].displayId)
    // `every` holds for an empty list, so a display that is nobody's home needs the check of the
    // length.
    const isSingers = owners.length > 0 && owners.every(({ isForSingers }) => isForSingers)
    const isBetter = left[0].displayId === DESK || isSingers || findHome(after, HALL) === Number(displayId)
    if (!isBetter) yield 'the hall’s page leaves a display that suits it'
    if (!(displayId in then)) yield 'a display that stays dark changes another'
  }
}

/**
 * The same displays in reverse order: every event must lead to the same look from here.
 */
const turned = (facts: Facts): Facts => ({ ...facts, displays: facts.displays.toReversed() })
/**
 * The ids are sorted, so states that differ only in the order of the list are followed up once.
 * `memory.seen` isn't part of the key either.
 */
const keyOf = ({ plan, memory, displays, wishes }: Facts) =>
  JSON.stringify([plan, memory.chosen, displays.map(({ id }) => id).toSorted(), wishes])

test('whatever happens in whatever order, no display goes dark by what is opened elsewhere', () => {
  const faults = new Map<string, string>()
  let steps = 0
  for (const start of STARTS) {
    const met = new Set([keyOf(start)])
    let edge = [start]
    for (let depth = 0; depth < DEPTH; depth++) {
      const next: Facts[] = []
      for (const facts of edge) {
        // Leaves out events for outputs that the present plan lacks. Events whose word isn't in
        // `IDS`, such as cables or `close __display_2`, are played regardless.
        const isKnown = (event: Event) => {
          const id = event.split(' ')[event.includes(' to ') ? 0 : 1]
          return !IDS.includes(id) || facts.plan.outputs.some((output) => output.id === id)
        }
        for (const event of EVENTS.filter(isKnown)) {
          steps++
          const after = happen(facts, event)
          const wrong = [...judge(facts, event, after)]
          if (differing(look(after), look(happen(turned(facts), event))).length > 0)
            wrong.push('the order of the list decides')
          for (const what of wrong) {
            const example = `${keyOf(facts)} ${event}: ${JSON.stringify([look(facts), look(after)])}`
            // Keeps the shortest example of each fault, which is the easiest to read when the test
            // fails.
            if (example.length < (faults.get(what)?.length ?? Infinity)) faults.set(what, example)
          }
          const key = keyOf(after)
          // A state met before isn't explored again, but the step that led to it has been judged
          // by now.
          if (!met.has(key)) next.push(after)
          met.add(key)
        }
      }
      edge = next
    }
  }
  // Without this, an empty list of starts or events would pass as faultless.
  expect(steps).toBeGreaterThan(1000)
  expect(Object.fromEntries(faults)).toEqual({})
}, 600_000)

test('the same displays and wishes give the same seats, in whatever order they came', () => {
  const faults = new Map<string, string>()
  const events: Event[] = [
    'F5',
    'all',
    ...IDS.map((id): Event => `open ${id}`),
    'cable BEAMER',
    'cable STAGE',
    'cable STREAM',
  ]
  for (const start of STARTS) {
    const ends = new Map<string, Facts>()
    const play = (facts: Facts, done: readonly Event[]) => {
      // Sorted, so that all orders of the same events share a key: `open stream` and `cable
      // BEAMER` meet under `cable BEAMER,open stream`. The first order to arrive is what the
      // others are compared with.
      const key = done.toSorted().join()
      const before = ends.get(key)
      if (!before) ends.set(key, facts)
      else if (differing(look(before), look(facts)).length > 0 && !isKnown(start, before, facts, done)) {
        const example = `${keyOf(start)} ${done}: ${JSON.stringify([look(before), look(facts)])}`
        if (example.length < (faults.get('order')?.length ?? Infinity)) faults.set('order', example)
      }
      // The check comes after the comparison, so sequences are one event longer than `DEPTH`:
      // three by default.
      if (done.length > DEPTH) return
      for (const event of events) {
        const id = event.split(' ')[1]
        const isThere = !IDS.includes(id) || start.plan.outputs.some((output) => output.id === id)
        // F5 is left out once something is lit, because it would close everything, and the order
        // would rightly matter. Each event is played at most once, as a second cable event would
        // undo the first.
        const isClosing = event === 'F5' && seatAll(facts).length > 0
        if (isThere && !isClosing && !done.includes(event)) play(happen(facts, event), [...done, event])
      }
    }
    play(start, [])
  }
  expect(Object.fromEntries(faults)).toEqual({})
}, 600_000)

/** Two outputs were opened by hand for one display, or the hall's page goes where nobody has said which display it has. */
function isKnown(start: Facts, one: Facts, other: Facts, done: readonly Event[]): boolean {
  // F5 counts as opening HALL, and outputs without a home drop out. If `stream` and `singers` both
  // have BEAMER, the homes are [2, 2], and the last one opened may win.
  const homes = done.flatMap((event) =>
    event.startsWith('open') || event === 'F5' ? (findHome(start, event.split(' ')[1] ?? HALL) ?? []) : [],
  )
  if (new Set(homes).size < homes.length) return true
  const isHallAway = (facts: Facts) => !facts.displays.some(({ id }) => id === findHome(facts, HALL))
  // If the looks agree once the guest is taken out of the wishes, the guest alone made the
  // difference.
  const withoutGuest = (facts: Facts) => look({ ...facts, wishes: { ...facts.wishes, guest: undefined } })
  return isHallAway(one) && differing(withoutGuest(one), withoutGuest(other)).length === 0
}

test('nothing is left of what is closed', () => {
  for (const start of STARTS) expect(closeAll(openAll(start)).wishes).toEqual(NO_FACTS.wishes)
})

test('an output that was deleted by mistake is back on its display with the undo', () => {
  for (const start of STARTS) {
    // Once with everything opened directly, and once with F5 before it, as the two ways may leave
    // different wishes behind.
    for (const facts of [openAll(start), openAll(happen(start, 'F5'))]) {
      const undone = takePlan(happen(facts, 'delete stream'), facts.plan)
      expect(look(undone)).toEqual(look(facts))
    }
  }
})
