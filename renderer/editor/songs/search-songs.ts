import type { SongInfo } from '../../../bridge/records'
import { songAPI } from '../../system/song'
import { inSimplified } from '../../texts/traditional'

/** Finds songs with these words as they are typed, or else in Simplified characters. */
export async function searchSongs(
  keyword: string,
  authors?: readonly string[],
): Promise<readonly SongInfo[]> {
  const found = await songAPI.search(keyword, undefined, authors)
  if (found.length > 0) return found
  const simplified = await inSimplified(keyword)
  return simplified === keyword ? found : songAPI.search(simplified, undefined, authors)
}
