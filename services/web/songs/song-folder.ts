import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { decodeText } from '../../../bridge/decode-text'
import { readSongFile, SongFileError, type SongText } from './song-file'

interface SongFolder {
  /** by file name without its ending, which stays the same when the words are mended */
  readonly songs: ReadonlyMap<string, SongText>
  /** for people: file, line and what is wrong */
  readonly problems: readonly string[]
}

/** Reads every song of a folder. A faulty file is told of and left out, so that it costs no other song. */
export function readSongFolder(folder: string): SongFolder {
  const songs = new Map<string, SongText>()
  const problems: string[] = []
  const files = existsSync(folder) ? readdirSync(folder).filter((name) => name.endsWith('.txt')) : []
  const fileOf = new Map<string, string>()
  for (const file of files.toSorted()) {
    try {
      const song = readSongFile(decodeText(readFileSync(join(folder, file))) ?? '')
      const identity = [song.title, song.author, song.language].join('\n')
      const twin = fileOf.get(identity)
      if (twin) {
        problems.push(`${file}: ${twin} has the same title, author and language`)
        continue
      }
      fileOf.set(identity, file)
      songs.set(basename(file, '.txt'), song)
    } catch (error) {
      const found = error instanceof SongFileError ? error.problems : [String(error)]
      problems.push(...found.map((problem) => `${file}: ${problem}`))
    }
  }
  return { songs, problems }
}
