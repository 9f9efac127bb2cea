// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { VideoSlide } from '../../../bridge/records/program'
import { DEFAULT_VIDEO_PLAYBACK_STATE } from '../../program/records'
import { video as film, held, openProgram } from '../../program/samples.fixture'
import { readWorkingCopy, takeUnsavedWork } from '../files/unsaved-work'
import { clearAll, projectCurrent } from '../outputs/on-air'
import { useProjectorStore } from '../outputs/projector-store'
import { useVideoPlayer } from './use-video-player'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.stubGlobal('workingCopy', { settleLeft: async () => {} })

function Player() {
  const { player } = useVideoPlayer(held().program[0] as VideoSlide)
  return <video ref={player} src="file:///film.mp4" />
}

function openPreview() {
  const room = document.createElement('div')
  const root = createRoot(room)
  act(() => root.render(<Player />))
  const video = room.querySelector('video')!
  act(() => void video.dispatchEvent(new Event('loadedmetadata')))
  return { video, close: () => act(() => root.unmount()) }
}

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

test.each([
  ['don’t wait where a film was paused another time: it begins anew there, too', projectCurrent, 0],
  ['keep a paused film where it is when the editor has crashed, and doesn’t know of it', clearAll, 55],
])('the screens %s', async (_name, begin, position) => {
  const broadcastVideoState = vi.fn()
  const nothing = async () => {}
  vi.stubGlobal('church', { broadcastVideoState, projectSlide: nothing, clearProjector: nothing })
  useProjectorStore.setState({ isOpen: true })
  const playbackState = { ...DEFAULT_VIDEO_PLAYBACK_STATE, currentTime: 55 }
  openProgram({ program: [{ ...film('b'), playbackState }] })
  await begin()
  const { close } = openPreview()
  const now = { ...playbackState, currentTime: position }
  expect(held().program[0]).toMatchObject({ playbackState: now })
  expect(broadcastVideoState.mock.calls).toEqual(position === 0 ? [[now]] : [])
  close()
})
