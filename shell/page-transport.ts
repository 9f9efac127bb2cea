/** The page's side of the bridge, for a preload program. */
export interface Transport {
  /** Completes with the handler's reply; fails with an Error that carries the handler's message. */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, ...args: unknown[]): void
  /** Each call makes a registration of its own; the returned function removes just that one. */
  on(channel: string, listener: (...args: unknown[]) => void): () => void
  /** Removes every registration on the channel. */
  off(channel: string): void
  /** Plain data the main process supplied for the start of the page (`platform`, `systemLanguage`, …). */
  readonly values: Readonly<Record<string, unknown>>
}
export declare function openTransport(): Transport
