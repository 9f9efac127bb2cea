/*
 * Maps short song names onto members of the `church` bridge, looked up at each call:
 * `songAPI.getMode()` answers with the `getSongMode` of the bridge in place at that moment.
 */
import { bridgeMembers } from './members'

export const songAPI = bridgeMembers({
  getAuthors: 'getSongAuthors',
  getByAuthor: 'getSongsByAuthor',
  search: 'searchSongs',
  semanticSearch: 'semanticSearchSongs',
  hybridSearch: 'hybridSearchSongs',
  getSimilar: 'getSimilarSongs',
  getDetail: 'getSongDetail',
  checkOllamaStatus: 'checkOllamaStatus',
  getMode: 'getSongMode',
  setMode: 'setSongMode',
  getSyncStatus: 'getSongSyncStatus',
  startSync: 'startSongSync',
  startEmbeddingsSync: 'startSongEmbeddingsSync',
  resetSyncData: 'resetSongSyncData',
  onSyncProgress: 'onSongSyncProgress',
})
