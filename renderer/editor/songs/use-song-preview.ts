import { useRef, useState } from 'react'
import type { SongDetail, SongInfo } from '../../../bridge/records'
import { songAPI } from '../../system/song'

/** The lyrics come first; the similar songs follow once they are on the screen. */
const SIMILAR_DELAY_MS = 50
const MOST_SIMILAR = 8

interface Preview {
  readonly song: SongDetail | null
  readonly isLoading: boolean
  readonly similar: readonly SongInfo[]
  readonly isLoadingSimilar: boolean
}

const NOTHING: Preview = { song: null, isLoading: false, similar: [], isLoadingSimilar: false }

/** The words of a song as they are sung. */
export const lyricsOf = ({ lyrics, lyricsExpanded }: SongDetail) => lyricsExpanded ?? lyrics

/** The song that is looked at, with others like it. Of several clicks the last one counts. */
export function useSongPreview(canFindSimilar: boolean) {
  const [preview, setPreview] = useState(NOTHING)
  const newest = useRef(0)
  const startNewest = () => {
    newest.current += 1
    const number = newest.current
    return (changes: Partial<Preview>) => {
      const isNewest = number === newest.current
      if (isNewest) setPreview((current) => ({ ...current, ...changes }))
      return isNewest
    }
  }

  const show = async ({ id }: SongInfo) => {
    const update = startNewest()
    update({ isLoading: true, similar: [], isLoadingSimilar: false })
    const song = await songAPI.getDetail(id).catch(() => null)
    const isStillWanted = update({
      isLoading: false,
      isLoadingSimilar: canFindSimilar,
      // A song that can't be read leaves the last one in its place.
      ...(song && { song }),
    })
    if (!isStillWanted || !canFindSimilar) return
    await new Promise((resolve) => setTimeout(resolve, SIMILAR_DELAY_MS))
    if (!update({})) return
    const similar = await songAPI.getSimilar(id, MOST_SIMILAR).catch(() => [])
    update({ similar, isLoadingSimilar: false })
  }

  return { ...preview, show, clear: () => void startNewest()(NOTHING) }
}

export type SongPreview = ReturnType<typeof useSongPreview>

/** A second song beside the previewed one. */
export function useSongComparison() {
  const [comparison, setComparison] = useState<{ song: SongDetail | null; isLoading: boolean }>({
    song: null,
    isLoading: false,
  })
  const newest = useRef(0)

  const open = async ({ id }: SongInfo) => {
    newest.current += 1
    const number = newest.current
    setComparison({ song: null, isLoading: true })
    const song = await songAPI.getDetail(id).catch(() => null)
    if (number === newest.current) setComparison({ song, isLoading: false })
  }
  const close = () => {
    newest.current += 1
    setComparison({ song: null, isLoading: false })
  }
  return { ...comparison, isOpen: comparison.isLoading || comparison.song !== null, open, close }
}

export type SongComparison = ReturnType<typeof useSongComparison>
