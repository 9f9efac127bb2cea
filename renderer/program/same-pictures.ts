import type { ImagePage, SlidePage } from '../../bridge/records/program'

type Pictures = readonly (SlidePage | ImagePage)[]

/** What is known of the files of pictures, by their paths. */
const digests = new Map<string, string>()

/** The pages of a document that is imported anew lie elsewhere: most of them show what they have shown before. */
export const noteDigest = (path: string, digest: string) => digests.set(path, digest)

/** The pictures of two states of an item: the same one has the same number, also where it was copied into the library. */
export function numberPictures(...states: readonly [before: Pictures, now: Pictures]): readonly number[][] {
  const known = new Map<string, number>()
  let count = 0
  return states.map((pages) =>
    pages.map((page) => {
      const { imageUrl, cloudRef, sourcePath } = page as ImagePage
      const names = [imageUrl, sourcePath, cloudRef?.checksum, digests.get(imageUrl)].flatMap(
        (name) => name || [],
      )
      const number = names.map((name) => known.get(name)).find((found) => found !== undefined) ?? count++
      for (const name of names) known.set(name, number)
      return number
    }),
  )
}
