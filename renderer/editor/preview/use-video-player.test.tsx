// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { VideoSlide } from '../../../bridge/records/program'
import { DEFAULT_VIDEO_PLAYBACK_STATE } from '../../program/records'
import { video as film, held, openProgram } from '../../program/samples.fixture'
import { readWorkingCopy, takeUnsavedWork } from '../files/unsaved-work'
import { useVideoPlayer } from './use-video-player'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.stubGlobal('workingCopy', { settleLeft: async () => {} })

function Player() {
  const { player } = useVideoPlayer(held().program[0] as VideoSlide)
  return <video ref={player} src="file:///film.mp4" />
}

test.each([
  ['on the screens goes on from where they show it', true, 55],
  ['tried at home begins anew', false, 0],
])('after the program has died, a film that was %s', async (_name, hasScreens, position) => {
  const playbackState = { ...DEFAULT_VIDEO_PLAYBACK_STATE, isPlaying: true, currentTime: 55 }
  openProgram({ program: [{ ...film('a'), playbackState }] })
  await takeUnsavedWork({ copy: readWorkingCopy(), savedAt: 0, isLeft: true, hasScreens })

  const room = document.createElement('div')
  const root = createRoot(room)
  act(() => root.render(<Player />))
  const video = room.querySelector('video')!
  video.dispatchEvent(new Event('loadedmetadata'))
  expect(video.currentTime).toBe(position)
  act(() => root.unmount())
})
