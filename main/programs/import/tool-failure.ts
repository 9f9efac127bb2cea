import type { Said } from '../../../bridge/say'

/** A helper program has failed. The message says everything, for the log; the reason is what the operator reads. */
export class ToolFailure extends Error {
  constructor(
    readonly reason: Required<Said>,
    details: string,
  ) {
    super(details)
  }
}
