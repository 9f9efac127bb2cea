/*
 * Builds one list of backgrounds from three sources: the shipped summaries, the user's database
 * and the cached cloud catalogue. The sources are added in that order, because a cloud entry is
 * left out when the list already holds its match. Favourite flags are set next, since the filter
 * reads them, and sorting comes last. A source that is missing adds nothing and doesn't stop the
 * others.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { extname, join } from 'node:path'
import type {
  BackgroundFilter,
  BackgroundResource,
  BackgroundSort,
  CloudResourceType,
  ResourceType,
} from '../../bridge/records'
import { getResourcePath } from '../own-folders'
import { getCloudResources } from './cloud-rows'
import {
  type BuiltinSummaryItem,
  cloudResourceToBackgroundResource,
  rowToResource,
  summaryItemToResource,
} from './records'
import { ensureUserResourceDb, loadFavoriteIds, type ResourceRow, readUserDb } from './user-db'

/**
 * In lower case and with the dot, as listShippedFiles compares them.
 */
const EXTENSIONS = {
  image: ['.jpg', '.jpeg', '.png', '.gif', '.webp'],
  video: ['.mp4', '.webm', '.mov'],
}

/** Everything that can stand behind the words: what ships, what the user has imported, what the cloud offers. */
export function getBackgroundResources(
  filter: BackgroundFilter = {},
  sort?: BackgroundSort,
): BackgroundResource[] {
  const favoriteIds = loadFavoriteIds()
  // Without a type in the filter, both are wanted.
  const types = (['image', 'video'] as const).filter((type) => !filter.type || filter.type === type)
  const list: BackgroundResource[] = []
  if (!filter.userOnly) {
    for (const type of types) {
      list.push(...loadSummaryJson(type).map((item) => summaryItemToResource(item, type)))
    }
  }
  // With userOnly and builtinOnly together, no source is read and the list is empty.
  if (!filter.builtinOnly) list.push(...loadUserResources(filter))
  if (!filter.builtinOnly && !filter.userOnly) addCloudBackgrounds(list, types)

  // The flags are set on copies, and filter makes a new array, so sorting in place disturbs nobody
  // else.
  const shown = applyFavoriteFlags(list, favoriteIds).filter((resource) => matchesFilter(resource, filter))
  return sortResources(shown, sort)
}

type Key = (resource: BackgroundResource) => string

/** A file that is here already, under the same name, needs no second entry. */
const nameKey: Key = ({ type, filename }) => `${type}/${filename}`
/** In the spaces of people and teams, many files have the name that a camera gave them. */
const contentKey: Key = ({ type, checksum, id }) => `${type}/${checksum ?? id}`

/** What is published, and then what the user and their teams keep in their spaces. */
function addCloudBackgrounds(list: BackgroundResource[], types: readonly ResourceType[]): void {
  const add = (resourceType: CloudResourceType, keyOf: Key) => {
    // Taken anew for each call, so entries from the spaces are also compared with what has just
    // been published.
    const known = new Set(list.map(keyOf))
    for (const entry of getCloudResources(resourceType)) {
      const resource = cloudResourceToBackgroundResource(entry)
      // A shipped lake.jpg has the key image/lake.jpg, so a published lake.jpg is skipped. Adding
      // each new key also stops doubles within one catalogue.
      if (known.has(keyOf(resource))) continue
      known.add(keyOf(resource))
      list.push(resource)
    }
  }
  // Entries added before an error stay in the list.
  try {
    for (const type of types) add(`background-${type}`, nameKey)
    for (const type of types) add(`user-background-${type}`, contentKey)
  } catch {
    // No catalogue has been fetched yet; what is on this computer is listed all the same.
  }
}

export const getBackgroundImages = () => listShippedFiles('image')
export const getBackgroundVideos = () => listShippedFiles('video')

function listShippedFiles(type: ResourceType): string[] {
  const folder = join(getResourcePath(), type)
  if (!existsSync(folder)) return []
  // The ending is compared in lower case, but the name is returned as it stands: b.PNG gives
  // image/b.PNG.
  return readdirSync(folder)
    .filter((name) => EXTENSIONS[type].includes(extname(name).toLowerCase()))
    .map((name) => `${type}/${name}`)
}

export function loadSummaryJson(type: ResourceType): BuiltinSummaryItem[] {
  const path = join(getResourcePath(), type, 'summary.json')
  if (!existsSync(path)) return []
  // A damaged summary is logged and counts as empty, so the other sources are still listed.
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch (error) {
    console.error(`Failed to load ${type}/summary.json:`, error)
    return []
  }
}

/** The user's own backgrounds, the newest first. */
export function loadUserResources(filter: BackgroundFilter = {}): BackgroundResource[] {
  ensureUserResourceDb()
  const { type, season, purpose, minScore, keyword } = filter
  const searched = ['name_zh', 'name_en', 'keywords_zh', 'keywords_en']
  // Each key is a piece of SQL, and its value decides whether it is used. instr takes % and _
  // literally, which LIKE would not.
  const conditions = {
    'type = @type': type,
    'season = @season': season,
    'purpose = @purpose': purpose,
    'overall_score >= @minScore': minScore,
    [`(${searched.map((column) => `instr(lower(${column}), lower(@keyword))`).join(' OR ')})`]: keyword,
  }
  const wanted = Object.keys(conditions).filter(
    (condition) => conditions[condition as keyof typeof conditions],
  )
  const rows = readUserDb()
    .prepare<unknown[], ResourceRow>(
      `SELECT * FROM resources WHERE ${['1', ...wanted].join(' AND ')} ORDER BY created_at DESC`,
    )
    .all({ type, season, purpose, minScore, keyword })
  return rows.map(rowToResource)
}

export function applyFavoriteFlags(
  list: readonly BackgroundResource[],
  favoriteIds: ReadonlySet<string>,
): BackgroundResource[] {
  return list.map((resource) => ({ ...resource, isFavorite: favoriteIds.has(resource.id) }))
}

/**
 * The user's entries have passed the SQL conditions already and must pass here as well, so a
 * keyword found just in the filename doesn't bring them up. Type and source were settled when the
 * list was built.
 */
export function matchesFilter(resource: BackgroundResource, filter: BackgroundFilter): boolean {
  const { favoritesOnly, keyword, season, purpose, minScore } = filter
  return (
    (!favoritesOnly || resource.isFavorite) &&
    (!keyword || mentions(resource, keyword.toLowerCase())) &&
    (!season || resource.season === season) &&
    (!purpose || resource.purpose === purpose) &&
    (!minScore || scoreOf(resource) >= minScore)
  )
}

/**
 * Expects the keyword in lower case.
 */
function mentions({ filename, metadata }: BackgroundResource, keyword: string): boolean {
  const { nameZh = '', nameEn = '', keywordsZh = [], keywordsEn = [] } = metadata ?? {}
  // Joined with spaces, so a search can run across two neighbouring keywords.
  const texts = [nameZh, nameEn, keywordsZh.join(' '), keywordsEn.join(' '), filename]
  return texts.some((text) => text.toLowerCase().includes(keyword))
}

const scoreOf = ({ metadata }: BackgroundResource) => metadata?.overallScore ?? 0
/**
 * An empty name falls back to the filename, too, which ?? would not do.
 */
const nameOf = ({ metadata, filename }: BackgroundResource) => metadata?.nameZh || filename

type Comparison = (one: BackgroundResource, other: BackgroundResource) => number
/**
 * Negative puts the first one ahead: for 9 against 7 this gives -2, so the higher score leads.
 */
const byScore: Comparison = (one, other) => scoreOf(other) - scoreOf(one)
const byName: Comparison = (one, other) => nameOf(one).localeCompare(nameOf(other))
const byAge: Comparison = (one, other) => other.createdAt - one.createdAt

/**
 * A difference of 0 passes on to the next comparison. A favourite with score 7 thus stands before
 * a 10 that isn't one, and equal scores go by name.
 */
const comparisons: Readonly<Record<BackgroundSort, Comparison>> = {
  'favorite-desc': (one, other) =>
    Number(other.isFavorite) - Number(one.isFavorite) || byScore(one, other) || byName(one, other),
  'score-desc': byScore,
  'score-asc': (one, other) => byScore(other, one),
  'name-asc': byName,
  'name-desc': (one, other) => byName(other, one),
  recent: byAge,
  oldest: (one, other) => byAge(other, one),
}

/** Sorts the list itself. */
export function sortResources(
  list: BackgroundResource[],
  sort: BackgroundSort = 'score-desc',
): BackgroundResource[] {
  // Only own keys count, so a word like toString can't pick up an inherited function; unknown
  // orders fall back to the score.
  return list.sort(Object.hasOwn(comparisons, sort) ? comparisons[sort] : byScore)
}
