/*
 * Finds similar songs in a thread apart from the song search.
 */
import { getSimilarSongs } from '../library/song-queries'
import { answerQueries } from './answer-queries'

answerQueries(getSimilarSongs)
