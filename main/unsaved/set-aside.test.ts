/*
 * Plays several runs of the app one after another in one temporary data folder and checks which
 * unsaved programmes a run asks about, lists in the menu or finds again. `startAs` begins a run:
 * it loads the modules afresh, so that only files carry over from the run before, as after a real
 * restart. Who is signed in and when the run began lie in two objects outside those modules, which
 * the mocks read and a test may change in the middle of a run.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WorkingCopy } from '../../bridge/records'

/**
 * Vitest moves `vi.mock` above the imports, so what its factories use has to be hoisted too. The
 * object outlives `resetModules`: changing `user` signs somebody else in without a new start.
 */
const signIn = vi.hoisted(() => ({ user: null as { id: string; email?: string } | null }))
vi.mock('../cloud/auth', () => ({
  getKnownAuthState: () => signIn,
  getAuthState: async () => signIn,
  getAccessToken: async () => null,
}))

const start = vi.hoisted(() => ({ at: 0 }))
vi.mock('../start-time', () => ({ getStartTime: () => start.at }))

let userData: string

beforeEach(async () => {
  // Nobody leaves two programmes in the same moment.
  const { now } = Date
  // A real clock that says 1000 twice gives 1000, then 1001. Lists are sorted by `setAsideAt`, and
  // `isNews` wants it strictly later than the last question, so equal times would make results
  // waver. `now` is taken before the spy, which would otherwise call itself.
  let last = 0
  vi.spyOn(Date, 'now').mockImplementation(() => {
    last = Math.max(last + 1, now())
    return last
  })
  // The first start in this folder leaves the record of asked questions. Without one, `isNews` is
  // false for whatever lies in the set-aside folder, and no later start would ask about it.
  userData = await mkdtemp(join(tmpdir(), 'set-aside-'))
  // The app has been here before.
  await (await startAs(null)).listLeft()
})
afterEach(() => {
  // The real clock has to be back before the next test takes `now` from `Date`.
  vi.restoreAllMocks()
  return rm(userData, { recursive: true })
})

async function startAs(user: string | null) {
  signIn.user = user === null ? null : { id: user }
  start.at = Date.now()
  // `set-aside` holds its programmes in a module variable, which would otherwise outlive the
  // start. The new `own-folders` must know the folder before the others look for files.
  vi.resetModules()
  const { setDataFolders } = await import('../own-folders')
  setDataFolders({ userData })
  const [aside, work, owner] = await Promise.all([
    import('./set-aside'),
    import('./unsaved-work'),
    import('./work-owner'),
  ])
  await work.setLeftWorkAside()
  const listLeft = async () => (await work.listLeftWork()).map(({ copy }) => copy.mark)
  return { ...aside, ...work, ...owner, listLeft }
}

/**
 * Without `lockedBy` there is no cloud file and so no owner: whoever is signed in gets it offered.
 * Without a `document`, `readOne` would drop it.
 */
const copyOf = (mark: string, lockedBy?: string) =>
  ({
    mark,
    isDirty: true,
    document: { program: [{ id: mark }] },
    cloudFile: lockedBy ? { lock: { lockedBy: { id: lockedBy } } } : null,
  }) as unknown as WorkingCopy

test('changes to a cloud file wait for whoever made them, however often others end the program', async () => {
  const first = await startAs('ana')
  for (const copy of [copyOf('easter', 'ana'), copyOf('untitled')]) {
    first.noteOwner(copy)
    await first.setAside(copy, true)
  }
  // Somebody else signs in while it is open, and has no part in it.
  const open = copyOf('lent', 'ana')
  first.noteOwner(open)
  signIn.user = { id: 'ben' }
  first.noteOwner(open)
  await first.setAside(open, true)
  expect((await first.listSetAside()).map(({ mark }) => mark)).toEqual(['untitled'])

  expect(await (await startAs('ben')).listLeft()).toEqual(['untitled'])
  expect(await (await startAs(null)).listLeft()).toEqual(['untitled'])
  const last = await startAs('ana')
  expect(await last.listLeft()).toEqual(['lent', 'untitled', 'easter'])
  await last.forgetSetAside('lent')
  // Whoever has been asked isn't asked again: it waits in the menu, until there are newer words in it.
  await last.keepLeftWork()
  expect(await last.listLeft()).toEqual([])
  const next = await startAs('ana')
  expect(await next.listLeft()).toEqual([])
  expect((await next.listSetAside()).map(({ mark }) => mark)).toEqual(['untitled', 'easter'])
  // The record now has the start of `last`. This `setAsideAt` is later, so easter is news again,
  // while untitled was set aside before that start and stays quiet.
  await next.setAside(copyOf('easter', 'ana'), true)
  expect(await (await startAs('ana')).listLeft()).toEqual(['easter'])
})

test.each([
  ['', () => {}],
  [' after a version that noted no questions', () => rm(join(userData, 'asked-about-left-work.json'))],
])('of a year’s left work the question names the last, and the list has all%s', async (_when, prepare) => {
  await prepare()
  const weeks = Array.from({ length: 46 }, (_, week) => `week-${week}`)
  await mkdir(join(userData, 'set-aside'))
  for (const [week, mark] of weeks.entries()) {
    // The latest gets 45 × 604,800,000 = 27,216,000,000 ms, still in 1970 and long before the
    // recorded start. Without a record `isNews` compares nothing. Either way none of them is asked
    // about.
    const left = { copy: copyOf(mark), isOffered: true, setAsideAt: week * 604_800_000 }
    await writeFile(join(userData, 'set-aside', `${mark}.json`), JSON.stringify(left))
  }
  await writeFile(join(userData, 'unsaved-work.json'), JSON.stringify(copyOf('last')))
  const run = await startAs(null)
  expect(await run.listLeft()).toEqual(['last'])
  expect((await run.listLeftWork(true)).map(({ copy }) => copy.mark)).toEqual(['last', ...weeks.toReversed()])
})

test('whoever gets a new id on a restored platform still finds her own work', async () => {
  const before = await startAs('ana')
  signIn.user = { id: 'ana', email: 'Ana@example.org' }
  const [easter, lent] = [copyOf('easter', 'ana'), copyOf('lent', 'ana')]
  before.noteOwner(easter)
  await before.setAside(easter, true)
  before.noteOwner(lent)
  // Signed out she is still the one who wrote it.
  signIn.user = null
  before.noteOwner(lent)
  before.keepUnsavedWork(lent)
  await before.leaveUnsavedWork()

  const after = await startAs('ben')
  expect(await after.listLeft()).toEqual([])
  // The id differs from the one noted, so only the address can match, and only if capitals don't
  // count. The same run finds her work, as the reader is looked up at each listing.
  signIn.user = { id: 'ana-again', email: 'ana@example.org' }
  expect(await after.listLeft()).toEqual(['lent', 'easter'])
})

test('work in a cloud file that was left without an owner is offered to whoever had the lock', async () => {
  await writeFile(join(userData, 'unsaved-work.json'), JSON.stringify(copyOf('lent', 'ana')))
  expect(await (await startAs('ben')).listLeft()).toEqual([])
  // The next one takes its place, and it waits with what was set aside.
  await writeFile(join(userData, 'unsaved-work.json'), JSON.stringify(copyOf('untitled')))
  // Listing alone answers nothing, so the second start offers it again.
  for (const _start of [1, 2]) expect(await (await startAs('ben')).listLeft()).toEqual(['untitled'])
  expect(await (await startAs('ana')).listLeft()).toEqual(['untitled', 'lent'])
})

test('a programme that is back in the editor outlives a power cut before anything was changed there', async () => {
  const first = await startAs(null)
  await first.setAside(copyOf('easter'), true)
  // Nobody waits for this write, and the run never calls `leaveUnsavedWork`. Once `giveUpSetAside`
  // is through, the words must still lie where the next start looks.
  first.keepUnsavedWork(copyOf('easter'))
  await first.giveUpSetAside('easter')
  expect(await first.listSetAside()).toEqual([])
  expect(await (await startAs(null)).listLeft()).toEqual(['easter'])
})

test('a programme that is back before it was written down is no question at the next start', async () => {
  const { setAside, forgetSetAside } = await startAs(null)
  const leaving = setAside(copyOf('easter'), true)
  // This takes the mark out of the map while `setAside` is still making its folder. When the turn
  // to write comes, the copy is no longer held and no file appears.
  await forgetSetAside('easter')
  await leaving
  expect(await (await startAs(null)).listLeft()).toEqual([])
})

test('late words for a programme that made room outlive its older copy, whatever is decided at the next start', async () => {
  const { keepLastWords, findLeftWork, setAside } = await startAs(null)
  keepLastWords(copyOf('easter'))
  await findLeftWork()
  const document = { program: [{ id: 'late words' }] }
  // Both copies have one mark, thus one file name. `takeIntoSetAside` removes the older file when
  // the mark is held already, instead of moving it over these words.
  await setAside({ ...copyOf('easter'), document } as unknown as WorkingCopy, true)
  const { keepLeftWork, findSetAside } = await startAs(null)
  await keepLeftWork()
  expect(await findSetAside('easter')).toMatchObject({ document })
})

test('a question that nobody has answered outlives the work of another run', async () => {
  for (const mark of ['saturday', 'sunday', 'monday']) {
    const run = await startAs(null)
    run.keepUnsavedWork(copyOf(mark))
    await run.leaveUnsavedWork()
  }
  const run = await startAs(null)
  expect(await run.listLeft()).toEqual(['monday', 'sunday', 'saturday'])
  // The answer is for monday alone, the first in the list.
  await run.settleLeftWork(false)
  expect(await run.listLeft()).toEqual(['sunday', 'saturday'])
})

test('work of a version that knew no marks is offered until somebody answers', async () => {
  const { mark: _, ...old } = copyOf('old')
  await writeFile(join(userData, 'unsaved-work.left.json'), JSON.stringify(old))
  await writeFile(join(userData, 'unsaved-work.json'), JSON.stringify(copyOf('new')))
  const [first, mark] = await (await startAs(null)).listLeft()
  expect(first).toBe('new')
  const run = await startAs(null)
  // The mark was made up once, and the file was named after it. `readOne` takes it from that name,
  // as the words themselves have none.
  expect(await run.listLeft()).toEqual(['new', mark])
  expect(await run.findSetAside(mark)).toMatchObject({ mark, document: old.document })
  await run.forgetSetAside(mark)
  expect(await (await startAs(null)).listLeft()).toEqual(['new'])
})

test('work that is still being written when it is looked for is found', async () => {
  for (const mark of ['saturday', 'sunday']) {
    const run = await startAs(null)
    run.keepUnsavedWork(copyOf(mark))
    // Not awaited on purpose: the search has to wait for the write by itself.
    void run.leaveUnsavedWork()
    await run.setLeftWorkAside()
    expect((await run.findLeftWork())?.copy.mark).toBe(mark)
  }
})
