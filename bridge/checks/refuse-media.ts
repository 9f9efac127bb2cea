import type { MayName } from './media-sources'
import type { DataPath } from './mend'

/** The fields that name files, and whether the operator misses something without them. */
const FILES = new Map([
  ['path', true],
  ['imageUrl', true],
  ['filePath', true],
  ['imagePath', true],
  ['thumbnailUrl', false],
  ['sourcePath', false],
  ['manuscriptFilePath', false],
])

interface KeptMedia {
  readonly data: unknown
  /** where something was shown that the programme may not name */
  readonly refused: readonly DataPath[]
}

/** Data of a programme without the files that it may not name, also in records that this version doesn't know. */
export function refuseMedia(programme: unknown, mayName: MayName): KeptMedia {
  const refused: DataPath[] = []

  const keep = (value: unknown, path: DataPath): unknown => {
    if (Array.isArray(value)) return value.map((entry, index) => keep(entry, [...path, index]))
    if (typeof value !== 'object' || value === null) return value
    const fields = Object.entries(value).flatMap(([key, field]) => {
      const place = [...path, key]
      const isAllowed = typeof field !== 'string' || !field || !FILES.has(key) || mayName(field)
      if (isAllowed) return [[key, keep(field, place)]]
      if (FILES.get(key)) refused.push(place)
      return []
    })
    return Object.fromEntries(fields)
  }

  return { data: keep(programme, []), refused }
}
