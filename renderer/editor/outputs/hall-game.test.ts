import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProjectionData } from '../../../bridge/records'
import type { BibleFrame, BibleSlide, Slide } from '../../../bridge/records/program'
import { Dice } from '../../../scripts/torture/dice'
import { countPlaces, getPlace, setPlace } from '../../program/cursors'
import { isSlideOf } from '../../program/items'
import { generateId } from '../../program/records'
import { bible, held, notice, openProgram, output, passage, song } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import type { Turner } from '../../program/turning'
import { keepOutputsInPlace } from './keep-in-place'
import { projectCurrent, projectSoon, resumeHall } from './on-air'
import { useProjectorStore } from './projector-store'
import { turnPage } from './turn-page'

/** A long service at random, in which three screens of different shapes show readings in letters of different sizes. */

const VERSES = 17
const OUTPUTS = ['Hall', 'Stage', 'Overflow']
const SIZES = [40, 55, 70, 90]

let wall: Record<string, ProjectionData> = {}
vi.stubGlobal('church', {
  projectSlideTo: async (id: string, page: ProjectionData) => {
    wall[id] = page
  },
})

let stop: () => void
beforeEach(() => {
  vi.useFakeTimers()
  wall = {}
  const instances = Object.fromEntries(OUTPUTS.map((id) => [id, true]))
  useProjectorStore.setState({ ...useProjectorStore.getInitialState(), instances }, true)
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
      if (!isTurned) {
        held().resetToStart()
        projectSoon()
        await settle()
      }
      if (shown?.type !== 'bible') continue
      const isOver = !isTurned || held().hall?.slide?.id !== shown.id
      for (const [index, id] of OUTPUTS.entries()) {
        const next = isOver ? VERSES + 1 : versesOn(id)[0]
        expect(next, `${id}, ${story}`).toBeLessThanOrEqual(read[index]! + 1)
      }
    }
  },
)

/** What stands on the wall after a press, by the rules that people are told. */
function foretell(by: Turner): string | undefined {
  const { program, currentIndex, hall, mark } = held()
  const seen = hall?.slide
  if (hall && hall.mark !== mark) return seenNow()
  const filled = (from: number) => program.findIndex((slide, index) => index >= from && !slide.placeholder)
  const at = (index: number) => (index < 0 ? undefined : nameOf(program[index]))
  const place = program.findIndex(({ id }) => id === seen?.id)
  const isTheirs = by === 'hall' && !hall?.isDark
  if (!isTheirs && currentIndex !== place) return at(filled(currentIndex)) ?? seenNow()
  const slide = program[place]
  const next = getPlace(slide) + 1
  if (next < countPlaces(slide)) return nameOf(setPlace(slide, next))
  return at(filled(place + 1)) ?? seenNow()
}

const nameOf = (slide: Slide | undefined) => slide && `${slide.id}${getPlace(slide)}`
const seenNow = () => (held().hall?.isDark ? 'black' : nameOf(held().hall?.slide))

test.each([1, 2, 3, 4, 5])(
  'whoever turns the page, in whatever state, everybody sees what they expect (game %i)',
  async (seed) => {
    const dice = new Dice(seed)
    const service = () => [
      song('a', ['a1', 'a2', 'a3']),
      { ...song('b', []), placeholder: true },
      notice('c'),
      song('d', ['d1', 'd2']),
      { ...notice('e'), placeholder: true },
      song('f', ['f1', 'f2']),
    ]
    openProgram({ program: service() })
    useProjectorStore.setState({ isOpen: true })
    vi.stubGlobal('church', { projectSlide: async () => {}, projectSlideTo: async () => {}, clear: () => {} })
    await settle()
    await projectCurrent()
    let another: Partial<ReturnType<typeof held>> | undefined
    const events: Record<string, () => unknown> = {
      'a look': () => held().setCurrentIndex(dice.below(held().program.length)),
      black: () => held().setHall({ ...held().hall!, isDark: true }),
      'another programme and back': () => {
        const { mark, program, currentIndex } = held()
        const next = another ?? { mark: generateId(), currentIndex: 1, program: service().slice(0, 2) }
        another = another ? undefined : { mark, program, currentIndex }
        useProgramStore.setState(next)
      },
      'a page that starts anew': () => {
        const { hall, mark, program, currentIndex } = structuredClone({ ...pickPlain(held()) })
        openProgram({ program, currentIndex })
        useProgramStore.setState({ mark })
        // The main process reports the screens.
        useProjectorStore.setState({ isOpen: true })
        resumeHall(hall)
      },
      'an edit that is left': () => {
        if (another) return
        held().startEditing('f')
        held().cancelEditing()
      },
    }
    const played: string[] = []
    for (let step = 0; step < 300; step++) {
      if (dice.below(2) > 0) {
        const [what, happen] = dice.pick(Object.entries(events))
        played.push(what)
        happen()
        await settle()
        continue
      }
      const by = dice.pick<Turner>(['operator', 'hall'])
      const expected = foretell(by)
      played.push(by)
      turnPage({ by, direction: 1 })
      await settle()
      expect(seenNow(), `${seed}: ${played.slice(-8).join(', then ')}`).toBe(expected)
    }
  },
)

const pickPlain = ({ hall, mark, program, currentIndex }: ReturnType<typeof held>) => ({
  ...{ hall, mark, program, currentIndex },
})
