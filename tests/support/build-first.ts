// @ts-expect-error: it runs before any package is there, so it is plain JavaScript
import { buildProgram } from '../../scripts/setup.mjs'

/** Stories play the built program. Whoever chooses none needn't wait for it. */
export const setup = (): Promise<void> => buildProgram()
