/*
 * Loads song authors in a worker thread; a failure goes back as a reply.
 */
import { loadSongAuthors } from '../library/song-queries'
import { answerQueries } from './answer-queries'

answerQueries(loadSongAuthors)
