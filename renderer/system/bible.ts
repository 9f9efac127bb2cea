/*
 * Gives pages short names for the bridge's Bible operations: reading, searching, and managing the
 * Bibles themselves.
 */
import { bridgeMembers } from './members'

export const bibleAPI = bridgeMembers({
  getVersions: 'getBibleVersions',
  getBooks: 'getBibleBooks',
  getVerses: 'getBibleVerses',
  getChapterVerses: 'getChapterVerses',
  getVersesByList: 'getBibleVersesByList',
  search: 'searchBible',
  getAvailable: 'getAvailableBibles',
  download: 'downloadBible',
  delete: 'deleteBible',
})
