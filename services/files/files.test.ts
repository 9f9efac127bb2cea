/*
 * Calls the file routes over HTTP as people with different rights, and checks who gets what, how
 * versions, locks and lineages guard against lost work, and how media are shared and counted. One
 * server, one team and its space are set up before all tests and used by all of them. Each test
 * makes its own files through the helpers, which return a file's address for further calls to
 * build on. What a test leaves behind stays, so some tests rely on a personal space that no
 * earlier one has filled.
 */
import { createHash, randomUUID } from 'node:crypto'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openData } from '../app'
import { type Person, type ServicesForTest, startServicesForTest } from '../people.fixture'

/**
 * These five keep their roles through all tests. Whoever has to leave the team or lose a role is
 * signed in separately, as helper or guest.
 */
let services: ServicesForTest
let owner: Person
let admin: Person
let editor: Person
let viewer: Person
let stranger: Person
let teamId: string
let space: string

beforeAll(async () => {
  services = await startServicesForTest()
  // The order has to match the destructuring below.
  const people = ['owner', 'admin', 'editor', 'viewer', 'stranger'] as const
  const signedIn = []
  for (const name of people) signedIn.push(await services.signIn(`${name}@example.org`))
  ;[owner, admin, editor, viewer, stranger] = signedIn
  const team = (await owner.call('POST', '/api/teams', { name: '敬拜团队' })).body
  teamId = team.teamId
  space = `/api/spaces/${team.spaceId}`
  for (const role of ['admin', 'editor', 'viewer'] as const) {
    // Joining looks the person up by address and answers 409 for somebody unknown, so everybody
    // has to have signed in before. The stranger is left out on purpose.
    await services.control.join(teamId, `${role}@example.org`, role)
  }
})
afterAll(() => services.dispose())

/**
 * The title stands in the content and in the summary, so a test can tell versions apart by one
 * word. Whatever is given as media lies beside the program list in the content. Both sizes are
 * fixed claims and not measured.
 */
const programme = (title: string, media: object = {}) => ({
  content: { program: [{ type: 'announcement', title }], ...media },
  meta: { summary: { text: title } },
  refs: [],
  size: 100,
  portableSize: 5000,
})

/**
 * Saving anew takes two calls: the first hands out a file id and a version number, the second
 * stores the programme under them. The address returned has no slash at its end, so callers append
 * '/lock' or '/versions'.
 */
async function saveNew(person: Person, name: string, saved = programme(name), where = space) {
  const place = await person.call('POST', `${where}/files/upload-url`, { name, type: 'qz', size: 100 })
  const { fileId, version } = place.body
  await person.call('POST', `${where}/files/${fileId}/versions`, { ...saved, version })
  return `${where}/files/${fileId}`
}

/**
 * The bytes go to the signed address between the two calls, since confirming needs them to be
 * there. The size is the text's length in UTF-16 units, which equals its bytes only for ASCII, so
 * callers have to keep to that.
 */
async function saveMedium(person: Person, name: string, bytes: string, where = space) {
  const { fileId, version, storagePath, signedUrl } = (
    await person.call('POST', `${where}/files/upload-url`, { name, type: 'image', size: bytes.length })
  ).body
  expect((await fetch(signedUrl, { method: 'PUT', body: bytes })).status).toBe(200)
  const confirmed = { version, storagePath, size: bytes.length }
  expect(await person.call('POST', `${where}/files/${fileId}/versions`, confirmed)).toMatchObject({
    status: 200,
  })
  return `${where}/files/${fileId}`
}

/** What a programme takes of a space, whatever its sender says. */
const sizeOf = ({ content, meta }: ReturnType<typeof programme>) =>
  JSON.stringify(content).length + JSON.stringify(meta).length

/**
 * The address ends with the id of the space, which is why callers take the last part of it where a
 * request wants a targetSpaceId.
 */
const personalSpace = async (person: Person) =>
  `/api/spaces/${(await person.call('GET', '/api/spaces')).body.personal[0].id}`

test('what each role may do with the files of a team', async () => {
  const file = await saveNew(owner, 'rights.qz')
  // One body serves all attempts, as each route takes its own fields from it.
  const body = {
    name: 'new name.qz',
    type: 'qz',
    size: 1,
    fileIds: [],
    targetSpaceId: space.split('/').at(-1),
  }
  // A stranger gets 404 everywhere, so that not even the existence of a file is told, while a
  // member without the right gets 403. The lock comes after the PATCH of the file, because once
  // the owner holds it, changes by others would be answered with 423.
  const attempts: [string, string, number[]][] = [
    // owner, admin, editor, viewer, stranger
    ['GET', `${space}/files`, [200, 200, 200, 200, 404]],
    ['GET', `${file}/versions`, [200, 200, 200, 200, 404]],
    ['GET', `${file}/download`, [200, 200, 200, 200, 404]],
    ['POST', `${space}/files/upload-url`, [200, 200, 200, 403, 404]],
    ['PATCH', file, [200, 200, 200, 403, 404]],
    ['POST', `${file}/lock`, [200, 403, 403, 403, 404]],
    ['GET', `/api/teams/${teamId}/members`, [200, 200, 200, 200, 404]],
    ['DELETE', `/api/teams/${teamId}/members/${owner.id}`, [403, 403, 403, 403, 404]],
    ['PATCH', `/api/teams/${teamId}`, [200, 200, 403, 403, 404]],
  ]
  for (const [method, path, expected] of attempts) {
    const statuses = []
    // The order of the people matters for the lock: the owner comes first and gets it, and so the
    // admin and the editor meet a lock that is taken, not a missing right.
    for (const person of [owner, admin, editor, viewer, stranger]) {
      statuses.push((await person.call(method, path, method === 'GET' ? undefined : body)).status)
    }
    // Method and path are compared with themselves only so that a failure names the attempt.
    expect([method, path, statuses]).toEqual([method, path, expected])
  }
  // With the owner's lock still there, the deletions below would fail with 423 whatever the role.
  await owner.call('DELETE', `${file}/lock`)
  // An editor removes what they made themselves; an admin anything.
  expect((await editor.call('DELETE', file)).status).toBe(403)
  expect((await admin.call('DELETE', file)).status).toBe(200)
  expect((await editor.call('DELETE', await saveNew(editor, 'own.qz'))).status).toBe(200)
})

test('who may not delete a file may not take it out of the space either', async () => {
  const helper = await services.signIn('helper@example.org')
  await services.control.join(teamId, helper.email, 'editor')
  // The target is the helper's own space, where they may write, so that only their right to the
  // source can decide.
  const target = (await personalSpace(helper)).split('/').at(-1)
  const move = async (file: string) => {
    const request = { fileIds: [file.split('/').at(-1)], targetSpaceId: target }
    // A refusal comes for each file in the results and not as the status of the whole call.
    return (await helper.call('POST', `${space}/files/move`, request)).body.results
  }
  const others = await saveNew(owner, 'the team’s.qz')
  expect(await move(others)).toMatchObject([{ success: false, error: '没有权限' }])
  expect((await owner.call('GET', `${others}/download`)).status).toBe(200)
  expect(await move(await saveNew(helper, 'own.qz'))).toMatchObject([{ success: true }])
})

test('a programme keeps its history, and comes back as it was written', async () => {
  const file = await saveNew(owner, 'Sunday.qz')
  // No version number is sent here, so the server gives the next one.
  const next = await editor.call('POST', `${file}/versions`, {
    ...programme('second'),
    comment: 'more songs',
  })
  expect(next.body).toEqual({ version: 2 })
  expect((await owner.call('GET', `${file}/download`)).body).toEqual({
    version: 2,
    lineage: [expect.any(String), expect.any(String)],
    content: programme('second').content,
    meta: programme('second').meta,
  })
  // Going back adds a version and removes none: version 3 now holds the words of version 1, and
  // version 2 can still be read by its number.
  await owner.call('POST', `${file}/rollback`, { version: 1 })
  expect((await owner.call('GET', `${file}/download`)).body.content).toEqual(programme('Sunday.qz').content)
  expect((await owner.call('GET', `${file}/download?version=2`)).body.content.program[0].title).toBe('second')
  expect((await owner.call('GET', `${file}/versions`)).body.versions).toMatchObject([
    { version: 3, created_by: owner.id },
    { version: 2, comment: 'more songs', profiles: { display_name: 'editor' } },
    { version: 1 },
  ])
  // The file is expected first in the list, although an earlier test has left another one in this
  // space. Its summary comes from version 3, and so from the version that was brought back.
  const [listed] = (await viewer.call('GET', `${space}/files`)).body.files
  expect(listed).toMatchObject({
    name: 'Sunday.qz',
    current_version: 3,
    portable_size_bytes: 5000,
    latestSummaryText: 'Sunday.qz',
    lock: null,
  })
  // The same number a second time is a save that was sent twice.
  const twice = await owner.call('POST', `${file}/versions`, { ...programme('x'), version: 3 })
  expect([twice.status, twice.body.error]).toEqual([400, expect.stringContaining('duplicate key value')])
})

test('a long programme comes back letter by letter, also one that an earlier version has kept whole', async () => {
  // Pieces end in the midst of letters.
  const sent = programme('a神𠮷'.repeat(50_000))
  // One group of letters takes 1 + 3 + 4 = 8 bytes in UTF-8, so the title has 400,000 bytes, and
  // it stands in the content as well as in the meta.
  const file = await saveNew(owner, 'long.qz', sent)
  const comesBack = async ({ content, meta }: typeof sent) => {
    const { body } = await owner.call('GET', `${file}/download`)
    // Comparing the JSON texts also checks the order of the keys, and a plain true or false keeps
    // a failure from printing the whole text.
    return JSON.stringify([body.content, body.meta]) === JSON.stringify([content, meta])
  }
  expect(await comesBack(sent)).toBe(true)
  // This makes version 2, which is the one rewritten in the database below.
  expect((await owner.call('POST', `${file}/rollback`, { version: 1 })).status).toBe(200)
  expect(await comesBack(sent)).toBe(true)

  const earlier = programme('更早的'.repeat(50_000))
  // A second connection to the database of the running server, closed again before the next call.
  const database = openData(services.folder)
  const id = database
    .prepare('UPDATE file_versions SET content = ?, meta = ? WHERE file_id = ? AND version = 2 RETURNING id')
    .pluck()
    .get(JSON.stringify(earlier.content), JSON.stringify(earlier.meta), file.split('/').at(-1))
  // The whole text now lies in the row of the version itself. Its pieces have to go, so that the
  // answer can come only from there.
  database.prepare('DELETE FROM version_texts WHERE version_id = ?').run(id)
  database.close()
  expect(await comesBack(earlier)).toBe(true)
  // The second reading would show it if the first had spoilt what is kept.
  expect(await comesBack(earlier)).toBe(true)
})

test('nobody makes a version of their own out of what lies in another space', async () => {
  const upload = { name: 'choir.png', type: 'image', size: 5 }
  // The owner's bytes are uploaded but never confirmed, so they lie in the storage without being a
  // version yet.
  const theirs = (await owner.call('POST', `${space}/files/upload-url`, upload)).body
  expect((await fetch(theirs.signedUrl, { method: 'PUT', body: 'choir' })).status).toBe(200)
  const own = `${await personalSpace(stranger)}/files`
  const { fileId, version } = (await stranger.call('POST', `${own}/upload-url`, upload)).body
  // Id, version and size are right for the stranger's own file, and the bytes do exist. Only the
  // path belongs to another space, so that alone can be the reason for the refusal.
  const claim = { version, storagePath: theirs.storagePath, size: 5 }
  expect(await stranger.call('POST', `${own}/${fileId}/versions`, claim)).toMatchObject({
    status: 400,
    body: { code: 'not-uploaded' },
  })
})

test('a lock holds off others, lapses, and protects what was changed meanwhile', async () => {
  const file = await saveNew(owner, 'locked.qz')
  const { lock } = (await owner.call('POST', `${file}/lock`, { deviceName: 'Booth' })).body
  expect(lock).toMatchObject({ lockedBy: { id: owner.id, displayName: 'owner' }, deviceName: 'Booth' })
  const refused = await editor.call('POST', `${file}/lock`, {})
  expect(refused).toMatchObject({
    status: 403,
    body: { error: '文件正在被其他人编辑', code: 'locked', lock },
  })
  // The lock belongs to a sign-in and not to a person: the owner is refused as well when they come
  // from elsewhere.
  const ownSecondDevice = await services.signIn(owner.email)
  expect((await ownSecondDevice.call('POST', `${file}/lock`, {})).status).toBe(403)
  for (const [method, path] of [
    ['POST', '/versions'],
    ['DELETE', ''],
    ['PATCH', ''],
    ['POST', '/rollback'],
  ]) {
    // The body has what each of the four routes asks for. An admin may otherwise do all of this,
    // so 423 can come only from the lock.
    const answer = await admin.call(method, file + path, {
      ...programme('over it'),
      name: 'mine.qz',
      version: 1,
    })
    expect([method, path, answer.status]).toEqual([method, path, 423])
  }
  const away = {
    fileIds: [file.split('/').at(-1)],
    targetSpaceId: (await personalSpace(admin)).split('/').at(-1),
  }
  expect((await admin.call('POST', `${space}/files/move`, away)).body.results).toMatchObject([
    { success: false },
  ])

  // Only Date is faked, so timers and the network go on as usual. The lock follows this clock
  // because the server runs in the same process.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 16 * 60 * 1000 })
  try {
    // Nobody else was there: the holder goes on where they were.
    expect((await owner.call('POST', `${file}/lock/heartbeat`)).status).toBe(200)
    // Counted from the time already faked, so it is now 32 minutes after the start. The heartbeat
    // above has renewed the lock, and this second jump lets it lapse again.
    vi.setSystemTime(Date.now() + 16 * 60 * 1000)
    expect((await editor.call('POST', `${file}/lock`, {})).status).toBe(200)
    // The lock is the editor's now, and a heartbeat doesn't take it back.
    expect((await owner.call('POST', `${file}/lock/heartbeat`)).status).toBe(404)
    await editor.call('POST', `${file}/versions`, programme('by the editor'))
    // Without a lock in the way, the 409 below can come only from version 2, which the owner
    // hasn't seen.
    await editor.call('DELETE', `${file}/lock`)
    expect(await owner.call('POST', `${file}/versions`, programme('blind'))).toMatchObject({ status: 409 })
    // Opened anew, the newest version is what they see.
    await owner.call('POST', `${file}/lock`, {})
    expect((await owner.call('POST', `${file}/versions`, programme('seen'))).body).toEqual({ version: 3 })
  } finally {
    // Done even after a failure, since later tests would otherwise run with a clock that stands
    // still in the future.
    vi.useRealTimers()
  }
})

test('what somebody was editing is free for the others once they may only look on', async () => {
  const helper = await services.signIn('former.editor@example.org')
  await services.control.join(teamId, helper.email, 'editor')
  const file = await saveNew(owner, 'left.qz')
  const lockBy = async (person: Person) => (await person.call('POST', `${file}/lock`, {})).status
  // The two calls run one after the other, so the helper holds the lock when the admin asks.
  expect([await lockBy(helper), await lockBy(admin)]).toEqual([200, 403])
  await owner.call('PATCH', `/api/teams/${teamId}/members/${helper.id}`, { role: 'viewer' })
  // The clock hasn't moved, so the lock went with the role and didn't lapse.
  expect(await lockBy(admin)).toBe(200)
})

test('a lock that has lapsed stays through what its holder does, and comes back over nobody’s newer version', async () => {
  const file = await saveNew(owner, 'lapsed.qz')
  await owner.call('POST', `${file}/lock`, {})
  // A heartbeat answers 200 when the lock is held or could be taken back, and 404 when it is lost.
  const keeps = async () => (await owner.call('POST', `${file}/lock/heartbeat`)).status
  const restoresFirst = (person: Person) => person.call('POST', `${file}/rollback`, { version: 1 })
  await owner.call('POST', `${file}/versions`, programme('own'))
  await restoresFirst(owner)
  expect(await keeps()).toBe(200)
  // Giving the lock up stands in for its lapsing here. Versions 2 and 3 are the owner's own, so
  // the next heartbeat gets it back.
  await owner.call('DELETE', `${file}/lock`)
  expect(await keeps()).toBe(200)
  await owner.call('DELETE', `${file}/lock`)
  // The editor's going back makes version 4. It repeats the words of version 1, yet it counts as
  // somebody else's change, and the owner's lock no longer returns.
  expect((await restoresFirst(editor)).status).toBe(200)
  expect(await keeps()).toBe(404)
  // Who opens it now has seen it.
  await owner.call('POST', `${file}/lock`, {})
  expect(await keeps()).toBe(200)
})

test('nobody saves over a version that they haven’t seen, whoever opened the file in between', async () => {
  const file = await saveNew(owner, 'base.qz')
  const save = async (person: Person, baseVersion: number) =>
    (await person.call('POST', `${file}/versions`, { ...programme('next'), baseVersion })).status
  // Leaves no lock behind, so that the saves after it are judged by their base version alone.
  const opensAndCloses = async (person: Person) => {
    await person.call('POST', `${file}/lock`, {})
    await person.call('DELETE', `${file}/lock`)
  }
  expect(await save(editor, 1)).toBe(200)
  // Work that comes back after a crash takes the lock anew, but not the colleague's words.
  await opensAndCloses(owner)
  expect(await save(owner, 1)).toBe(409)
  // Somebody else's opening must not count as the owner having seen version 2, any more than their
  // own opening did.
  await opensAndCloses(admin)
  expect(await save(owner, 1)).toBe(409)
  // The newest version is 2 at this point, so a save built on 2 becomes version 3, and the one
  // after it builds on 3.
  expect(await save(owner, 2)).toBe(200)
  expect(await save(owner, 3)).toBe(200)
})

test('words go on from every version that they have grown from, also when later ones were lost', async () => {
  const file = await saveNew(owner, 'lineage.qz')
  // A save brings an id for itself and the ids of the versions that it has grown from, newest
  // first. The server answers with the file's lineage in the same order.
  const save = async (person: Person, lineage: readonly string[], id: string = randomUUID()) =>
    person.call('POST', `${file}/versions`, { ...programme('next'), id, lineage })
  const [first] = (await owner.call('GET', `${file}/download`)).body.lineage
  const second = randomUUID()
  expect((await save(owner, [first], second)).body).toEqual({ version: 2, lineage: [second, first] })
  // Nobody knows whether the answer came.
  expect((await save(owner, [first], second)).body).toEqual({ version: 2, lineage: [second, first] })

  // An id that the server has never received, like that of a save that got lost on its way.
  const lost = randomUUID()
  // What decides is whether the file's newest id, here second, is among those sent. The first two
  // cases lack it and get 409; the third has it, and the unknown id before it does no harm. That
  // case has to stay last, since it adds a version and so changes which id is the newest.
  for (const [lineage, lock, saved] of [
    [[first], 409, 409],
    [[lost, first], 409, 409],
    [[lost, second, first], 200, 200],
  ] as const) {
    const { status } = await editor.call('POST', `${file}/lock`, { lineage })
    // Let go before the save, so that no lock bears on its answer.
    await editor.call('DELETE', `${file}/lock`)
    expect([lineage, status, (await save(editor, lineage)).status]).toEqual([lineage, lock, saved])
  }
  // Ids are told to everybody who sees the file.
  const other = await saveNew(admin, 'other.qz')
  // The id already belongs to a version of the first file. For another file it must not pass as a
  // save that was sent twice, which would be answered with 200.
  const taken = { ...programme('x'), id: second }
  expect((await admin.call('POST', `${other}/versions`, taken)).status).toBe(400)
})

test('a file that was moved is found by those who belong where it is now', async () => {
  const file = await saveNew(owner, 'moved.qz')
  const target = await personalSpace(admin)
  const targetSpaceId = target.split('/').at(-1)
  const request = { fileIds: [file.split('/').at(-1)], targetSpaceId }
  // Read before the move, to show below that the lineage goes along with the file.
  const { lineage } = (await admin.call('GET', `${file}/download`)).body
  await admin.call('POST', `${space}/files/move`, request)
  const missing = await admin.call('POST', `${file}/lock`, {})
  expect(missing).toMatchObject({ status: 404, body: { code: 'not-found', movedTo: targetSpaceId } })
  // The editor has no part in the admin's personal space, so they aren't told where the file went.
  expect((await editor.call('POST', `${file}/lock`, {})).body.movedTo).toBeUndefined()
  // A move keeps the id of the file; only the space in its address changes.
  const moved = `${target}/files/${request.fileIds[0]}`
  expect((await admin.call('POST', `${moved}/lock`, { lineage })).status).toBe(200)
  // The space that it has left may have gone since, or been closed to them.
  const gone = await admin.call('POST', `${file.replace(space, '/api/spaces/gone')}/lock`, {})
  expect(gone.body).toMatchObject({ code: 'not-found', movedTo: targetSpaceId })
})

test('whoever moves a file isn’t taken for the author of its words', async () => {
  const file = await saveNew(owner, 'written.qz')
  // The admin knows version 1 only, as the editor's version comes after this reading.
  const { lineage } = (await admin.call('GET', `${file}/download`)).body
  await editor.call('POST', `${file}/versions`, programme('hers'))
  const target = await personalSpace(admin)
  const request = { fileIds: [file.split('/').at(-1)], targetSpaceId: target.split('/').at(-1) }
  await admin.call('POST', `${space}/files/move`, request)
  // The lock is refused because of version 2. The name in the message has to be the editor's, who
  // wrote it, and not that of the admin, who moved the file later.
  const refused = await admin.call('POST', `${target}/files/${request.fileIds[0]}/lock`, { lineage })
  expect(refused.body).toMatchObject({ code: 'outdated', said: { values: { name: 'editor' } } })
})

test('a new sign-in on a computer frees what an earlier one there has left locked', async () => {
  const file = await saveNew(owner, 'left.qz')
  // The third argument tells the computers apart: the same person at the office is held off, while
  // a new sign-in at the booth takes over.
  const atBooth = await services.signIn(owner.email, 'owner', 'booth')
  await atBooth.call('POST', `${file}/lock`, {})
  const lock = async (person: Person) => (await person.call('POST', `${file}/lock`, {})).status
  expect(await lock(await services.signIn(owner.email, 'owner', 'office'))).toBe(403)
  expect(await lock(await services.signIn(owner.email, 'owner', 'booth'))).toBe(200)
})

test('who leaves the team leaves its files unlocked', async () => {
  const guest = await services.signIn('guest@example.org')
  await services.control.join(teamId, guest.email, 'editor')
  const file = await saveNew(guest, 'guest.qz')
  await guest.call('POST', `${file}/lock`, {})
  // Members may take themselves out, though nobody could remove the owner in the test of the
  // roles.
  expect((await guest.call('DELETE', `/api/teams/${teamId}/members/${guest.id}`)).status).toBe(200)
  expect((await guest.call('GET', `${file}/download`)).status).toBe(404)
  // The lock is free at once, without the clock having moved.
  expect((await editor.call('POST', `${file}/lock`, {})).status).toBe(200)
})

test('an address of a film ends for whoever leaves the team or is signed out', async () => {
  const film = await saveMedium(owner, 'flood.mp4', 'a film')
  // The same guest as in the test before, who is outside the team again and has to be joined anew.
  const guest = await services.signIn('guest@example.org')
  const laptop = await services.signIn(owner.email)
  await services.control.join(teamId, guest.email, 'viewer')
  // Three addresses of one film: for the owner, for the guest, and for a second sign-in of the
  // owner.
  const [kept, left, lost] = await Promise.all(
    [owner, guest, laptop].map(async (person) => (await person.call('GET', `${film}/download`)).body.url),
  )
  // The addresses are fetched without any sign-in, so what they allow has to be checked by the
  // server at each fetch.
  const statuses = () => Promise.all([kept, left, lost].map(async (url) => (await fetch(url)).status))
  expect(await statuses()).toEqual([200, 200, 200])
  await guest.call('DELETE', `/api/teams/${teamId}/members/${guest.id}`)
  await laptop.call('POST', '/api/auth/device-revoke', { deviceToken: laptop.deviceToken })
  // The owner's first address goes on while that of their laptop ends, so an address hangs on the
  // sign-in that asked for it.
  expect(await statuses()).toEqual([200, 403, 403])
})

test('a copy takes its media along, so that its new readers see them', async () => {
  const picture = await saveMedium(owner, 'cross.png', 'a picture')
  // The address starts with a slash, so the parts are '', 'api', 'spaces', the space, 'files' and
  // the file.
  const [, , , spaceId, , fileId] = picture.split('/')
  const [strangersPicture] = [
    await saveMedium(stranger, 'secret.png', 'secret', await personalSpace(stranger)),
  ]
  const [, , , otherSpaceId, , otherFileId] = strangersPicture.split('/')
  // The references lie at different depths and under two names. The first points to a picture that
  // the owner may read, the second to one that they may not.
  const file = await saveNew(
    owner,
    'with pictures.qz',
    programme('x', {
      a: [{ cloudRef: { fileId, spaceId } }],
      b: { fileCloudRef: { fileId: otherFileId, spaceId: otherSpaceId } },
    }),
  )
  const target = await personalSpace(owner)
  // The unknown id shows that one failure doesn't keep the other file from being copied.
  const request = { fileIds: [file.split('/').at(-1), 'gone'], targetSpaceId: target.split('/').at(-1) }
  const { results } = (await owner.call('POST', `${space}/files/copy`, request)).body
  expect(results).toMatchObject([{ success: true }, { success: false, error: '文件不存在或已被删除' }])

  const { files } = (await owner.call('GET', `${target}/files`)).body
  expect(files[0]).toMatchObject({ name: 'with pictures.qz', current_version: 1 })
  const { content } = (await owner.call('GET', `${target}/files/${files[0].id}/download`)).body
  expect(content.a[0].cloudRef.spaceId).toBe(request.targetSpaceId)
  // Nobody gets at other people's files by naming them.
  expect(content.b.fileCloudRef).toEqual({ fileId: otherFileId, spaceId: otherSpaceId })

  // With the original gone, the picture can come only from the copy's own entry in the new space.
  await owner.call('DELETE', picture)
  const { url } = (await owner.call('GET', `${target}/files/${content.a[0].cloudRef.fileId}/download`)).body
  expect(await (await fetch(url)).text()).toBe('a picture')

  await owner.call('POST', `${space}/files/move`, request)
  expect((await owner.call('GET', file)).status).toBe(404)
})

test('a long programme is copied, moved and taken back whole, while others are answered', async () => {
  const [, , , spaceId, , fileId] = (await saveMedium(owner, 'dawn.png', 'dawn')).split('/')
  const target = await personalSpace(owner)
  const targetId = target.split('/').at(-1)
  // Its references lie across the borders of the pieces in which it is kept, and a name may hold anything.
  const pages = Array.from({ length: 2000 }, (_, index) => ({
    text: `光"cloudRef":{${'光'.repeat(index % 997)}`,
    cloudRef: { fileId, filename: `dawn {${index}}, "cloudRef":{}.png`, spaceId },
  }))
  // Each million of letters makes 2 million UTF-16 units, or 4 MB in UTF-8. The x shifts the
  // second text by one unit, so that its pairs begin at odd positions in the JSON if those of the
  // first begin at even ones, or the other way round. A cut between units is thus tried on both.
  const long = programme('long', { pages, halls: '🎹'.repeat(10 ** 6), choirs: `x${'🎹'.repeat(10 ** 6)}` })
  const file = await saveNew(owner, 'long.qz', long)
  const id = file.split('/').at(-1)
  const read = async (path: string) => (await owner.call('GET', `${path}/download`)).body.content
  // Counts the calls of another person that are answered while the work goes on. Each waits for
  // the one before, so a server that did the work in one go would let hardly any through. Awaiting
  // the work at the end passes its failure on to the test.
  const answeredDuring = async (work: Promise<unknown>) => {
    let answers = 0
    let isOver = false
    const ending = work.finally(() => {
      isOver = true
    })
    for (; !isOver; answers++) await viewer.call('GET', '/api/spaces')
    await ending
    return answers
  }

  const request = { fileIds: [id], targetSpaceId: targetId }
  // More than two are asked for, since a call or so could slip in before or after even if the work
  // held up everything else.
  expect(await answeredDuring(owner.call('POST', `${space}/files/copy`, request))).toBeGreaterThan(2)
  const [copy] = (await owner.call('GET', `${target}/files`)).body.files
  const copied = await read(`${target}/files/${copy.id}`)
  const [{ cloudRef }] = copied.pages
  expect(cloudRef).toMatchObject({ spaceId: targetId, fileId: expect.not.stringContaining(fileId) })
  const there = { fileId: cloudRef.fileId, spaceId: targetId }
  // All 2000 references have to point to the same new file, so the picture was copied once and not
  // for each page. The texts that only look like references have to stay as they were.
  const expected = pages.map((page) => ({ ...page, cloudRef: { ...page.cloudRef, ...there } }))
  expect(copied).toEqual({ ...long.content, pages: expected })

  // Puts a short version 2 on top, so that going back to version 1 has the long text to write
  // again.
  await owner.call('POST', `${file}/versions`, programme('short'))
  expect(await answeredDuring(owner.call('POST', `${file}/rollback`, { version: 1 }))).toBeGreaterThan(2)
  expect(await read(file)).toEqual(long.content)

  // Whoever saves while it is moved loses nothing.
  const moving = owner.call('POST', `${space}/files/move`, request)
  // Sent without waiting for the move, so either may come first. With 200 the new words have to
  // arrive in the target; otherwise the long ones do, and the sender knows of the refusal.
  const { status } = await owner.call('POST', `${file}/versions`, programme('newest'))
  await moving
  const moved = await read(`${target}/files/${id}`)
  expect(moved.program[0].title).toBe(status === 200 ? 'newest' : 'long')
  expect((await owner.call('GET', `${file}/download`)).body.movedTo).toBe(targetId)
})

test('a long save arrives once, however often it is sent, and goes over nobody’s words', async () => {
  const file = await saveNew(owner, 'late.qz')
  const lineage = async () => (await owner.call('GET', `${file}/download`)).body.lineage
  const save = async (person: Person, title: string, id: string, ground: string[]) => {
    // Ten million letters make a save last long enough for another to arrive in the meantime.
    const saved = programme(title, title.startsWith('long') ? { films: 'x'.repeat(10 ** 7) } : {})
    return person.call('POST', `${file}/versions`, { ...saved, id, lineage: ground })
  }
  const [id, later, other] = [randomUUID(), randomUUID(), randomUUID()]
  const first = await lineage()
  // Both carry the same id and run at the same time, so the second can't rely on finding the first
  // one finished.
  const twice = await Promise.all([save(owner, 'long', id, first), save(owner, 'long', id, first)])
  expect(twice.map(({ status, body }) => [status, body.version])).toEqual([
    [200, 2],
    [200, 2],
  ])
  const second = await lineage()
  // A single id was added, so the two sends made one version.
  expect(second).toEqual([id, ...first])
  const raced = await Promise.all([
    save(editor, 'long again', later, second),
    save(owner, 'x', other, second),
  ])
  // Both grew from the same version, but their ids differ, so just one may win. Which one is open,
  // hence the sorting.
  expect(raced.map(({ status }) => status).sort()).toEqual([200, 409])
  expect(await lineage()).toHaveLength(3)
})

test('media count once, as long as a programme shows them', async () => {
  // The sums below are exact, so no earlier test may have put anything into this space.
  const own = await personalSpace(viewer)
  const spaceId = own.split('/').at(-1)
  const used = async () => (await viewer.call('GET', '/api/spaces')).body.personal[0].storageUsedBytes
  const bytes = 'a picture of five thousand people'
  const checksum = createHash('md5').update(bytes).digest('hex')
  // The checksum is announced first, and the bytes are sent only if the server asks for them.
  // Confirming then gives the file its name and yields its id.
  const place = async () => {
    const announced = { checksum, ext: '.png', size: bytes.length, mimeType: 'image/png', spaceId }
    const { action, signedUrl } = (await viewer.call('POST', '/api/resources/upload-shared', announced)).body
    if (action === 'upload') await fetch(signedUrl, { method: 'PUT', body: bytes })
    const placed = { checksum, spaceId, resourceName: 'crowd.png' }
    return (await viewer.call('POST', '/api/resources/confirm-upload', placed)).body.fileId
  }
  const fileId = await place()
  expect(await place()).toBe(fileId)
  const shown = programme('x', { a: { cloudRef: { fileId, spaceId } } })
  const saved = [await saveNew(viewer, 'one.qz', shown, own), await saveNew(viewer, 'two.qz', shown, own)]
  // Both programmes count in full, by the length of their JSON and not by the 100 that they claim,
  // but the picture that they share counts once.
  expect(await used()).toBe(2 * sizeOf(shown) + bytes.length)
  await viewer.call('DELETE', saved[0])
  expect(await used()).toBe(sizeOf(shown) + bytes.length)
  await viewer.call('DELETE', saved[1])
  // With the last programme gone the picture no longer counts, though its file is still there.
  expect(await used()).toBe(0)
  // A program that has placed it before still finds it.
  expect((await viewer.call('GET', `${own}/files/${fileId}/download`)).body.url).toBeTruthy()
})

test('a checksum opens nobody’s pictures, and spoils nobody’s saves', async () => {
  const bytes = 'a face that nobody else should see'
  const checksum = createHash('md5').update(bytes).digest('hex')
  // The checksum is that of the real picture, whatever is sent. The stranger's rubbish has the
  // same length, so that only its content can give it away.
  const place = async (person: Person, sent: string, ext = '.png') => {
    const spaceId = (await personalSpace(person)).split('/').at(-1)
    const announced = { checksum, ext, size: sent.length, mimeType: 'image/png', spaceId }
    const { action, signedUrl } = (await person.call('POST', '/api/resources/upload-shared', announced)).body
    if (action === 'upload') await fetch(signedUrl, { method: 'PUT', body: sent })
    const placed = { checksum, spaceId, resourceName: `face${ext}` }
    const { body } = await person.call('POST', '/api/resources/confirm-upload', placed)
    return { action, ...body }
  }
  // Rubbish under the checksum of a picture that is still to come harms only whoever sent it.
  expect(await place(stranger, 'x'.repeat(bytes.length))).toMatchObject({ code: 'not-uploaded' })
  expect(await place(owner, bytes)).toMatchObject({ action: 'upload', fileId: expect.any(String) })
  // The owner has the picture by now, so no bytes are asked for, even under another ending.
  expect(await place(owner, bytes, '.jpg')).toMatchObject({ action: 'exists' })

  const { resolved, missing } = (
    await stranger.call('POST', '/api/resources/resolve', { checksums: [checksum] })
  ).body
  // The stranger gets the same answer as for a checksum that nobody has ever sent.
  expect([resolved, missing]).toEqual([{}, [checksum]])
  const strangersSpace = (await personalSpace(stranger)).split('/').at(-1)
  const stolen = { checksum, spaceId: strangersSpace, resourceName: 'mine.png' }
  expect((await stranger.call('POST', '/api/resources/confirm-upload', stolen)).body.code).toBe(
    'not-uploaded',
  )
  // Whoever has the picture may bring it, too, and it is kept once.
  const before = await readdir(join(services.folder, 'storage/objects'))
  // The server asks the stranger for the bytes although it has them, since having only the
  // checksum proves nothing.
  expect(await place(stranger, bytes)).toMatchObject({ action: 'upload', fileId: expect.any(String) })
  expect(await readdir(join(services.folder, 'storage/objects'))).toEqual(before)
})

test('a full space takes nothing more, and deleting makes room', async () => {
  const own = await personalSpace(editor)
  const file = await saveMedium(editor, 'clip.png', 'x'.repeat(1000), own)
  const used = async () => (await editor.call('GET', '/api/spaces')).body.personal[0].storageUsedBytes
  // Holds only while no earlier test has put anything into the editor's personal space.
  expect(await used()).toBe(1000)
  // Exactly 10 GB are asked for while 1000 bytes are taken. The message rounds to one decimal, so
  // need and remainder read the same though less is left. The refusal comes when the address is
  // asked for, before any byte is sent.
  const tooLarge = { name: 'film.mp4', type: 'video', size: 10 * 1024 ** 3 }
  expect(await editor.call('POST', `${own}/files/upload-url`, tooLarge)).toMatchObject({
    status: 413,
    body: { error: '空间不足：需要 10.0 GB，剩余 10.0 GB', code: 'no-room' },
  })
  await editor.call('DELETE', file)
  expect(await used()).toBe(0)
})
