import { setImmediate, setTimeout as wait } from 'node:timers/promises'
import type { Request, RequestHandler, Response } from 'express'

// One thread answers everybody, so each person gets a share of it. Nobody is refused: whoever has kept the others waiting
// lets them go first, and has one thing done at a time meanwhile.

/** So much work at once bothers nobody. */
const FREE_MS = 300
/** For each ms of work beyond that, the others have so many. */
const REST = 3
/** A large save must not make the next click fail. */
const LONGEST_REST_MS = 2000
/** Whoever has asked so lately may ask again. */
const LATELY_MS = 5000
/** Somebody who sends slowly keeps their own next request waiting no longer. */
const LONGEST_TURN_MS = 1000
/** What one person may send and leave unread at the same time: it lies in the memory until all of it is there. */
const MOST_BYTES = 512 * 1024 ** 2
/** Requests of one person that begin at once. A program that starts has as many. */
const MOST_AT_ONCE = 10

class Person {
  /** When the others will have had their share for all the work of this person, as `performance.now()` says it. */
  private restsUntil = 0
  private lastTurn?: Promise<void>
  private bytes = 0
  private begun = 0

  get mustQueue(): boolean {
    return this.rest > 0 || this.lastTurn !== undefined || this.begun >= MOST_AT_ONCE
  }
  /** Whether there is anything to remember. */
  get isKnown(): boolean {
    return (
      this.lastTurn !== undefined || this.bytes > 0 || this.begun > 0 || this.restsUntil > performance.now()
    )
  }
  private get rest(): number {
    return this.restsUntil - FREE_MS * REST - performance.now()
  }

  /** Answers the way to end what begins. */
  begin(): () => void {
    this.begun += 1
    let isOver = false
    return () => {
      if (!isOver) this.begun -= 1
      isOver = true
    }
  }

  /** Notes work that has kept everybody waiting. */
  hasWorked(ms: number): void {
    const now = performance.now()
    const until = Math.max(this.restsUntil, now) + ms * REST
    this.restsUntil = Math.min(until, now + FREE_MS * REST + LONGEST_REST_MS)
  }

  async letOthersGoFirst(request: Request): Promise<void> {
    // Whoever is waiting already is answered now.
    await setImmediate()
    while (this.rest > 0 && othersAreThere(request)) await wait(this.rest)
  }

  /** Begins when the turn before has ended. Answers the way to end this one. */
  async queue(request: Request): Promise<() => void> {
    const before = this.lastTurn
    let end = () => {}
    const turn = new Promise<void>((resolve) => {
      end = resolve
    }).then(() => {
      if (this.lastTurn === turn) this.lastTurn = undefined
    })
    this.lastTurn = turn
    await before
    await this.letOthersGoFirst(request)
    setTimeout(end, LONGEST_TURN_MS).unref()
    return end
  }

  async takeRoom(bytes: number, response: Response): Promise<void> {
    while (this.bytes > 0 && this.bytes + bytes > MOST_BYTES && !response.destroyed) await wait(100)
    this.keep(bytes, response)
  }

  /** Until its answer has been read, or nobody waits for that any more. */
  keep(bytes: number, response: Response): void {
    if (response.destroyed) return
    this.bytes += bytes
    response.once('close', () => {
      this.bytes -= bytes
    })
  }
}

const people = new Map<string, Person>()

function whoAsks({ ip = '' }: Request, { locals }: Response): Person {
  const name: string = locals.person?.userId ?? ip
  const known = people.get(name)
  if (known) return known
  for (const [other, person] of people) if (!person.isKnown) people.delete(other)
  const person = new Person()
  people.set(name, person)
  return person
}

const nameIn = ({ headers, ip = '' }: Request) => headers.authorization ?? ip
const last = { name: '', askedAt: Number.NEGATIVE_INFINITY, othersAskedAt: Number.NEGATIVE_INFINITY }

/** All requests come by here: whoever fetches a picture waits, too. */
export const noteCaller: RequestHandler = (request, _response, next) => {
  const name = nameIn(request)
  if (name !== last.name) last.othersAskedAt = last.askedAt
  last.name = name
  last.askedAt = performance.now()
  next()
}

const othersAreThere = (request: Request) =>
  (nameIn(request) === last.name ? last.othersAskedAt : last.askedAt) > performance.now() - LATELY_MS

/** Whoever doesn't announce how much comes may send as much as is read. */
const mostBytesOf = ({ headers }: Request, largestBody: number) =>
  headers['transfer-encoding'] ? largestBody : Math.min(Number(headers['content-length']) || 0, largestBody)

/** Gives a request its turn before anything of it is read: `largestBody` bytes at most. */
export function takeTurn(largestBody: number): RequestHandler {
  return async (request, response, next) => {
    const person = whoAsks(request, response)
    const end = person.mustQueue ? await person.queue(request) : person.begin()
    response.locals.endTurn = end
    response.once('close', end)
    // Those before may have left their answers unread.
    await person.takeRoom(mostBytesOf(request, largestBody), response)
    // Nobody works for a caller who has hung up meanwhile.
    if (response.destroyed) end()
    else next()
  }
}

/** From here on a request keeps everybody waiting: its body is read at one go, and what it asks for is done. */
export const beginWork = ({ locals }: Response) => {
  locals.workBegan = performance.now()
}

/** Does the work of a request, and notes how long it has kept everybody waiting. */
export function doWork<Result>(request: Request, response: Response, work: () => Result): Result {
  const began = response.locals.workBegan ?? performance.now()
  response.locals.workBegan = undefined
  try {
    return work()
  } finally {
    whoAsks(request, response).hasWorked(performance.now() - began)
    response.locals.endTurn?.()
  }
}

/** Whoever leaves many long answers unread gets the next one when they have taken some. */
export const noteAnswer = (request: Request, response: Response, bytes: number) =>
  whoAsks(request, response).keep(bytes, response)

/** Callers give up a server that says nothing for longer. */
const LONGEST_SILENCE_MS = 5000

/**
 * Does something with each of a long list, with a turn for each. It ends when the caller has hung up, who hears meanwhile
 * that somebody is there: the blanks belong to the JSON that follows.
 */
export async function forEachInTurn<Entry>(
  request: Request,
  response: Response,
  entries: Iterable<Entry>,
  work: (entry: Entry) => Promise<void>,
): Promise<void> {
  const person = whoAsks(request, response)
  const talking = setInterval(() => {
    if (!response.headersSent) response.type('json')
    response.write(' ')
  }, LONGEST_SILENCE_MS)
  try {
    for (const entry of entries) {
      response.locals.endTurn = await person.queue(request)
      if (response.destroyed) return response.locals.endTurn()
      await doWork(request, response, () => work(entry))
    }
  } finally {
    clearInterval(talking)
  }
}
