import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { VideoSlide } from '../../../bridge/records/program'
import { findFilm, readFilm } from '../../program/film'
import { held, notice, openProgram, song, steer, video } from '../../program/samples.fixture'
import { countUnseen } from '../../slides'
import { keepFilmsOnAir, useRoomSound } from './films-on-air'
import { keepOutputsInPlace } from './keep-in-place'
import { projectCurrent } from './on-air'
import { useProjectorStore } from './projector-store'

vi.stubGlobal('church', { projectSlide: async () => {}, broadcastVideoState: () => {} })
vi.stubGlobal('openOutputs', {
  takePlan: async () => {},
  keepFilms: () => {},
  recoverFilms: async () => ({ films: {} }),
})

let stops: (() => void)[]
beforeEach(() => {
  vi.useFakeTimers()
  useProjectorStore.setState(useProjectorStore.getInitialState(), true)
  useRoomSound.setState({ isInRoom: false })
  openProgram({
    program: [notice('welcome'), { ...video('film'), duration: 600 }, song('song', ['1', '2'])],
    globalWidgets: ['short', 'paused', 'long'].map((id) => ({ type: 'countdown', id }) as never),
  })
  stops = [keepOutputsInPlace(), keepFilmsOnAir()]
})
afterEach(() => {
  for (const stop of stops) stop()
  vi.useRealTimers()
})

const film = () => {
  const { films, mark, program } = held()
  const { isPlaying, currentTime } = readFilm(
    findFilm(films, mark, program[1] as VideoSlide),
    performance.now(),
  )
  return [isPlaying, currentTime]
}

async function show(index: number): Promise<void> {
  held().setCurrentIndex(index)
  await projectCurrent()
}

async function opens(isOpen: boolean): Promise<void> {
  useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: isOpen })
  await vi.advanceTimersByTimeAsync(2000)
}

function startCountdowns(): void {
  for (const [id, remainingTime] of [['short', 5] as const, ['long', 900] as const]) {
    const state = { isRunning: true, remainingTime }
    countUnseen(state)
    held().setWidgetState(id, state)
  }
  held().setWidgetState('paused', { isRunning: false, remainingTime: 240 })
}

const runs = () => Object.keys(held().widgetStates)

test.each<[string, () => Promise<unknown>]>([
  [
    'in a rehearsal, and left for another item',
    async () => {
      await opens(true)
      await show(1)
      steer('film', { isPlaying: true })
      await vi.advanceTimersByTimeAsync(10_000)
      await show(2)
      await opens(false)
    },
  ],
  [
    'in a rehearsal that ended with it',
    async () => {
      await opens(true)
      await show(1)
      steer('film', { isPlaying: true })
      await vi.advanceTimersByTimeAsync(10_000)
      await opens(false)
    },
  ],
  [
    'without any screen',
    async () => {
      steer('film', { isPlaying: true })
      await vi.advanceTimersByTimeAsync(10_000)
      steer('film', { isPlaying: false })
    },
  ],
])('what was tried %s waits at its beginning in the service', async (_name, tryThem) => {
  startCountdowns()
  await tryThem()
  held().setCurrentIndex(0)
  await opens(true)
  await show(0)
  expect(runs()).toEqual(['long'])
  await show(1)
  expect(film()).toEqual([false, 0])
})

test('a service that begins from the start finds its film at the beginning, also the one that runs', async () => {
  await opens(true)
  await show(1)
  steer('film', { isPlaying: true })
  await vi.advanceTimersByTimeAsync(10_000)
  held().resetToStart()
  expect(film()).toEqual([false, 0])
})

test('a film that people have before them outlives a slip of the hand, and one that was interrupted goes on', async () => {
  await opens(true)
  startCountdowns()
  await show(1)
  steer('film', { isPlaying: true })
  await vi.advanceTimersByTimeAsync(10_000)
  await show(2)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(runs()).toEqual(['short', 'long', 'paused'])
  await show(1)
  await vi.advanceTimersByTimeAsync(10_000)
  await opens(false)
  await opens(true)
  await show(1)
  expect(film()).toEqual([false, expect.closeTo(21.5, 0)])
})
