/*
 * Searches Bible verses off the main thread; the outcome travels as a one-element list.
 */
import { searchVerses, type VerseSearch } from '../library/bible-search'
import { answerQueries } from './answer-queries'

answerQueries((search: VerseSearch) => [searchVerses(search)])
