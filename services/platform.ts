import type { Router } from 'express'
import type { AddedColumn, PlatformDatabase } from './database'
import type { ByteStore } from './storage/store'
import type { Sum } from './sums'

/** What every route of the services works with. */
export interface Platform {
  readonly database: PlatformDatabase
  /** Where small things may be kept, such as people's pictures. Names inside are ours, never taken from a request. */
  readonly folder: string
  /** Where the bytes of all files lie. */
  readonly store: ByteStore
  /** Backgrounds and Bible versions that everybody may fetch. */
  readonly publishedFolder: string
  /** The address the services answer on, without a trailing slash. */
  readonly url: string
  /** Known to the app alone; see `accounts/approval-key.ts`. */
  readonly appSecret: string
  /** Whether a new account takes a code of somebody who is there already. */
  readonly needsInvitation: boolean
  /** How long a new access token lasts. Tests shorten it. */
  accessTokenSeconds: number
  /** What the web service wants to see of whoever asks for songs. */
  readonly webServiceKey: string
  /** Where song files lie. Among songs of the same name the first folder's counts. */
  readonly songFolders: readonly string[]
}

/** One subject of the services: its tables and its routes. Listed in `domains.ts`. */
export interface Domain {
  /** Statements that create the tables if they aren't there yet. */
  readonly schema?: string
  readonly addedColumns?: readonly AddedColumn[]
  /** `sums.test.ts` finds the table that lacks one. */
  readonly sums?: readonly Sum[]
  /** Routes that need no sign-in. */
  readonly openRoutes?: (platform: Platform) => Router
  /** Routes that only a signed-in person reaches. */
  readonly routes?: (platform: Platform) => Router
}
