// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { ProjectionData } from '../../../bridge/records'
import type { VideoSlide } from '../../../bridge/records/program'
import { findFilm, packFilms, readFilm, unpackFilms } from '../../program/film'
import { DEFAULT_VIDEO_PLAYBACK_STATE } from '../../program/records'
import { video as film, held, openProgram, steer } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { takeUnsavedWork } from '../files/left-work'
import { readWorkingCopy } from '../files/unsaved-work'
import { projectCurrent } from '../outputs/on-air'
import { useProjectorStore } from '../outputs/projector-store'
import { openWindows } from '../outputs/windows.fixture'
import { useVideoPlayer } from './use-video-player'

// React's act expects this flag and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.stubGlobal('workingCopy', { settleLeft: async () => {} })

/**
 * Only the ref and the source are handed on, none of the hook's handlers. What the tests see on
 * the element therefore comes from the hook following the film, not from the element reporting
 * back.
 */
function Player() {
  const { player } = useVideoPlayer(held().program[0] as VideoSlide)
  return <video ref={player} src="file:///film.mp4" />
}

/**
 * Nothing is loaded from the file here, so loadedmetadata is sent by hand. Closing matters too:
 * unmounting runs the hook's cleanup, which leaves the film.
 */
function openPreview() {
  const room = document.createElement('div')
  const root = createRoot(room)
  act(() => root.render(<Player />))
  const video = room.querySelector('video')!
  act(() => void video.dispatchEvent(new Event('loadedmetadata')))
  return { video, close: () => act(() => root.unmount()) }
}

// Both rows save a playing film at 55 seconds. Only hasScreens differs, and it alone decides
// between going on at 55 and beginning at 0.
test.each([
  ['on the screens goes on from where they show it', true, 55],
  ['tried at home begins anew', false, 0],
])('after the program has died, a film that was %s', async (_name, hasScreens, position) => {
  const playbackState = { ...DEFAULT_VIDEO_PLAYBACK_STATE, isPlaying: true, currentTime: 55 }
  openProgram({ program: [{ ...film('a'), playbackState }] })
  await takeUnsavedWork({ copy: readWorkingCopy(), savedAt: 0, isLeft: true, hasScreens })

  const { video, close } = openPreview()
  expect(video.currentTime).toBe(position)
  close()
})

test('the screens don’t wait where a film was paused another time: it begins anew there, too', async () => {
  const projectSlide = vi.fn(async (_page: ProjectionData) => {})
  vi.stubGlobal('church', { projectSlide })
  useProjectorStore.setState({ ...openWindows('__default__') })
  const playbackState = { ...DEFAULT_VIDEO_PLAYBACK_STATE, currentTime: 55 }
  openProgram({ program: [{ ...film('b'), playbackState }] })
  // The page goes out before the preview opens, so the film is already on the screens with its old
  // 55 when the player mounts.
  await projectCurrent()
  const { video, close } = openPreview()
  expect(video.currentTime).toBe(0)
  expect(held().program[0]).toMatchObject({ playbackState: { currentTime: 0 } })
  // Several pages may have been sent by now; the last one is what stays on the screens.
  expect(projectSlide.mock.lastCall?.[0].videoState?.currentTime).toBe(0)
  close()
})

test('when the editor’s page has crashed, a paused film stays where it is', () => {
  const { mark } = openProgram({ program: [film('c')] })
  steer('c', { currentTime: 55 })
  const films = packFilms(held().films, null, performance.now())
  // The same mark is handed over, because a film is looked up by mark and slide. The film is
  // paused, so the time between packing and unpacking adds nothing to its 55 seconds.
  openProgram({ mark, program: [film('c')], films: unpackFilms({ films }, performance.now()) })
  const { video, close } = openPreview()
  expect(video.currentTime).toBe(55)
  close()
})

test('a film that was only tried stands when another programme comes', () => {
  const { mark, program, steerFilm } = openProgram({ program: [film('d')] })
  const { close } = openPreview()
  const [slide] = program as [VideoSlide]
  act(() => steerFilm(mark, slide, { duration: 600, isPlaying: true }))
  // The player stays mounted; the new mark alone makes the hook's effect clean up with the old
  // one. The film has to be read before close(), since unmounting would run the same cleanup and
  // hide a failure.
  act(() => useProgramStore.setState({ mark: 'another' as typeof mark }))
  expect(readFilm(findFilm(held().films, mark, slide), performance.now()).isPlaying).toBe(false)
  close()
})
