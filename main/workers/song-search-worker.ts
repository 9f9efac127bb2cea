/*
 * Searches songs in a worker thread, so a slow search blocks no window.
 */
import { searchSongs } from '../library/song-queries'
import { answerQueries } from './answer-queries'

answerQueries(searchSongs)
