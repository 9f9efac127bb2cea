import { useEffect } from 'react'
import type { SyncControlMessage, VideoPlaybackState } from '../../../bridge/records'
import { countPlaces, setPlace } from '../../program/cursors'
import { isSlideOf } from '../../program/items'
import { followPlace } from '../../program/keep-place'
import { clamp } from '../../program/plain-data'
import { showSermonPage } from '../../program/sermon'
import { useProgramStore } from '../../program/store'
import { syncClientAPI } from '../../system/sync-client'
import { isForLater, showSoon } from '../outputs/on-air'
import { keepSongOnAir, turnPage } from '../outputs/turn-page'
import { notePhone } from './follow-service'
import { getHallOfPhones, getOutputOfPhone } from './preview-state'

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
  const { action, slideId } = command
  // Somebody has gone on while the finger came down.
  if (slideId !== undefined && slideId !== getHallOfPhones().slide?.id) return
  // The preacher turns the pages on the wall, while the operator looks for the next song.
  if (action === 'next') turnPage({ by: 'hall', direction: 1, slideId })
  else if (action === 'prev') turnPage({ by: 'hall', direction: -1, slideId })
  else if (action === 'goto') goTo(command)
  else steerVideo(command)
}

function goTo({ targetIndex = -1, profileId }: SyncControlMessage): void {
  keepSongOnAir()
  const { mark, slide: seen } = getHallOfPhones()
  const { program, currentIndex, ...store } = useProgramStore.getState()
  const index = mark === store.mark ? program.findIndex(({ id }) => id === seen?.id) : -1
  // A reading has other screens on other outputs: the phone means those that it sees.
  const outputs = [getOutputOfPhone(profileId)]
  if (!seen || index < 0 || targetIndex < 0 || targetIndex >= countPlaces(seen, outputs)) return
  const touched = isSlideOf(seen, 'sermon')
    ? showSermonPage(seen, targetIndex)
    : setPlace(seen, targetIndex, outputs)
  // The item may just be rewritten, or its letters made larger: the phone means the words that it has touched.
  store.goTo({ program: program.with(index, followPlace(program[index], touched)), currentIndex })
  // What somebody has sent from a phone only reaches the hall by a hand at this computer.
  if (!isForLater()) showSoon(seen.id)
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
