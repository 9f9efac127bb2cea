import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProjectionData } from '../../../bridge/records'
import type { BibleFrame, BibleSlide, Slide } from '../../../bridge/records/program'
import { Dice } from '../../../scripts/torture/dice'
import { countPlaces, getPlace } from '../../program/cursors'
import { darken, getHallIndex } from '../../program/hall'
import { isSlideOf } from '../../program/items'
import { generateId } from '../../program/records'
import { bible, held, notice, openProgram, output, passage, song } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import type { Press, Turner } from '../../program/turning'
import { keepOutputsInPlace } from './keep-in-place'
import { projectCurrent, projectSoon, resumeHall } from './on-air'
import { useProjectorStore } from './projector-store'
import { turnPage } from './turn-page'
import { openWindows } from './windows.fixture'

/** A long service at random, in which three screens of different shapes show readings in letters of different sizes. */

const VERSES = 17
const OUTPUTS = ['Hall', 'Stage', 'Overflow']
const SIZES = [40, 55, 70, 90]

let wall: Record<string, ProjectionData> = {}
vi.stubGlobal('openOutputs', { takePlan: async () => {} })
vi.stubGlobal('church', {
  projectSlideTo: async (id: string, page: ProjectionData) => {
    wall[id] = page
  },
})

let stop: () => void
beforeEach(() => {
  vi.useFakeTimers()
  wall = {}
  useProjectorStore.setState({ ...useProjectorStore.getInitialState(), ...openWindows(...OUTPUTS) }, true)
  const reading = (id: string): BibleSlide => ({ ...bible(id), passages: [passage(3, VERSES)] })
  openProgram({
    program: [
      notice('a'),
      reading('b'),
      song('c', ['c1', 'c2', 'c3']),
      reading('d'),
      song('e', ['e1', 'e2']),
    ],
    profiles: OUTPUTS.map((id, index) =>
      output(id, { styleOverrides: { text: { fontSize: SIZES[index] } } }),
    ),
  })
  stop = keepOutputsInPlace()
})
afterEach(() => {
  stop()
  vi.useRealTimers()
})

/** As the preview does: how many verses fit depends on the letters, and on how the lines break on that screen. */
function measure(): void {
  for (const slide of held().program) {
    if (!isSlideOf(slide, 'bible')) continue
    for (const [shape, { id, styleOverrides }] of held().profiles.entries()) {
      if (slide.framesByProfile?.[id]?.dirty === false) continue
      const frames: BibleFrame[] = []
      let room = 0
      for (let verse = 0; verse < VERSES; verse++) {
        const height = (styleOverrides?.text?.fontSize ?? 48) * (1 + ((verse * (shape + 2)) % 3))
        const start = room < height ? verse : frames.pop()!.startVerseIndex
        room = (room < height ? 480 : room) - height
        frames.push({ passageIndex: 0, startVerseIndex: start, endVerseIndex: verse })
      }
      held().initBibleFrames(slide.id, id, frames)
    }
  }
}

async function settle(): Promise<void> {
  measure()
  await vi.runAllTimersAsync()
}

/** Right after the last one, which may have been a rehearsal. */
async function beginNextService(how: 'from the start' | 'by a click'): Promise<void> {
  if (how === 'from the start') {
    held().resetToStart()
    projectSoon()
  } else {
    const { statuses } = useProjectorStore.getState()
    useProjectorStore.setState({ statuses: {} })
    held().leaveHall()
    held().setCurrentIndex(0)
    useProjectorStore.setState({ statuses })
    await projectCurrent()
  }
  await settle()
}

const versesOn = (id: string) => [...wall[id].content.matchAll(/verse 3:(\d+)/g)].map(([, verse]) => +verse)
const pages = () => OUTPUTS.map((id) => wall[id].content)

test.each([1, 2, 3, 4, 5])(
  'no look moves the wall, and no key leaves out a verse (game %i)',
  async (seed) => {
    const dice = new Dice(seed)
    const any = () => dice.below(held().program.length)
    const looks: Record<string, () => void> = {
      'a click': () => held().setCurrentIndex(any()),
      'a tab': () => held().setActiveProfile(dice.pick(OUTPUTS)),
      'other letters': () =>
        held().updateProfileStyleOverrides(dice.pick(OUTPUTS), { text: { fontSize: dice.pick(SIZES) } }),
      'an item moved': () => held().moveSlide(any(), any()),
      'an edit that is left': () => {
        held().startEditing(held().program[any()].id)
        held().cancelEditing()
      },
      'the overview': () => held().toggleOverviewMode(),
    }
    await settle()
    await projectCurrent()
    const played: string[] = []
    for (let step = 0; step < 200; step++) {
      const before = pages()
      const [what, look] = dice.pick(Object.entries(looks))
      const isLook = dice.below(3) === 0
      played.push(isLook ? what : 'a key')
      const story = `${seed}: ${played.slice(-8).join(', then ')}`
      if (isLook) {
        look()
        await settle()
        expect(pages(), story).toEqual(before)
        continue
      }
      const shown = held().hall?.slide
      const read = OUTPUTS.map((id) => versesOn(id).at(-1))
      // Whoever turns pages from afar goes through all of it, whatever the operator looks at.
      const place = held().hall
      turnPage({ by: 'hall', direction: 1 })
      await settle()
      const isTurned = held().hall !== place
      if (!isTurned) await beginNextService(dice.pick(['from the start', 'by a click']))
      const now = held().hall?.slide
      if (now?.type === 'bible' && now.id !== shown?.id)
        expect(
          OUTPUTS.map((id) => versesOn(id)[0]),
          story,
        ).toEqual([1, 1, 1])
      if (shown?.type !== 'bible') continue
      const isOver = !isTurned || held().hall?.slide?.id !== shown.id
      for (const [index, id] of OUTPUTS.entries()) {
        const next = isOver ? VERSES + 1 : versesOn(id)[0]
        expect(next, `${id}, ${story}`).toBeLessThanOrEqual(read[index]! + 1)
      }
    }
  },
)

/** The service as people are told that it goes: which page of each item comes next. */
class Guide {
  private readonly places = new Map<string, number>()
  /** left at their last page */
  private readonly over = new Set<string>()
  private held: (string | undefined)[] = []
  /** The service begins anew: the next press shows what is chosen. */
  isOver = false
  /** Behind the black wall another item has come to the place of the one that was there. */
  isOther = false

  /** Whatever nobody has before them any more stands at its first page, if it was left at its last. */
  leave(): void {
    const { program, currentIndex, hall, mark } = held()
    const now = [program[currentIndex]?.id, hall?.mark === mark ? hall.slide?.id : undefined]
    for (const id of new Set(this.held)) {
      const slide = program.find((one) => one.id === id)
      if (!id || !slide || now.includes(id)) continue
      if (id === this.held[1]) this.over.delete(id)
      if ((this.places.get(id) ?? 0) < countPlaces(slide) - 1) continue
      this.places.delete(id)
      this.over.add(id)
    }
    this.held = now
  }

  enter(index: number): string | undefined {
    return this.nameOf(this.findFilled(index, 1))
  }

  note(): void {
    const { hall, mark } = held()
    if (!hall?.slide || isBlack() || hall.mark !== mark) return
    const { id } = hall.slide
    this.over.delete(id)
    this.places.set(id, getPlace(hall.slide))
  }

  /** Another item stands in its place. */
  forget(id: string): void {
    this.places.delete(id)
    this.over.delete(id)
  }

  /** With the last screen and the first, everything else goes to its first page. */
  rewind(kept: readonly number[]): void {
    const ids = kept.map((index) => held().program[index]?.id)
    for (const id of this.places.keys()) if (!ids.includes(id)) this.places.delete(id)
    this.over.clear()
  }

  /** How things were left is forgotten with the page, and with another programme. */
  forgetEnds = () => this.over.clear()

  beginAnew(): void {
    this.places.clear()
    this.over.clear()
    this.isOver = true
  }

  /** What stands on the wall after a press. */
  foretell({ by, direction }: Press): string | undefined {
    const { program, currentIndex, hall, mark } = held()
    if (hall && hall.mark !== mark) return seenNow()
    const place = program.findIndex(({ id }) => id === hall?.slide?.id)
    const isTheirs = by === 'hall' && !isBlack() && !this.isOver
    // An empty place stands for the next item, which people may have before them.
    const isThere =
      currentIndex === place ||
      (!isBlack() &&
        program[currentIndex].placeholder &&
        this.findFilled(currentIndex, direction) === program[place])
    const isUnseen = !isThere || this.isOther || (this.isOver && (isBlack() || getPlace(hall!.slide!) > 0))
    if (!isTheirs && isUnseen) return this.step(currentIndex, direction)
    const slide = program[place]
    const next = getPlace(slide) + direction
    if (next >= 0 && next < countPlaces(slide)) return `${slide.id}${next}`
    return this.step(place + direction, direction, true)
  }

  private step(index: number, direction: 1 | -1, isLeft = false): string | undefined {
    const slide = this.findFilled(index, direction)
    const isBack = direction === -1 && slide && (isLeft || slide !== held().program[index])
    if (isBack && this.over.has(slide.id)) return `${slide.id}${Math.max(countPlaces(slide) - 1, 0)}`
    return this.nameOf(slide) ?? seenNow()
  }

  private readonly nameOf = (slide: Slide | undefined) =>
    slide && `${slide.id}${this.places.get(slide.id) ?? 0}`

  private findFilled(from: number, direction: 1 | -1): Slide | undefined {
    const { program } = held()
    const rest = direction === 1 ? program.slice(from) : program.slice(0, from + 1).toReversed()
    return rest.find((slide) => !slide.placeholder)
  }
}

const isBlack = () => held().hall?.phase === 'black' || held().hall?.slide === undefined

const seenNow = () => {
  const { hall } = held()
  return isBlack() ? 'black' : hall?.slide && `${hall.slide.id}${getPlace(hall.slide)}`
}

test.each([1, 2, 3, 104, 177, 206])(
  'whoever turns the page, in whatever state, everybody sees what they expect (game %i)',
  async (seed) => {
    const dice = new Dice(seed)
    const write = (verses: number) => Array.from({ length: verses }, () => dice.roll().toString(36).repeat(2))
    const service = () => [
      { ...notice('o'), placeholder: true },
      song('a', write(3)),
      { ...song('b', []), placeholder: true },
      notice('c'),
      song('d', write(2)),
      { ...notice('e'), placeholder: true },
      song('f', write(2)),
    ]
    openProgram({ program: service() })
    useProjectorStore.setState({ ...openWindows('__default__') })
    vi.stubGlobal('church', {
      projectSlide: async () => {},
      projectSlideTo: async () => {},
      clearProjector: async () => {},
    })
    await settle()
    await projectCurrent()
    let guide = new Guide()
    guide.note()
    const played: string[] = []
    const expectSeen = (expected: string | undefined) =>
      expect(seenNow(), `${seed}: ${played.slice(-8).join(', then ')}`).toBe(expected)
    const press = async (press: Press) => {
      const { hall } = held()
      const expected = guide.foretell(press)
      turnPage(press)
      await settle()
      expectSeen(expected)
      if (held().hall === hall) return guide.leave()
      guide.isOver = guide.isOther = false
      guide.note()
      guide.leave()
    }
    const look = () => {
      const index = dice.below(held().program.length)
      held().setCurrentIndex(index)
      guide.enter(index)
      return index
    }
    let another: (Partial<ReturnType<typeof held>> & { guide: Guide }) | undefined
    const events: Record<string, () => unknown> = {
      'a look': look,
      black: () => held().setHall(darken(held().hall!)),
      'another programme and back': () => {
        const { mark, program, currentIndex } = held()
        const program2 = service().slice(0, 3)
        const next = another ?? {
          ...{ mark: generateId(), currentIndex: 2, program: program2, guide: new Guide() },
        }
        another = another ? undefined : { mark, program, currentIndex, guide }
        const { guide: other, ...state } = next
        guide = other
        guide.forgetEnds()
        useProgramStore.setState({ ...state, leftAtEnd: [] })
      },
      'a page that starts anew': () => {
        const { hall, mark, program, currentIndex } = structuredClone({ ...pickPlain(held()) })
        openProgram({ program, currentIndex })
        guide.forgetEnds()
        useProgramStore.setState({ mark })
        // The main process reports the screens.
        useProjectorStore.setState({ ...openWindows('__default__') })
        resumeHall(hall)
      },
      'an edit that is left': () => {
        if (another) return
        held().startEditing('f')
        held().cancelEditing()
      },
      'another song in the place of one, or in an empty one': () => {
        if (another) return
        const id = dice.pick(['a', 'b', 'd', 'f'])
        held().updateSlide(id, { sections: write(3), placeholder: undefined })
        guide.forget(id)
        guide.isOther ||= isBlack() && held().hall?.slide?.id === id
      },
      'the end and the next service': async () => {
        if (another) return
        useProjectorStore.setState({ statuses: {} })
        const kept = [held().currentIndex, getHallIndex(held())]
        held().leaveHall()
        guide.rewind(kept)
        if (dice.below(2) > 0) look()
        guide.leave()
        held().beginRun([], false)
        guide.rewind([held().currentIndex])
        const expected = guide.enter(held().currentIndex) ?? ''
        useProjectorStore.setState({ ...openWindows('__default__') })
        await projectCurrent()
        // Behind the last item there is nothing to show.
        if (expected) expectSeen(expected)
        guide.isOver = guide.isOther = false
        guide.note()
      },
      'from the start': () => {
        if (another) return
        held().resetToStart()
        guide.beginAnew()
      },
    }
    // It was rehearsed before.
    for (let page = 0; page < 9; page++) await press({ by: 'hall', direction: 1 })
    for (let step = 0; step < 300; step++) {
      if (dice.below(2) > 0) {
        const [what, happen] = dice.pick(Object.entries(events))
        played.push(what)
        await happen()
        await settle()
        guide.leave()
      } else {
        const by = dice.pick<Turner>(['operator', 'hall'])
        const direction = dice.pick([1, 1, 1, -1] as const)
        played.push(`${by} ${direction}`)
        await press({ by, direction })
      }
    }
  },
)

const pickPlain = ({ hall, mark, program, currentIndex }: ReturnType<typeof held>) => ({
  ...{ hall, mark, program, currentIndex },
})
