/**
 * The kinds of rows of the contract. A row names its channel's constant and, in its type, what travels on the
 * channel; handlers, pushes and the pages' objects take everything from it.
 */

// biome-ignore lint/suspicious/noExplicitAny: stands for every signature
type AnySignature = (...args: any[]) => unknown

/** A page asks, the main process answers or fails. */
export interface Request<Signature extends AnySignature = AnySignature> extends Channel {
  readonly kind: 'request'
  readonly signature?: Signature
}

/** A page tells, nobody answers. */
export interface Message<Signature extends AnySignature = AnySignature> extends Channel {
  readonly kind: 'message'
  readonly signature?: Signature
}

/** The main process tells, pages subscribe. */
export interface Push<Payload extends unknown[] = unknown[]> extends Channel {
  readonly kind: 'push'
  readonly payload?: Payload
}

/** A push whose subscriptions last as long as their page: subscribing returns nothing to end them with. */
export interface LastingPush<Payload extends unknown[] = unknown[]> extends Channel {
  readonly kind: 'lasting-push'
  readonly payload?: Payload
}

/** Drops every subscription of the page to a push, whoever made it. */
export interface Remover extends Channel {
  readonly kind: 'remover'
}

/** A value that is there from the start of the page and never changes. */
export interface Value<Type = unknown> {
  readonly kind: 'value'
  /** Absent when no channel stands for it. */
  readonly constant?: string
  readonly channel?: string
  readonly type?: Type
}

interface Channel {
  readonly constant: string
  readonly channel: string
}

export type Row = Request | Message | Push | LastingPush | Remover | Value
export type Domain = Readonly<Record<string, Row>>

export const request = <Signature extends AnySignature>(constant: string): Request<Signature> => ({
  kind: 'request',
  ...channel(constant),
})

export const message = <Signature extends AnySignature>(constant: string): Message<Signature> => ({
  kind: 'message',
  ...channel(constant),
})

export const push = <Payload extends unknown[] = []>(constant: string): Push<Payload> => ({
  kind: 'push',
  ...channel(constant),
})

export const lastingPush = <Payload extends unknown[] = []>(constant: string): LastingPush<Payload> => ({
  kind: 'lasting-push',
  ...channel(constant),
})

export const remover = (constant: string): Remover => ({ kind: 'remover', ...channel(constant) })

export const value = <Type>(constant?: string): Value<Type> => ({
  kind: 'value',
  ...(constant && channel(constant)),
})

/** `SHOW_SLIDE` travels on "show-slide"; only the sign-in channels have a colon: `AUTH_LOGIN` is "auth:login". */
function channel(constant: string): Channel {
  const words = constant.toLowerCase().replaceAll('_', '-')
  return { constant, channel: words.replace(/^auth-/, 'auth:') }
}
