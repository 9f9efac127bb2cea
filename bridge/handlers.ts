import { domains } from './contract'
import type { Domain, Message, Request, Row } from './contract/rows'

/** A page as the main process talks to it. */
export interface Sender {
  readonly id: number
  send(channel: string, ...args: unknown[]): void
  isDestroyed(): boolean
}

/** The part of the shell that takes what pages ask and tell. */
export interface IpcMain<Page extends Sender = Sender> {
  handle(channel: string, handler: (event: { readonly sender: Page }, ...args: unknown[]) => unknown): void
  on(channel: string, listener: (event: { readonly sender: Page }, ...args: unknown[]) => void): void
}

type Handler<Signature, Page> = Signature extends (...args: infer Args) => infer Reply
  ? (context: { readonly sender: Page }, ...args: Args) => Reply | Promise<Reply>
  : never

/**
 * What the main process has to supply for a domain: one function for each request and message, which gets the
 * page that asked before the arguments. Give the shell's page type as `Page` where a handler needs more of it.
 */
export type Handlers<D extends Domain, Page extends Sender = Sender> = {
  readonly [Name in keyof D as D[Name] extends Request | Message ? Name : never]: D[Name] extends Request<
    infer Signature
  >
    ? Handler<Signature, Page>
    : D[Name] extends Message<infer Signature>
      ? Handler<Signature, Page>
      : never
}

type Domains = typeof domains

/** The domains that take something from pages; the others only push. */
type ServedDomain = {
  [Name in keyof Domains]: keyof Handlers<Domains[Name]> extends never ? never : Name
}[keyof Domains]

export type AllHandlers<Page extends Sender = Sender> = {
  readonly [Name in ServedDomain]: Handlers<Domains[Name], Page>
}

export function registerAllHandlers<Page extends Sender>(
  ipc: IpcMain<Page>,
  services: AllHandlers<Page>,
): void {
  for (const [name, handlers] of Object.entries(services)) {
    const domain: Domain = domains[name as ServedDomain]
    registerHandlers(ipc, domain, handlers)
  }
}

export function registerHandlers<D extends Domain, Page extends Sender>(
  ipc: IpcMain<Page>,
  domain: D,
  handlers: Handlers<D, Page>,
): void {
  const functions = handlers as Readonly<Record<string, (...args: unknown[]) => unknown>>
  for (const [name, row] of Object.entries<Row>(domain)) {
    if (row.kind === 'request') ipc.handle(row.channel, functions[name])
    if (row.kind === 'message') ipc.on(row.channel, functions[name])
  }
}
