/** Runs jobs side by side, a few at a time. Always wait for `end` before closing what the jobs use. */
export class SideBySide {
  private readonly running = new Set<Promise<void>>()
  private failure: { readonly error: unknown } | undefined

  constructor(private readonly width: number) {}

  /** Further jobs are then of no use any more. */
  get hasFailed(): boolean {
    return this.failure !== undefined
  }

  /** Answers when there is room for the next job. */
  async start(job: () => Promise<void>): Promise<void> {
    const run = job()
      .catch((error: unknown) => {
        this.failure ??= { error }
      })
      .finally(() => this.running.delete(run))
    this.running.add(run)
    while (this.running.size >= this.width) await Promise.race(this.running)
  }

  /** Fails with the first failure among the jobs. */
  async end(): Promise<void> {
    await Promise.all(this.running)
    if (this.failure) throw this.failure.error
  }
}
