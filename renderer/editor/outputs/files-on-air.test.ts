import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { ProjectionData, VideoPlaybackState, VideoSlide } from '../../../bridge/records'
import type { Films, RecoveredFilms } from '../../../bridge/records/film'
import { held, notice, openProgram, video } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { lookAtFiles, useNewAddresses } from '../../system/new-addresses'
import { keepFilmsOnAir } from './films-on-air'
import { keepOutputsInPlace } from './keep-in-place'
import { projectCurrent } from './on-air'
import { useProjectorStore } from './projector-store'
import { turnPage } from './turn-page'
import { openWindows } from './windows.fixture'

const OLD = '/films/witness.mp4'
const NEW = `file:///${OLD}?v=2`

const projectSlide = vi.fn(async (_page: ProjectionData) => {})
vi.stubGlobal('church', { projectSlide, broadcastVideoState: () => {} })
let kept: RecoveredFilms
const keepFilms = (films: Films) => {
  kept = { films, onAir: Object.values(films)[0]?.state }
}
vi.stubGlobal('openOutputs', { takePlan: async () => {}, keepFilms, recoverFilms: async () => kept })
const findNewAddresses = vi.fn(async () => ({}))
vi.stubGlobal('files', { findNewAddresses })

const witness: VideoSlide = { ...video('film'), filePath: OLD }
const steer = (wish: Partial<VideoPlaybackState>) => held().steerFilm(held().mark, witness, wish)

let stops: (() => void)[]

beforeEach(async () => {
  vi.useFakeTimers()
  kept = { films: {} }
  useNewAddresses.setState({}, true)
  useProjectorStore.setState({ ...useProjectorStore.getInitialState(), ...openWindows('__default__') }, true)
  openProgram({ program: [witness, notice('b')], hasViewers: true, isProjecting: true })
  stops = [keepOutputsInPlace(), keepFilmsOnAir()]
  findNewAddresses.mockResolvedValue({})
  await projectCurrent()
})
afterEach(() => {
  for (const stop of stops) stop()
  vi.useRealTimers()
})

/** Whether the editor's window has had the focus since. */
describe.each([true, false])('noticed before: %s', (isNoticed) => {
  test.each<[string, () => unknown, string]>([
    ['stays on the wall when its item is edited', () => held().updateSlide('film', { title: 'Joy' }), OLD],
    ['stays there while it runs', () => steer({ currentTime: 10 }), OLD],
    [
      'stays there when the editor’s page is loaded anew',
      () => {
        for (const stop of stops) stop()
        useProgramStore.setState({ films: {} })
        stops = [keepOutputsInPlace(), keepFilmsOnAir()]
      },
      OLD,
    ],
    ['makes room when its item is shown again', projectCurrent, NEW],
    [
      'makes room when people come back to it',
      () => {
        for (const direction of [1, -1] as const) turnPage({ by: 'hall', direction })
      },
      NEW,
    ],
    [
      'makes room when it is started anew',
      () => {
        steer({ isPlaying: false })
        steer({ isPlaying: true })
      },
      NEW,
    ],
  ])('a film whose file was replaced %s', async (_name, act, expected) => {
    steer({ isPlaying: true, duration: 60 })
    await vi.advanceTimersByTimeAsync(10)
    expect(projectSlide.mock.lastCall?.[0].videoUrl).toBe(OLD)

    findNewAddresses.mockResolvedValue({ [`file:///${OLD}`]: NEW })
    if (isNoticed) await lookAtFiles([`file:///${OLD}`])
    await act()
    await vi.advanceTimersByTimeAsync(10)
    expect(projectSlide.mock.lastCall?.[0].videoUrl).toBe(expected)
    // With the live switch on, a page follows each letter of its title.
    held().setWatchers({ isFollowed: true })
    held().updateSlide('film', { title: 'Peace' })
    await vi.advanceTimersByTimeAsync(10)
    expect(projectSlide.mock.lastCall?.[0]).toMatchObject({ title: 'Peace', videoUrl: expected })
  })
})

test('a slow disk changes no film that people are in the middle of', async () => {
  await vi.advanceTimersByTimeAsync(10)
  findNewAddresses.mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 5000))
    return { [`file:///${OLD}`]: NEW }
  })
  steer({ isPlaying: true, duration: 60 })
  await vi.advanceTimersByTimeAsync(6000)
  expect(projectSlide.mock.lastCall?.[0].videoUrl).toBe(OLD)
  for (const direction of [1, -1] as const) turnPage({ by: 'hall', direction })
  await vi.advanceTimersByTimeAsync(10)
  expect(projectSlide.mock.lastCall?.[0].videoUrl).toBe(NEW)
})
