import type { ReactElement } from 'react'
import { generateId } from '../../bridge/generate-id'

/**
 * For a notice whose words may still stand there from the last time: whoever has the screen read out hears them again, and
 * whoever waits for an answer gets one.
 */
export const sayAnew = (words: string): ReactElement => <span key={generateId()}>{words}</span>
