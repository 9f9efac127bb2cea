import { useEffect } from 'react'
import type { Slide, SyncControlMessage, VideoSlide } from '../../../bridge/records'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { countPlaces, getPlace, setPlace } from '../../program/cursors'
import { keepShownWords } from '../../program/keep-place'
import { getSubPageNav } from '../../program/navigation'
import { useProgramStore } from '../../program/store'
import { syncClientAPI } from '../../system/sync-client'
import { isForLater, isUnasked, logFailure, projectCurrent } from '../outputs/on-air'
import { turnPage } from '../outputs/turn-page'
import { takePlayerAlong } from '../preview/use-video-player'
import { withTypedWords } from './preview-state'

/** Does what phones ask for, as long as the window lives. */
export function useSyncControl(): void {
  useEffect(
    () =>
      syncClientAPI.onControl((command) => {
        console.log('[SyncControl] 收到控制命令:', command)
        obey(command)
      }),
    [],
  )
}

function obey(command: SyncControlMessage): void {
  // The preacher turns the pages on the wall, while the operator looks for the next song.
  if (command.action === 'next') turnPage({ by: 'hall', direction: 1 })
  else if (command.action === 'prev') turnPage({ by: 'hall', direction: -1 })
  // What somebody has sent from a phone only reaches the hall by a hand at this computer.
  else if (change(command) && !isForLater()) setTimeout(() => projectCurrent().catch(logFailure), 0)
}

/** Whether there is something new to project. */
function change(command: SyncControlMessage): boolean {
  const { program, currentIndex } = useProgramStore.getState()
  const slide = program[currentIndex]
  if (command.action === 'goto') return slide !== undefined && goTo(slide, command)
  // A film from a phone would be heard through the loudspeakers of the hall.
  return slide?.type === 'video' && !isUnasked() && steerVideo(slide, command)
}

function goTo(slide: Slide, { targetIndex: chosen = -1, profileId }: SyncControlMessage): boolean {
  const store = useProgramStore.getState()
  const { editingSlideId, editingDraft } = store
  // A reading has other screens on other outputs: the phone means those that it sees.
  const outputId = profileId ?? store.activeProfileId
  const isTyped = slide.type === 'lyrics' && slide.id === editingSlideId
  const seen = isTyped ? withTypedWords(slide, editingDraft) : slide
  if (chosen < 0 || chosen >= countPlaces(seen, [outputId ?? DEFAULT_OUTPUT])) return false
  // The phone means the words that it has touched, wherever they stand in the song that isn't rewritten yet.
  const target = seen === slide ? chosen : getPlace(keepShownWords(slide, setPlace(seen, chosen)))
  if (slide.type === 'sermon') store.setSermonProjectionIndex(slide.id, target)
  else getSubPageNav(slide, outputId, store)?.setCurrent(target)
  return true
}

function steerVideo(film: VideoSlide, command: SyncControlMessage): boolean {
  const { id } = film
  const { action, seekTime, volume, playbackRate } = command
  const { videoPlay, videoPause, videoSeek, videoSetVolume, videoSetPlaybackRate } =
    useProgramStore.getState()
  if (action === 'video-play') videoPlay(id)
  else if (action === 'video-pause') videoPause(id)
  else if (action === 'video-seek' && seekTime !== undefined) videoSeek(id, seekTime)
  else if (action === 'video-volume' && volume !== undefined) videoSetVolume(id, volume)
  else if (action === 'video-rate' && playbackRate !== undefined) videoSetPlaybackRate(id, playbackRate)
  else return false
  takePlayerAlong(film)
  return true
}
