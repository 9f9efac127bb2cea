import type { NewText, Packed } from './wire'

/** What each of a page's two connections asks for admission with, in its address. */
export interface Hello {
  readonly secret: string
  readonly carries: 'messages' | 'bytes'
  /** The same for both connections of a pair; another one after a reload. */
  readonly pair: string
}

/** The main process's word for each piece of a byte array, so that the page never has many of them on the way. */
export const PIECE_TAKEN = 'taken'

/** Begins each part of a long message but the last one. No message has a line break of its own. */
export const MORE_FOLLOWS = '\n'

export type PageMessage =
  | ({ readonly type: 'request'; readonly id: number; readonly channel: string } & Packed)
  | ({ readonly type: 'send'; readonly channel: string } & Packed)
  | NewText

/** What a page gets to know of an error. */
export interface Failure {
  readonly message: string
  /** what the system or a library calls it */
  readonly code?: string
  /** what the program's own errors have for its pages, as plain data */
  readonly said?: unknown
}

export type MainMessage =
  | ({ readonly type: 'reply'; readonly id: number } & Packed)
  | ({ readonly type: 'failure'; readonly id: number } & Failure)
  | ({ readonly type: 'push'; readonly channel: string } & Packed)
  | NewText

/** What a preload program is started with. Only its own closure ever holds the secret. */
export interface TransportStart {
  readonly address: string
  readonly secret: string
  readonly values: Readonly<Record<string, unknown>>
}
