/*
 * Takes song pages in a worker thread, wrapping each outcome in a list.
 */
import { takePage, type WantedPage } from '../library/song-pages'
import { answerQueries } from './answer-queries'

answerQueries(async (page: WantedPage) => [await takePage(page)])
