import { useEffect } from 'react'
import type { Slide, SyncControlMessage, VideoPlaybackState } from '../../../bridge/records'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { countPlaces, getPlace, setPlace } from '../../program/cursors'
import { keepShownWords } from '../../program/keep-place'
import { getSubPageNav } from '../../program/navigation'
import { clamp } from '../../program/plain-data'
import { useProgramStore } from '../../program/store'
import { syncClientAPI } from '../../system/sync-client'
import { isForLater, logFailure, projectCurrent } from '../outputs/on-air'
import { turnPage } from '../outputs/turn-page'
import { notePhone } from './follow-service'
import { withTypedWords } from './preview-state'

/** Does what phones ask for, as long as the window lives. */
export function useSyncControl(): void {
  useEffect(
    () =>
      syncClientAPI.onControl((command) => {
        console.log('[SyncControl] 收到控制命令:', command)
        notePhone()
        obey(command)
      }),
    [],
  )
}

function obey(command: SyncControlMessage): void {
  const { program, currentIndex } = useProgramStore.getState()
  const slide = program[currentIndex]
  // The preacher turns the pages on the wall, while the operator looks for the next song.
  if (command.action === 'next') turnPage({ by: 'hall', direction: 1 })
  else if (command.action === 'prev') turnPage({ by: 'hall', direction: -1 })
  else if (command.action !== 'goto') steerVideo(command)
  // What somebody has sent from a phone only reaches the hall by a hand at this computer.
  else if (slide && goTo(slide, command) && !isForLater())
    setTimeout(() => projectCurrent().catch(logFailure), 0)
}

/** Whether there is something new to project. */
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

/** Whoever holds a phone sees the hall: a command is for the film there, and never for one that is only chosen. */
function steerVideo(command: SyncControlMessage): void {
  const { hall, steerFilm } = useProgramStore.getState()
  const wish = readWish(command)
  if (wish && hall?.slide?.type === 'video') steerFilm(hall.mark, hall.slide, wish)
}

function readWish({
  action,
  seekTime,
  volume,
  playbackRate,
}: SyncControlMessage): Partial<VideoPlaybackState> | undefined {
  if (action === 'video-play') return { isPlaying: true }
  if (action === 'video-pause') return { isPlaying: false }
  if (action === 'video-seek' && seekTime !== undefined) return { currentTime: seekTime }
  if (action === 'video-volume' && volume !== undefined) return { volume: clamp(volume, 0, 1) }
  if (action === 'video-rate' && playbackRate !== undefined)
    return { playbackRate: clamp(playbackRate, 0.5, 2) }
  return undefined
}
