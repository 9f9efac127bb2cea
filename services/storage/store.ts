import type { Readable } from 'node:stream'
import type { DataStore } from '@tus/server'
import type { Response } from 'express'

/** Where the bytes of all files lie: a folder on this computer, or a bucket of an object storage. */
export interface ByteStore extends DataStore {
  /** the whole file */
  read(id: string): Readable | Promise<Readable>
  /** Answers a request with a file, or with the part of it that was asked for. The headers of its kind are set. */
  send(id: string, response: Response): Promise<void>
  /** Answers when the whole file would outlive a power cut. One that can't be kept is dropped. */
  keep(id: string): Promise<void>
  /** Whether the file is there with all of its bytes. */
  holds(id: string, size: number): Promise<boolean>
  /** Drops a file, whole or not. One that is gone already is no failure. */
  drop(id: string): Promise<void>
}

/** Nobody goes on with an upload of last week. */
export const UPLOAD_LIFETIME_MS = 7 * 24 * 60 * 60 * 1000
