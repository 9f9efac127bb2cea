/*
 * Lets pages read, search, download and delete Bible versions, by passing their arguments to the
 * Bible store without the page event. Only a download takes another way: it goes to the general
 * catalogue downloads, which know a version by its catalogue id.
 */
import type { scripture } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { getBibleCatalogueId } from '../library/bible-catalogue'
import {
  deleteBibleVersion,
  getAvailableBibles,
  getBibleBooks,
  getBibleVerses,
  getBibleVersesByList,
  getBibleVersions,
  getChapterVerses,
  searchBible,
} from '../library/bible-store'
import { downloadCatalogResource } from '../resources/catalog-downloads'

export const scriptureHandlers: Handlers<typeof scripture> = {
  getBibleVersions,
  getBibleBooks: (_page, version) => getBibleBooks(version),
  getBibleVerses: (_page, query) => getBibleVerses(query),
  getChapterVerses: (_page, version, book, chapter) => getChapterVerses(version, book, chapter),
  getBibleVersesByList: (_page, version, book, chapter, verses) =>
    getBibleVersesByList(version, book, chapter, verses),
  searchBible: (_page, version, keyword, limit, offset) => searchBible(version, keyword, limit, offset),
  getAvailableBibles,
  // The id is the code with a prefix, so "abc" is fetched as "bible-abc". Deleting takes the bare
  // code.
  downloadBible: (_page, version) => downloadCatalogResource(getBibleCatalogueId(version)),
  deleteBible: (_page, version) => deleteBibleVersion(version),
}
