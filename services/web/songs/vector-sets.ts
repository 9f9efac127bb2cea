import { setTimeout as wait } from 'node:timers/promises'
import type { PlatformDatabase } from '../../database'
import { readSetting, writeSetting } from '../../database'
import { checkOllamaAvailability, EMBEDDING_MODEL, generateEmbeddings, getOllamaBaseUrl } from '../ollama'
import type { CatalogueSong } from './catalogue'
import { describeSong, makeSongVectors, SONG_VECTORS, type SongVectors } from './search'
import { DIMENSIONS, MODEL, makeVector } from './vectors'

export const schema = `
  CREATE TABLE IF NOT EXISTS song_vectors (
    model TEXT NOT NULL,
    song_id INTEGER NOT NULL,
    version INTEGER NOT NULL,
    vectors TEXT NOT NULL,
    PRIMARY KEY (model, song_id)
  );
`

/** Whoever asks for vectors waits half a minute at most. */
const LONGEST_WAIT_MS = 20_000
const LAST_MODEL = 'songVectorsModel'

/** Vectors of one model for all songs. Those of different models can't be compared. */
interface VectorSet {
  readonly model: string
  readonly dimensions: number
  of(song: CatalogueSong): SongVectors
  /** for a question */
  embed(text: string): Promise<readonly number[]>
}

/**
 * The vectors of the catalogue: counted words at once, and those of a language model as soon as an Ollama server on
 * this computer has made them.
 */
export function createVectorSets(database: PlatformDatabase, songs: () => readonly CatalogueSong[]) {
  const counted = countedVectors()
  let learned: VectorSet | undefined
  let learning: Promise<void> | undefined

  const learn = async () => {
    try {
      if (await checkOllamaAvailability(getOllamaBaseUrl())) learned = await learnVectors(database, songs())
    } catch (error) {
      console.warn('[songs] The Ollama server has made no vectors:', error)
    }
    learning = undefined
  }
  const best = () => learned ?? counted
  const setOf = (model: unknown) => [counted, learned].find((set) => set?.model === model) ?? best()

  return {
    best,
    /** Remembers what the caller keeps, since questions have to be made into vectors of the same kind. */
    setFor(model: unknown): VectorSet {
      const set = setOf(model)
      if (readSetting(database, LAST_MODEL) !== set.model) writeSetting(database, LAST_MODEL, set.model)
      return set
    },
    /** Gives a language model a moment to finish; what it doesn't manage goes on and is there the next time. */
    async prepare(): Promise<void> {
      if (learned) return
      learning ??= learn()
      await Promise.race([learning, wait(LONGEST_WAIT_MS, undefined, { ref: false })])
    },
    /** A question with vectors to compare it to: the language model's, unless it has gone. */
    async ask(text: string) {
      const answer = async ({ of, embed }: VectorSet) => ({ vectorsOf: of, wanted: await embed(text) })
      return learned ? answer(learned).catch(() => answer(counted)) : answer(counted)
    },
    /** A question for whoever keeps a copy. */
    async embed(text: string): Promise<readonly number[]> {
      const model = readSetting(database, LAST_MODEL)
      // After a restart the language model's vectors are still known by whoever keeps a copy of them.
      if (model === EMBEDDING_MODEL && !learned) return (await generateEmbeddings([text]))[0]
      return setOf(model).embed(text)
    },
  }
}

function countedVectors(): VectorSet {
  const made = new Map<CatalogueSong, SongVectors>()
  return {
    model: MODEL,
    dimensions: DIMENSIONS,
    of(song) {
      const vectors = made.get(song) ?? makeSongVectors(song)
      made.set(song, vectors)
      return vectors
    },
    embed: async (text) => makeVector(text),
  }
}

/** Has the language model read every song that it doesn't know yet. What it has made outlives a restart. */
async function learnVectors(database: PlatformDatabase, songs: readonly CatalogueSong[]): Promise<VectorSet> {
  const known = database
    .prepare<[string, number, number], string>(
      'SELECT vectors FROM song_vectors WHERE model = ? AND song_id = ? AND version = ?',
    )
    .pluck()
  const keep = database.prepare('INSERT OR REPLACE INTO song_vectors VALUES (?, ?, ?, ?)')
  const made = new Map<number, SongVectors>()
  for (const song of songs) {
    const { id, version } = song
    let vectors = known.get(EMBEDDING_MODEL, id, version)
    if (!vectors) {
      const texts = describeSong(song)
      const embeddings = await generateEmbeddings(SONG_VECTORS.map((kind) => texts[kind]))
      vectors = JSON.stringify(
        Object.fromEntries(SONG_VECTORS.map((kind, index) => [kind, embeddings[index]])),
      )
      keep.run(EMBEDDING_MODEL, id, version, vectors)
    }
    made.set(id, JSON.parse(vectors))
  }
  return {
    model: EMBEDDING_MODEL,
    dimensions: made.values().next().value?.summary.length ?? 0,
    of: ({ id }) => made.get(id)!,
    embed: async (text) => (await generateEmbeddings([text]))[0],
  }
}
