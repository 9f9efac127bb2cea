import type { Sentence } from '../say'

export interface SongAuthor {
  readonly name: string
  readonly songCount: number
}

/** A song in a result list. Which of the optional fields it has depends on the search and the song mode. */
export interface SongInfo {
  readonly id: number
  readonly title: string
  readonly artistName: string | null
  readonly lyricsExcerpt?: string | null
  readonly language?: string | null
  readonly aiSummary?: string | null
  /** 0 to 1 */
  readonly finalScore?: number
  readonly matchedVia?: string | readonly string[] | null
  readonly similarReason?: string
}

export interface SongDetail {
  readonly id: number
  readonly title: string
  readonly artistName: string | null
  readonly lyrics: string
  /** the lyrics as sung, with repeats written out; shown in place of `lyrics` when there */
  readonly lyricsExpanded: string | null
  readonly composerName: string | null
  readonly language: string | null
  readonly sourceBook: string | null
  readonly songNumber: string | null
  readonly hymnalRefs: string | null
}

export type SongMode = 'online' | 'offline'

export type SongSyncTarget = 'songs' | 'embeddings'

export interface SongSyncStatus {
  readonly mode: SongMode
  readonly songVersion: number
  readonly songCursorId: number
  readonly embeddingVersion: number
  readonly embeddingCursorId: number
  readonly embeddingModel: string
  readonly totalSongs: number
  readonly totalEmbeddings: number
  readonly songsDbSizeBytes: number
  readonly embeddingsDbSizeBytes: number
  readonly totalDbSizeBytes: number
  readonly lastSyncAt: string | null
  readonly syncing: boolean
  readonly syncingTarget: SongSyncTarget | null
}

export interface SongSyncProgress {
  readonly phase: SongSyncTarget
  /** percent, or -1 while the total is unknown */
  readonly progress: number
  /** shown to the user */
  readonly detail: string
  readonly said?: Sentence
}
