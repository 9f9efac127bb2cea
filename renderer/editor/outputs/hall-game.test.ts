import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProjectionData } from '../../../bridge/records'
import type { BibleFrame, BibleSlide } from '../../../bridge/records/program'
import { Dice } from '../../../scripts/torture/dice'
import { isSlideOf } from '../../program/items'
import { bible, held, notice, openProgram, output, passage, song } from '../../program/samples.fixture'
import { keepOutputsInPlace } from './keep-in-place'
import { projectCurrent, projectSoon } from './on-air'
import { useProjectorStore } from './projector-store'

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
      const isTurned = held().stepHall(1)
      if (!isTurned) held().resetToStart()
      projectSoon()
      await settle()
      if (shown?.type !== 'bible') continue
      const isOver = !isTurned || held().hall?.slide?.id !== shown.id
      for (const [index, id] of OUTPUTS.entries()) {
        const next = isOver ? VERSES + 1 : versesOn(id)[0]
        expect(next, `${id}, ${story}`).toBeLessThanOrEqual(read[index]! + 1)
      }
    }
  },
)
