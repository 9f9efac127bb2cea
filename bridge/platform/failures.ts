import type { Refused } from '../say'

/** Why the platform turned a request down. Programs judge by it; the text beside it is for people. */
const FAILURES = [
  /** a field is missing or has no sense; sending it again won't help */
  'malformed',
  /** nobody is signed in, or the sign-in has ended */
  'signed-out',
  /** signed in, but not allowed to do this */
  'no-right',
  'not-found',
  /** what is there already doesn't go together with it */
  'conflict',
  /** somebody else is editing the file; the reply's `lock` says who */
  'locked',
  /** the own edit lock has ended */
  'lock-lost',
  /** somebody has saved a newer version than the one that this save is made from */
  'outdated',
  /** this very version has been recorded before: the save was sent twice */
  'recorded-twice',
  /** the space is full */
  'no-room',
  'too-large',
  /** the permission to send a file has run out or is for another one; new ones can be had */
  'permission-ended',
  /** the bytes aren't there, or not all of them */
  'not-uploaded',
  /** the storage has this file already */
  'already-stored',
  'too-many',
  /** the server's disk is full */
  'disk-full',
  /** nobody's fault on this side; it may work later */
  'failed',
] as const

export type FailureCode = (typeof FAILURES)[number]

/** Why a request came to nothing: turned down, or never answered. */
export type RequestFailure = FailureCode | 'no-answer'

export const isRequestFailure = (code: unknown): code is RequestFailure =>
  code === 'no-answer' || FAILURES.some((known) => known === code)

/** What is meant where a refusal says no more than its status. */
const CODE_OF_STATUS: Readonly<Record<number, FailureCode>> = {
  400: 'malformed',
  401: 'signed-out',
  403: 'no-right',
  404: 'not-found',
  409: 'conflict',
  413: 'too-large',
  423: 'locked',
  429: 'too-many',
  507: 'disk-full',
}

/** The body of a refusal. */
export interface Failure extends Refused {
  readonly code: FailureCode
}

/** The code of a refusal, also of one that somebody on the way has written: a proxy, or a guest network. */
export function codeOf(status: number, body: unknown): FailureCode {
  const code = (body as Partial<Failure> | null | undefined)?.code
  return FAILURES.find((known) => known === code) ?? CODE_OF_STATUS[status] ?? 'failed'
}
