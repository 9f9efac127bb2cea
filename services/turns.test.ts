/*
 * Checks that one person's load doesn't hold up the others, on a small server with made-up routes.
 * It looks at computing time, at the memory taken by requests and answers, and at the pauses while
 * a long answer is written. The authorization header is taken as the person's id, so tests that
 * use up somebody's share do it under a name of their own. The last two tests need no server and
 * call the sending directly.
 */
import { once } from 'node:events'
import { request, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Writable } from 'node:stream'
import { setImmediate, setTimeout } from 'node:timers/promises'
import express, { type Response } from 'express'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { get, post } from '../bridge/platform/route'
import { answerFailure } from './http'
import { JsonText } from './json-text'
import { serve } from './serve'
import { noteCaller } from './turns'

/** Keeps everybody waiting. */
function work(ms: number) {
  // Spins instead of sleeping, because only a blocked event loop keeps others waiting as real
  // computing does.
  const until = performance.now() + ms
  while (performance.now() < until);
  return {}
}

const MANY = 60
/** It would take more than the memory that one person gets, and costs this test a thousandth. */
const endless = () => new JsonText('"', ...Array<string>(1000).fill('x'.repeat(600_000)), '"')

let server: Server
let admitted = 0
/**
 * Aborted by the route itself, so the request has certainly reached its handler when the caller
 * hangs up.
 */
const hungUp = new AbortController()
const addressOf = (path: string) => `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`
const ask = async (path: string, authorization: string) =>
  (await fetch(addressOf(path), { headers: { authorization } })).status

beforeAll(async () => {
  // The caller is noted before the next function sets the person, so the id isn't there yet when
  // noteCaller runs.
  const app = express().use(noteCaller, (request, response, next) => {
    response.locals.person = { userId: request.get('authorization') }
    next()
  })
  serve(app, get('/much'), () => work(20))
  serve(app, get('/little'), () => work(1))
  serve(app, get('/endless'), endless)
  serve(app, get('/late'), async () => {
    hungUp.abort()
    await setTimeout(50)
    return endless()
  })
  serve(
    app,
    post('/save', {}, 2 * 1024 ** 2),
    () => ({}),
    () => {},
  )
  serve(
    app,
    post('/programme', {}, 256 * 1024 ** 2),
    () => ({}),
    () => {
      admitted += 1
    },
  )
  app.use(answerFailure)
  server = app.listen(0, '127.0.0.1')
  await once(server, 'listening')
})
afterAll(() => server.close())

test('whoever asks for very much at once waits behind somebody who asks for little', async () => {
  expect(await ask('/little', 'Ana')).toBe(200)
  let answered = 0
  const flood = Array.from({ length: MANY }, async () => {
    const status = await ask('/much', 'Ben')
    answered += 1
    return status
  })
  // So much is free.
  await expect.poll(() => answered, { interval: 1 }).toBeGreaterThan(MANY / 4)
  // The other requests are still queued while these 30 run one by one. If Ana had to wait behind
  // them, nearly all 60 would be answered by the end, not fewer than 40.
  for (let time = 0; time < 30; time++) expect(await ask('/little', 'Ana')).toBe(200)
  expect(answered).toBeLessThan((MANY * 2) / 3)
  // Nobody is refused for it.
  expect(new Set(await Promise.all(flood))).toEqual(new Set([200]))
})

test('whoever leaves more unread than the memory holds waits for the next answer, and nobody else does', async () => {
  const headers = { authorization: 'Cleo' }
  // Resolves with the headers; the body stays unread and keeps its room until it is cancelled
  // below.
  const unread = await fetch(addressOf('/endless'), { headers })
  let isAnswered = false
  const next = ask('/little', 'Cleo').then((status) => {
    isAnswered = true
    return status
  })
  for (let time = 0; time < 10; time++) expect(await ask('/little', 'Ana')).toBe(200)
  expect(isAnswered).toBe(false)
  await unread.body?.cancel()
  expect(await next).toBe(200)
})

test('whoever sends more than the memory holds is told so, and waits for nobody', async () => {
  const headers = { 'content-type': 'application/json', 'content-length': 1024 ** 3 }
  // Sends only headers, which announce 1 GB for a route that takes 2 MB, so the refusal must come
  // before any body. The empty listener keeps the later hang-up from failing the test.
  const sending = request(addressOf('/save'), { method: 'POST', headers }).on('error', () => {})
  sending.flushHeaders()
  const [answer] = await once(sending, 'response')
  expect(answer.statusCode).toBe(413)
  sending.destroy()
})

test('whoever doesn’t say how much comes sends no more at the same time than the memory holds', async () => {
  const headers = { authorization: 'Eve', 'content-type': 'application/json' }
  // Without a length the body goes in chunks. Each request sends a first piece and stays open.
  const sending = Array.from({ length: 4 }, () => {
    const save = request(addressOf('/programme'), { method: 'POST', headers }).on('error', () => {})
    save.write('{"content":"')
    return save
  })
  await expect.poll(() => admitted).toBe(2)
  expect(await ask('/little', 'Ana')).toBe(200)
  // Gives a third request time to slip in, if it could.
  await setTimeout(300)
  expect(admitted).toBe(2)
  // Frees the room of the first two, which are taken to be the ones let in. The count only grows,
  // so the two that waited bring it to 4.
  sending[0].destroy()
  sending[1].destroy()
  await expect.poll(() => admitted).toBe(4)
  for (const save of sending) save.destroy()
})

test('an answer for somebody who has hung up takes nobody’s room', async () => {
  const { signal } = hungUp
  await expect(fetch(addressOf('/late'), { headers: { authorization: 'Dan' }, signal })).rejects.toThrow()
  // Longer than the 50 ms that the route waits, so the big answer has been made for nobody before
  // Dan asks again.
  await setTimeout(100)
  expect(await ask('/little', 'Dan')).toBe(200)
})

/** Takes what it is given as fast as it comes, or leaves the first piece unread. */
const openLine = (isRead: boolean) =>
  Object.assign(new Writable({ write: (_piece, _encoding, done) => void (isRead && done()) }), {
    type: () => {},
  }) as unknown as Response

test('a long answer leaves the others their turn, however fast its line is', async () => {
  const calendar = new JsonText(...Array<string>(1000).fill('x'.repeat(5000)))
  let isSent = false
  const sending = calendar.send(openLine(true)).then(() => {
    isSent = true
  })
  let turns = 0
  // Each round is one turn of the event loop. A sending that never paused would be over after very
  // few.
  for (; !isSent; turns++) await setImmediate()
  await sending
  expect(turns).toBeGreaterThan(10)
})

test('an answer that nobody reads stays where it is kept', async () => {
  let read = 0
  function* pieces() {
    // Counts only when the next piece is asked for, so it shows how far the sender has drawn.
    for (; read < 1000; read++) yield 'x'.repeat(50_000)
  }
  const line = openLine(false)
  const sending = new JsonText(pieces()).send(line)
  for (let turn = 0; turn < 100; turn++) await setImmediate()
  expect(read).toBeLessThan(5)
  // Ends the wait for a reader. The sending must then finish without an error, or the last line
  // would throw.
  line.destroy()
  await sending
})
