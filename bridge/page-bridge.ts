/*
 * Builds the objects through which a page reaches the main process, straight from the rows of the
 * contract. `publishBridge` goes through the domains, `connect` through the rows of one, and
 * `connectRow` turns a row into a function on its channel or into a plain value. `Member`
 * describes the same results for the compiler, kind by kind.
 */
import { pageGlobals } from './contract'
import type { Domain, LastingPush, Message, Push, Remover, Request, Row, Value } from './contract/rows'

/** The page's end of the line to the main process. */
export interface Transport {
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, ...args: unknown[]): void
  /** Each call is a registration of its own, ended by the function it returns. */
  on(channel: string, listener: (...payload: unknown[]) => void): () => void
  /** Ends every registration on the channel. */
  off(channel: string): void
  readonly values: Readonly<Record<string, unknown>>
}

export type Unsubscribe = () => void

/**
 * Keep this in step with `connectRow` by hand: that returns `unknown` and `Object.fromEntries`
 * gives `any`, so the compiler doesn't notice when the two differ.
 */
type Member<R> =
  R extends Request<infer Signature>
    ? (...args: Parameters<Signature>) => Promise<Awaited<ReturnType<Signature>>>
    : R extends Message<infer Signature>
      ? (...args: Parameters<Signature>) => void
      : R extends Push<infer Payload>
        ? (listener: (...payload: Payload) => void) => Unsubscribe
        : R extends LastingPush<infer Payload>
          ? (listener: (...payload: Payload) => void) => void
          : R extends Remover
            ? () => void
            : R extends Value<infer Type>
              ? Type
              : never

/** What pages see of a domain. */
type PageObject<D extends Domain> = { readonly [Name in keyof D]: Member<D[Name]> }

export type ChurchAPI = PageObject<typeof pageGlobals.church>
export type SyncAPI = PageObject<typeof pageGlobals.sync>
export type AuthAPI = PageObject<typeof pageGlobals.authAPI>
export type WorkingCopyAPI = PageObject<typeof pageGlobals.workingCopy>
export type SermonDeskAPI = PageObject<typeof pageGlobals.sermonDesk>
export type OpenOutputsAPI = PageObject<typeof pageGlobals.openOutputs>
export type UpdaterAPI = PageObject<typeof pageGlobals.updater>

export type SecretsAPI = PageObject<typeof pageGlobals.secrets>
export type FilesAPI = PageObject<typeof pageGlobals.files>

export type Environment = PageObject<typeof pageGlobals.environment>

/** What the main process hands a page before its first script runs. */
export type StartValues = Pick<ChurchAPI, 'platform' | 'systemLanguage'> & Environment

export function connect<D extends Domain>(domain: D, transport: Transport): PageObject<D> {
  const members = Object.entries<Row>(domain).map(([name, row]) => [name, connectRow(name, row, transport)])
  // Frozen, so that a member can't be replaced once the page has the object.
  return Object.freeze(Object.fromEntries(members))
}

export function publishBridge(page: object, transport: Transport): void {
  for (const [name, domain] of Object.entries(pageGlobals)) {
    Object.assign(page, { [name]: connect<Domain>(domain, transport) })
  }
}

function connectRow(name: string, row: Row, transport: Transport): unknown {
  switch (row.kind) {
    case 'request':
      return (...args: unknown[]) => transport.invoke(row.channel, ...args)
    case 'message':
      return (...args: unknown[]) => transport.send(row.channel, ...args)
    case 'push':
      return (listener: (...payload: unknown[]) => void) => transport.on(row.channel, listener)
    case 'lasting-push':
      return (listener: (...payload: unknown[]) => void) => {
        // The function that ends the registration is dropped: the listener stays until `off` ends
        // the whole channel.
        transport.on(row.channel, listener)
      }
    case 'remover':
      // This ends listeners of `push` rows on the same channel too.
      return () => transport.off(row.channel)
    case 'value':
      // Looked up by the member's name, and once, while `connect` runs: a value set later isn't
      // seen. `??` replaces only null and undefined, so false and 0 stay.
      return transport.values[name] ?? ''
  }
}
