import type { BibleSearchResult } from '../../bridge/records'
import { resolveBibleDbFile } from './bible-files'
import { NOTHING_FOUND, searchVerses } from './bible-search'

/** What people find in a version, without the thread that searches for them. */
export function searchBibleVerses(
  version: string,
  keyword: string,
  limit?: number,
  offset?: number,
): BibleSearchResult {
  const dbPath = keyword.trim() && resolveBibleDbFile(version)
  return dbPath ? searchVerses({ dbPath, keyword, limit, offset }) : NOTHING_FOUND
}
