import type {
  ArrangedSong,
  ArrangementProgress,
  ArrangementResult,
  ArrangementSlot,
} from '../../../bridge/records/arrangement'
import type { NewSlide } from '../records'
import { parseLyricsToSections } from '../sections'
import type { Access } from '../state'

const NO_ARRANGEMENT = { arrangementResult: null, arrangementProgress: null } as const

/** The songs that the AI proposes, until the operator takes them into the programme. */
export const createArrangementActions = (
  { get, change }: Access,
  addSlides: (slides: readonly NewSlide[]) => void,
) => {
  const changeSlot = (slotId: string, update: (slot: ArrangementSlot) => ArrangementSlot) =>
    change(({ arrangementResult: result }) => {
      if (!result) return undefined
      const slots = result.slots.map((slot) => (slot.slotId === slotId ? update(slot) : slot))
      return { arrangementResult: { ...result, slots } }
    })

  return {
    updateArrangementProgress(arrangementProgress: ArrangementProgress | null): void {
      change(() => ({ arrangementProgress }))
    },

    setArrangementResult(arrangementResult: ArrangementResult | null): void {
      change(() => ({ arrangementResult, arrangementProgress: null }))
    },

    replaceArrangementSong(slotId: string, oldSongId: ArrangedSong['songId'], song: ArrangedSong): void {
      changeSlot(slotId, (slot) => ({
        ...slot,
        songs: slot.songs.map((old) => (old.songId === oldSongId ? song : old)),
      }))
    },

    toggleArrangementSlot(slotId: string): void {
      changeSlot(slotId, (slot) => ({ ...slot, checked: !slot.checked }))
    },

    /** Appends the songs of the ticked slots to the programme and puts the arrangement away. */
    applyArrangementAsSlides(): void {
      const result = get().arrangementResult
      if (!result) return
      const songs = result.slots.filter((slot) => slot.checked).flatMap((slot) => slot.songs)
      if (songs.length > 0) addSlides(songs.map(toLyricsSlide))
      change(() => NO_ARRANGEMENT)
    },

    clearArrangement: (): void => change(() => NO_ARRANGEMENT),
  }
}

function toLyricsSlide(song: ArrangedSong): NewSlide {
  return {
    type: 'lyrics',
    title: song.title,
    sections: parseLyricsToSections(song.lyricsContent ?? ''),
    currentSection: 0,
    placeholder: false,
  }
}
