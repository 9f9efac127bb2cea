/*
 * Draws small pictures in a worker thread, which answers with the function's list.
 */
import { drawSmallPicture } from '../resources/draw-small-picture'
import { answerQueries } from './answer-queries'

answerQueries(drawSmallPicture)
