// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useAuthStore } from '../../cloud/auth'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { held, openProgram, song } from '../../program/samples.fixture'
import { closeEditor, show } from '../../ui/form.fixture'
import { useFileState } from '../files/file-state'
import { useProjectorStore } from '../outputs/projector-store'
import { openWindows } from '../outputs/windows.fixture'
import { CloudBadge } from '../title-bar/CloudBadge'
import { LockKeeping } from './lock-keeping'

const MINUTE = 60_000
const session = (fileId: string, version = 1) => ({
  spaceId: 's1',
  fileId,
  fileName: '主日.qz',
  version,
  lock: { lockedBy: { id: 'u1', displayName: 'Ana' }, lockedAt: '', expiresAt: '2026-03-01T10:15:00Z' },
})

const person = (id: string) => ({ id, email: `${id}@example.org`, displayName: id })

/** What reached the platform, by method and the end of the path. */
let asked: string[]
/**
 * Read at each request, so a test can change the platform's mind halfway by assigning a new
 * function.
 */
let answer: (asked: string) => Response

beforeEach(async () => {
  // Only intervals are faked, because the renewal and the retry run on them; setTimeout and Date
  // stay real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  asked = []
  answer = () => Response.json({ expiresAt: '2026-03-01T10:20:00Z' })
  vi.stubGlobal('environment', { platformApiUrl: 'https://cloud.test' })
  vi.stubGlobal('authAPI', { getToken: async () => 'fresh' })
  vi.stubGlobal('fetch', async (address: string, { method }: RequestInit) => {
    // Cuts the address after '/files/', which leaves entries such as 'POST f1/lock/heartbeat'.
    const question = `${method} ${address.split('/files/')[1]}`
    asked.push(question)
    return answer(question)
  })
  useAuthStore.setState({ accessToken: 'token' })
  // With true the state is replaced, not merged, so no open file or lock failure is carried over
  // from the test before.
  useCloudFileStore.setState(useCloudFileStore.getInitialState(), true)
  await show(
    <>
      <LockKeeping />
      <CloudBadge />
    </>,
  )
})
afterEach(async () => {
  await closeEditor()
  vi.useRealTimers()
})

const open = (...[file]: Parameters<ReturnType<typeof useCloudFileStore.getState>['setCurrentCloudFile']>) =>
  act(async () => useCloudFileStore.getState().setCurrentCloudFile(file))
/**
 * The async variant lets the promises of a renewal settle between ticks, so its outcome is in the
 * store before the next interval fires.
 */
const wait = (minutes: number) => act(() => vi.advanceTimersByTimeAsync(minutes * MINUTE))
const isFailing = () => document.querySelector('[data-failing]')?.getAttribute('data-failing')

test('the lock is kept while the file is open, and given back when another takes its place', async () => {
  await open(session('f1'))
  await wait(12)
  // Twelve minutes hold two renewals of five minutes each, at 5 and at 10.
  expect(asked).toEqual(['POST f1/lock/heartbeat', 'POST f1/lock/heartbeat'])
  expect(useCloudFileStore.getState().currentCloudFile?.lock?.expiresAt).toBe('2026-03-01T10:20:00Z')

  // A new token and a saved version belong to the same file.
  await act(async () => useAuthStore.setState({ accessToken: 'renewed' }))
  await open(session('f1', 2))
  // Neither step changes whether somebody is signed in or which file is open, so nothing is given
  // back and the interval runs on.
  expect(asked).toHaveLength(2)
  await open(session('f2'))
  await open(null)
  // Opening f2 releases f1, and closing the editor's file releases f2; each file is given back
  // once, by the effect that remembers the previous one.
  expect(asked.slice(2)).toEqual(['DELETE f1/lock', 'DELETE f2/lock'])
  await wait(10)
  expect(asked).toHaveLength(4)
})

test('whoever signs out and in again goes on with the file', async () => {
  await open(session('f1'))
  await act(async () => useAuthStore.setState({ accessToken: null }))
  await act(async () => useAuthStore.setState({ accessToken: 'another' }))
  // The sign-out clears the remembered sign-in, so the next one takes the lock again at once,
  // without a heartbeat first.
  expect(asked).toEqual(['POST f1/lock'])
})

test('so does whoever signs in anew beside it', async () => {
  await open(session('f1'))
  await act(async () => useAuthStore.setState({ accessToken: 'another' }))
  // The changed token alone asks nothing; it is the counter that has LockKeeping reclaim the lock.
  // The counter stays at 1 for later tests, which does no harm, as LockKeeping starts from the
  // value it finds.
  await act(async () => useAuthStore.setState({ signInsAnew: 1 }))
  expect(asked).toEqual(['POST f1/lock'])
})

test.each([
  ['a colleague of the team goes on with the file', 200, {}, true],
  ['out of a stranger’s space it closes', 404, {}, false],
  ['but not while the congregation is looking at it', 404, { ...openWindows('__default__') }, true],
])('when somebody else signs in, %s', async (_name, status, screens, stays) => {
  const setAside = vi.fn()
  vi.stubGlobal('workingCopy', { setAside })
  const signIn = (id: string) => act(async () => useAuthStore.setState({ accessToken: id, user: person(id) }))
  const signOut = () => act(async () => useAuthStore.setState({ accessToken: null, user: null }))
  // LockKeeping notes the user when the signed-in state changes. The token from beforeEach already
  // counts as signed in, so without this sign-out Ana would never be noted and Ben wouldn't count
  // as somebody else.
  await signOut()
  await signIn('ana')
  openProgram({ program: [song('a', ['1'])], isDirty: true })
  useProjectorStore.setState({ statuses: {}, ...screens })
  await open(session('f1'))
  await signOut()
  // Set before Ben signs in, because his sign-in sends the request for the lock straight away.
  answer = () => Response.json({}, { status })
  await signIn('ben')
  // The handover isn't awaited by the effect that starts it. The request is checked first, since
  // in the rows where the file stays the other expectations hold even before anything was asked.
  await vi.waitFor(() => {
    expect(asked).toContain('POST f1/lock')
    expect(held().program).toHaveLength(stays ? 1 : 0)
    expect(useCloudFileStore.getState().currentCloudFile !== null).toBe(stays)
    // What Ana hasn't saved waits for her, and isn't offered to Ben.
    expect(setAside).toHaveBeenCalledTimes(stays ? 0 : 1)
    expect(useFileState.getState().setAside).toBeNull()
  })
  // The lock in the session names u1, not Ben, so a 404 is no news to him and the notice about a
  // missing file is held back.
  expect(document.body.textContent).not.toContain('was deleted')
})

test('saving every few minutes doesn’t put the renewal off', async () => {
  for (const version of [1, 2, 3, 4]) {
    await open(session('f1', version))
    await wait(4)
  }
  // Four rounds of four minutes make 16, with renewals at 5, 10 and 15. An interval that began
  // anew with each version would never reach five minutes.
  expect(asked).toEqual(Array(3).fill('POST f1/lock/heartbeat'))
  // Each opened session brings 10:15 along. The renewal at 15 minutes falls after version 4 was
  // opened at 12, so 10:20 must be written onto that version.
  expect(useCloudFileStore.getState().currentCloudFile).toMatchObject({
    version: 4,
    lock: { expiresAt: '2026-03-01T10:20:00Z' },
  })
})

/**
 * The code decides here, not the status: with 'lock-lost' the heartbeat counts as refused and
 * renewLock goes on to take the lock anew.
 */
const lost = () => Response.json({ error: '编辑锁已失效', code: 'lock-lost' }, { status: 404 })
const granted = () => Response.json({ lock: session('f1').lock })
const wakeUp = () => act(async () => window.dispatchEvent(new Event('online')))

test('a laptop that wakes up asks at once whether the file is still its own, and gets it back when it is free', async () => {
  await open(session('f1'))
  const lock = { ...session('f1').lock, lockedBy: { id: 'u2', displayName: 'Ben' } }
  const taken = () => Response.json({ error: '文件正在被其他人编辑', lock }, { status: 403 })
  answer = (question) => (question.endsWith('heartbeat') ? lost() : taken())
  await wakeUp()
  expect(document.body.textContent).toContain('Somebody else has taken over this file')
  expect(isFailing()).toBe('true')

  answer = (question) => (question.endsWith('heartbeat') ? lost() : granted())
  // One minute is enough, because while a failure is noted the lock is tried again every minute
  // instead of every five.
  await wait(1)
  expect(document.body.textContent).toContain('This file is yours to edit again')
  expect(isFailing()).toBe('false')
})

test('a lock that was lost while nobody was there comes back without a word', async () => {
  await open(session('f1'))
  answer = (question) => (question.endsWith('heartbeat') ? lost() : granted())
  await wakeUp()
  // A lost heartbeat by itself notes no failure. As the reclaim succeeds right after it, there is
  // never anything to tell.
  expect(asked).toEqual(['POST f1/lock/heartbeat', 'POST f1/lock'])
  expect(isFailing()).toBe('false')
})

test('newer words are told, and their author isn’t kept out of the file', async () => {
  await open(session('f1'))
  const outdated = () => Response.json({ error: 'Ben 已保存了新版本', code: 'outdated' }, { status: 409 })
  answer = (question) => (question.endsWith('heartbeat') ? lost() : outdated())
  await wakeUp()
  expect(document.body.textContent).toContain('Ben 已保存了新版本')
  await wait(12)
  // The outdated answer makes the editor give the lock back. From then on renewLock returns early,
  // so twelve minutes of ticks add no request.
  expect(asked).toEqual(['POST f1/lock/heartbeat', 'POST f1/lock', 'DELETE f1/lock'])
})

test('a renewal that fails is told once, until it works again', async () => {
  // Splitting yields one part more than there are notices, so 2 stands for a single warning.
  const warnings = () => document.body.textContent?.split('Cloud edit lock renewal failed').length
  answer = () => Response.json({ error: '请稍后再试' }, { status: 503 })
  await open(session('f1'))
  await wait(5)
  expect([isFailing(), warnings()]).toEqual(['true', 2])
  // The retries fail every minute as well, but what was told of this file is still the same, so no
  // second notice opens.
  await wait(5)
  expect(warnings()).toBe(2)
  // The field is spelled expires_at here, unlike in the default answer, and the renewal has to
  // succeed all the same.
  answer = () => Response.json({ expires_at: '2026-03-01T10:20:00Z' })
  await wait(5)
  expect(isFailing()).toBe('false')
})
