import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BibleFrameState, ProjectionData, Slide } from '../../../bridge/records'
import { Dice } from '../../../scripts/torture/dice'
import {
  bible,
  deck,
  held,
  notice,
  openProgram,
  output,
  sermon,
  song,
  video,
} from '../../program/samples.fixture'
import type { Turner } from '../../program/turning'
import { jumpTo } from '../preview/pick-page'
import { keepOutputsInPlace } from './keep-in-place'
import { clearAll, projectCurrent, projectSoon } from './on-air'
import { useProjectorStore } from './projector-store'
import { goToEnd, turnPage } from './turn-page'
import { openWindows } from './windows.fixture'

/** A service of everything that a church shows, on two screens of different size, at random. */

const wall: Record<string, string> = {}
vi.stubGlobal('openOutputs', { takePlan: async () => {} })
vi.stubGlobal('church', {
  projectSlideTo: async (id: string, page: ProjectionData) => {
    wall[id] = read(page)
  },
  clearProjectorInstance: async (id: string) => {
    wall[id] = 'black'
  },
  clearProjector: async () => {},
})
vi.stubGlobal('sync', { updateProjectorStateForProfile: async () => {} })

/** What people would say that they see. */
function read({ type, content, title, sermonReveal }: ProjectionData): string {
  if (type === 'bible') return [...content.matchAll(/verse 3:(\d)/g)].map(([, verse]) => verse).join('')
  if (sermonReveal) return ['points', ...sermonReveal.items.slice(0, sermonReveal.revealedCount)].join(' ')
  return type === 'sermon' || type === 'lyrics' ? content || title : `${title} ${content}`
}

const verses = (...screens: [number, number][]): BibleFrameState => ({
  frames: screens.map(([startVerseIndex, endVerseIndex]) => ({
    ...{ passageIndex: 0, startVerseIndex, endVerseIndex },
  })),
  ...{ currentFrame: 0, dirty: false },
})
const empty = (id: string): Slide => ({ ...song(id, []), placeholder: true })

/** Each item with what its pages say; where the screens differ, first the hall's and then the stage's. */
const SERVICE: readonly (readonly [Slide, ...string[]])[] = [
  [notice('a'), 'Notice a Tea after the service'],
  [song('b', ['b1', 'b2', 'b3']), 'b1', 'b2', 'b3'],
  [empty('c')],
  [
    bible('d', { Hall: verses([0, 2], [3, 5]), Stage: verses([0, 0], [1, 2], [3, 3], [4, 5]) }),
    ...['123|1', '123|23', '456|4', '456|56'],
  ],
  [video('e'), 'Video e film.mp4'],
  [
    sermon('f', [
      { projectionType: 'heading', title: 'f1' },
      { projectionType: 'points', items: ['one', 'two'] },
      { content: '(private)', hidden: true },
      { content: 'f4' },
    ]),
    ...['f1', 'points', 'points one', 'points one two', '(private)', 'f4'],
  ],
  [empty('g')],
  [deck('h', 3), 'Deck h page-0.png', 'Deck h page-1.png', 'Deck h page-2.png'],
  [song('i', ['i1', 'i2']), 'i1', 'i2'],
]
const ITEMS = SERVICE.map(([slide, ...pages]) => ({ id: slide.id, pages }))
/** Whoever comes to a page of points, from wherever, sees none of them yet. */
const beginPage = (page: string) => page.replace(/^points .*/, 'points')
const isHidden = (page: string | undefined) => page?.startsWith('(')

/** Follows the service on paper, by what was printed for each item. */
class Guide {
  chosen = 0
  seen = { item: 0, page: ITEMS[0].pages[0] }
  isDark = false
  private readonly left = new Map<number, string>()
  /** left at their last page */
  readonly over = new Set<number>()
  private held = [0]

  /** Whatever nobody has before them any more stands at its first page, if it was left at its last. */
  leave(): void {
    const now = [this.chosen, this.seen.item]
    for (const item of new Set(
      this.held.filter((one) => !now.includes(one) && ITEMS[one].pages.length > 0),
    )) {
      if (item === this.held[1]) this.over.delete(item)
      if (this.pageOf(item) !== ITEMS[item].pages.at(-1) || ITEMS[item].id === 'e') continue
      this.left.delete(item)
      this.over.add(item)
    }
    this.held = now
  }

  private readonly pageOf = (item: number) => this.left.get(item) ?? ITEMS[item].pages[0]

  private findFilled(from: number, direction: 1 | -1): number {
    let item = from
    while (ITEMS[item]?.pages.length === 0) item += direction
    return item
  }

  private findNext(item: number, page: string, direction: 1 | -1): string | undefined {
    const { pages } = ITEMS[item]
    let place = pages.indexOf(page) + direction
    while (isHidden(pages[place])) place += direction
    const isPoint = pages[place]?.startsWith('points') && page.startsWith('points')
    return isPoint ? pages[place] : pages[place] && beginPage(pages[place])
  }

  show(item: number, page = this.pageOf(item)): void {
    this.seen = { item, page }
    this.isDark = false
    this.over.delete(item)
    this.left.set(item, page)
  }

  /** By a choice or a step: a step back shows again the last page that something was left at. */
  enter(item: number, direction: 1 | -1 = 1): void {
    if (!(item in ITEMS)) return
    if (direction === -1 && this.over.delete(item)) this.left.set(item, ITEMS[item].pages.at(-1)!)
    const page = this.pageOf(item)
    this.left.set(item, isHidden(page) ? this.findNext(item, page, 1)! : beginPage(page))
  }

  look(item: number): void {
    // What people have before them stays as it is, also behind a black wall, but for a page that is hidden from the keys.
    const isGone = this.isDark && item !== this.chosen && isHidden(this.pageOf(item))
    if (item !== this.seen.item || isGone) this.enter(this.findFilled(item, 1))
    this.chosen = item
  }

  press(by: Turner, direction: 1 | -1): void {
    const { item, page } = this.seen
    const isHalls = by === 'hall' && !this.isDark
    const stop = isHalls ? item : this.findFilled(this.chosen, direction)
    const isStandIn = stop !== this.chosen && (stop !== item || this.isDark)
    if (!isHalls && (isStandIn || stop !== item || this.pageOf(stop) !== page)) {
      if (!(stop in ITEMS)) return
      if (isStandIn || direction === 1) this.enter(stop, direction)
      this.show(stop)
      this.chosen = stop
      return
    }
    const goesAlong = by === 'operator' || this.chosen === item
    const next = this.findNext(item, page, direction)
    const neighbour = next ? item : this.findFilled(item + direction, direction)
    if (!(neighbour in ITEMS)) return
    if (!next) this.enter(neighbour, direction)
    this.show(neighbour, next)
    if (goesAlong) this.chosen = neighbour
  }

  get screens(): string[] {
    const [hall, stage = hall] = this.isDark ? ['black'] : this.seen.page.split('|')
    return [hall, stage]
  }
}

let stop: () => void
beforeEach(async () => {
  vi.useFakeTimers()
  useProjectorStore.setState(
    { ...useProjectorStore.getInitialState(), ...openWindows('Hall', 'Stage') },
    true,
  )
  openProgram({ program: SERVICE.map(([slide]) => slide), profiles: [output('Hall'), output('Stage')] })
  stop = keepOutputsInPlace()
  await vi.runAllTimersAsync()
  await projectCurrent()
})
afterEach(() => {
  stop()
  vi.useRealTimers()
})

test.each([1, 104, 139, 387, 1085])(
  'every screen shows what the printed order of service says (game %i)',
  async (seed) => {
    const dice = new Dice(seed)
    const guide = new Guide()
    const played: string[] = []
    const press = (by: Turner) => () => {
      const direction = dice.pick([1, 1, 1, -1] as const)
      turnPage({ by, direction })
      guide.press(by, direction)
    }
    const look = () => {
      const item = dice.below(ITEMS.length)
      held().setCurrentIndex(item)
      guide.look(item)
    }
    const moves: Record<string, () => void> = {
      'the operator': press('operator'),
      'a remote control': press('hall'),
      'a look': look,
      'a black wall': () => {
        void clearAll()
        guide.isDark = true
      },
      'a number': () => {
        const pages = ITEMS[guide.chosen].pages.filter((page) => page === beginPage(page))
        const place = dice.below(4)
        jumpTo(place + 1)
        if (place in pages && pages.length > 1) guide.show(guide.chosen, pages[place])
      },
      'either end': () => {
        const direction = dice.pick([1, -1] as const)
        goToEnd(direction)
        guide.look(direction === 1 ? ITEMS.length - 1 : 0)
        guide.show(guide.chosen)
      },
      'the button of an item': () => {
        look()
        projectSoon()
        if (ITEMS[guide.chosen].pages.length > 0) guide.show(guide.chosen)
      },
    }
    for (let step = 0; step < 400; step++) {
      const [what, move] = dice.pick(Object.entries(moves))
      move()
      guide.leave()
      played.push(
        `${what} [${ITEMS[guide.chosen].id} ${guide.isDark ? 'black ' : ''}${guide.seen.page} over ${[...guide.over].map((i) => ITEMS[i].id).join('')}]`,
      )
      await vi.runAllTimersAsync()
      const story = `${seed}: ${played.slice(-8).join(', then ')}`
      expect([wall.Hall, wall.Stage], story).toEqual(guide.screens)
      expect(held().currentIndex, story).toBe(guide.chosen)
    }
  },
)
