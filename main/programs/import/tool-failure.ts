/** A helper program has failed. The message says everything, for the log; the reason is what the operator reads. */
export class ToolFailure extends Error {
  constructor(
    readonly reason: string,
    details: string,
  ) {
    super(details)
  }
}
