/*
 * Starts the real launcher script on temporary installed copies whose versions are small shell
 * scripts, and compares what they print and which marks are left in the folder. The same folders
 * serve to test how versions are installed, marked, confirmed and taken back, so that the launcher
 * and the updater are held to the same mark files. The last tests need no installed copy: they ask
 * a local server for signed announcements, and compare version numbers.
 */
import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { generateKeyPairSync, sign } from 'node:crypto'
import { once } from 'node:events'
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { confirmVersion, findTakenBack, installVersion, markReady } from './install'
import { isNewer, readAnnouncement } from './release'

const launcher = readFileSync(new URL('../../scripts/release/selvane.sh', import.meta.url))

/** An installed copy whose versions only say their name; `next` holds what a version does when it starts. */
function install(marks: Record<string, string>, versions: Record<string, string>): string {
  // Folders are named by people.
  const root = mkdtempSync(join(tmpdir(), 'selvane [installed] (1)+'))
  onTestFinished(() => rmSync(root, { recursive: true, force: true }))
  writeFileSync(join(root, 'selvane'), launcher, { mode: 0o755 })
  // An empty version leaves a file with only a line break, which `readMark` takes for no mark at
  // all.
  for (const [name, version] of Object.entries(marks)) writeFileSync(join(root, name), `${version}\n`)
  for (const [version, work] of Object.entries(versions)) {
    mkdirSync(join(root, 'versions', version, 'dist/main'), { recursive: true })
    writeFileSync(join(root, 'versions', version, 'dist/main/app.js'), 'a program')
    const program = join(root, 'versions', version, 'node')
    writeFileSync(program, `#!/bin/sh\necho ${version}\n${work}\n`)
    chmodSync(program, 0o755)
  }
  return root
}

const marksOf = (root: string) =>
  Object.fromEntries(
    readdirSync(root)
      .filter((name) => name !== 'selvane' && name !== 'versions')
      .map((name) => [name, readFileSync(join(root, name), 'utf8').trim()]),
  )

const comesUp = 'rm "$SELVANE_INSTALL_ROOT/trial"'

// Each row gives the marks before the start, what the versions print, and the marks after it. "3
// 1" means that version 3 ran and failed, and the same start went on with 1.
test.each([
  ['starts as it is', { current: '1' }, '1', { current: '1' }],
  ['takes the next version', { current: '1', next: '2' }, '2', { current: '2', previous: '1' }],
  [
    'goes back when the next version fails',
    { current: '1', next: '3' },
    '3 1',
    { current: '1', previous: '1', failed: '3' },
  ],
  ['keeps to its version when the next is gone', { current: '1', next: '4' }, '1', { current: '1' }],
  [
    'goes back after a first start that the power cut ended',
    { current: '3', previous: '1', trial: '3' },
    '1',
    { current: '1', previous: '1' },
  ],
  [
    'goes back also when the power cut has left no mark of the way',
    { current: '', previous: '', trial: '' },
    '1',
    { current: '1', previous: '' },
  ],
  ['starts without any mark', {}, '1', {}],
  [
    'leaves a version that the power cut has left half written',
    { current: 'half', next: 'half' },
    '1',
    { current: 'half' },
  ],
])('an installed copy %s', (_name, marks, started, left) => {
  const root = install(marks, { 1: '', 2: comesUp, 3: 'exit 1', half: '' })
  // The file is there but empty, and the launcher has to pass over such a version even when both
  // marks name it.
  writeFileSync(join(root, 'versions/half/dist/main/app.js'), '')
  const said = execFileSync(join(root, 'selvane'), { encoding: 'utf8' })
  expect([said.trim().replaceAll('\n', ' '), marksOf(root)]).toEqual([started, left])
})

test.each(['previous', 'current'])('a version whose way back finds no room (%s) waits for it', (mark) => {
  const root = install({ current: '1', next: '2' }, { 1: '', 2: comesUp })
  const start = () => execFileSync(join(root, 'selvane'), { encoding: 'utf8' })
  // The disk is full when this mark is written.
  symlinkSync('/dev/full', join(root, `${mark}.new`))
  // Writing to `/dev/full` fails for want of room, so the switch is put off and `next` stays.
  // Other marks are left open here, as one may be written before the other fails.
  expect([start(), marksOf(root)]).toEqual(['1\n', expect.objectContaining({ current: '1', next: '2' })])
  expect(start()).toBe('2\n')
})

test('a way back that finds no room is taken again at the next start', () => {
  // Version 3 lays the link itself, so the switch to it still finds room and only the way back
  // doesn't.
  const root = install(
    { current: '1', next: '3' },
    { 1: '', 3: 'ln -s /dev/full "$SELVANE_INSTALL_ROOT/current.new"; exit 1' },
  )
  for (const expected of ['3\n1\n', '1\n'])
    expect(execFileSync(join(root, 'selvane'), { encoding: 'utf8' })).toBe(expected)
  expect(marksOf(root)).toEqual({ current: '1', previous: '1', failed: '3' })
})

test('whoever ends a new version while it starts gets the old one next time, and the new one is not to blame', async () => {
  // Version 2 ends with success on the signal but never removes its `trial` mark, so the next
  // start goes back without a `failed` mark.
  const root = install(
    { current: '1', next: '2' },
    { 1: '', 2: 'trap "sleep 0.3; exit 0" TERM; while :; do sleep 0.1; done' },
  )
  const first = spawn(join(root, 'selvane'))
  let said = ''
  first.stdout.on('data', (part) => {
    said += part
  })
  await once(first.stdout, 'data')
  first.kill()
  // `kill` signals the launcher alone; `close` comes only when version 2, which holds the same
  // output, has ended too.
  await once(first, 'close')
  expect(said).toBe('2\n')
  expect(execFileSync(join(root, 'selvane'), { encoding: 'utf8' })).toBe('1\n')
  expect(marksOf(root)).toEqual({ current: '1', previous: '1' })
})

test('a version that has come up clears away what nobody goes back to, and never itself', async () => {
  const versions = { 1: '', 2: '', 3: '', 4: '' }
  const root = install({ current: '1', previous: '2', trial: '4' }, versions)
  await confirmVersion(root, '3')
  // 4 goes although `trial` names it, because only `current`, `previous`, `next` and the running
  // version are kept. 3 stands in no mark and stays because it runs.
  expect([marksOf(root).trial, readdirSync(join(root, 'versions'))]).toEqual(['4', ['1', '2', '3']])
  await confirmVersion(root, '4')
  expect(marksOf(root).trial).toBeUndefined()
})

test.each([
  ['comes up', comesUp, undefined],
  ['fails', 'exit 1', { version: '2', hasFailed: true }],
  ['is cut short', 'kill -9 $$', { version: '2', hasFailed: false }],
])('when the next version %s, the one that runs then knows what has happened', async (_name, work, known) => {
  const root = install({ current: '1' }, { 1: '', 2: work })
  await markReady(root, '2')
  expect(await findTakenBack(root, '1')).toBeUndefined()
  for (let start = 0; start < 2; start++) spawnSync(join(root, 'selvane'))
  const { current } = marksOf(root)
  // The first call removes `awaited`, so the news is told once. A version that came up is the
  // running one, and no news.
  expect([await findTakenBack(root, current), await findTakenBack(root, current)]).toEqual([known, undefined])
})

test('a new version is named for the next start only when its name would outlive a power cut', async () => {
  const root = install({ current: '1' }, { 1: '', 2: '' })
  const tools = mkdtempSync(join(tmpdir(), 'selvane-tools-'))
  onTestFinished(() => rmSync(tools, { recursive: true, force: true }))
  // In place of the system's tool, one that notes what stands in the folder when it is asked to write it to the disk.
  writeFileSync(join(tools, 'sync'), `#!/bin/sh\nls "$2" > "${tools}/flushed"\n`, { mode: 0o755 })
  // The folder comes first in the path, so `sync -f` runs the script, with the flushed folder as
  // its second argument; `ls` is still found behind it.
  vi.stubEnv('PATH', tools + delimiter + process.env.PATH)
  onTestFinished(() => void vi.unstubAllEnvs())
  await markReady(root, '2')
  expect(readFileSync(join(tools, 'flushed'), 'utf8').split('\n')).toEqual(
    expect.arrayContaining(['awaited.new', 'next.new', 'versions']),
  )
  expect(marksOf(root)).toEqual({ awaited: '2', current: '1', next: '2' })
})

test('a second start while the program runs leaves the update to the next real start', async () => {
  // Without `wait` as its first argument, version 1 stays for 30 seconds, so it still runs when
  // the second start comes.
  const root = install({ current: '1' }, { 1: '[ "$1" = wait ] || sleep 30', 2: comesUp })
  const running = spawn(join(root, 'selvane'), { detached: true })
  await new Promise((resolve) => running.stdout.once('data', resolve))
  writeFileSync(join(root, 'next'), '2\n')
  const second = spawn(join(root, 'selvane'), { detached: true })
  const said = await new Promise((resolve) => second.stdout.once('data', resolve))
  // Detached processes lead groups of their own; the negative number ends the launcher and its
  // sleeping version together.
  for (const { pid } of [running, second]) process.kill(-Number(pid))
  expect([String(said), marksOf(root)]).toEqual(['1\n', { current: '1', next: '2' }])
})

test('an archive that is broken or without a program leaves the copy as it was', async () => {
  const root = install({ current: '1' }, { 1: '' })
  // Inside a version's folder, the archive adds neither a mark nor a version to what is compared
  // below.
  const archive = join(root, 'versions/1/update.tar.gz')
  writeFileSync(archive, 'no archive')
  await expect(installVersion(root, '2', archive)).rejects.toThrow()
  // This archive can be unpacked, but it holds only the mark `current`, so the search for `app.js`
  // fails afterwards.
  execFileSync('tar', ['-czf', archive, '-C', root, 'current'])
  await expect(installVersion(root, '2', archive)).rejects.toThrow('更新文件不完整')
  expect([marksOf(root), readdirSync(join(root, 'versions'))]).toEqual([{ current: '1' }, ['1']])
  expect(existsSync(join(root, 'next'))).toBe(false)
})

test('only an announcement by the makers counts', async () => {
  const makers = generateKeyPairSync('ed25519')
  const others = generateKeyPairSync('ed25519')
  const content = JSON.stringify({ version: '1.10.0', files: {} })
  let key = makers.privateKey
  let status = 200
  const server = createServer((_request, response) => {
    response
      .writeHead(status)
      .end(JSON.stringify({ content, signature: sign(null, Buffer.from(content), key).toString('base64') }))
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const installed = {
    version: '1.9.0',
    feed: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    publicKey: String(makers.publicKey.export({ type: 'spki', format: 'pem' })),
  }
  expect((await readAnnouncement(installed))?.version).toBe('1.10.0')
  key = others.privateKey
  await expect(readAnnouncement(installed)).rejects.toThrow('更新信息的签名无效')
  await expect(readAnnouncement({ ...installed, feed: 'http://updates.example' })).rejects.toThrow('HTTPS')
  // In the church's own network there may be no certificate.
  const packed = { ...installed, feed: 'http://office.invalid/updates', platform: 'http://office.invalid' }
  // The feed shares its origin with the platform, so plain HTTP passes the check. Names under
  // `.invalid` never resolve, and the failing fetch shows that the request was tried.
  await expect(readAnnouncement(packed)).rejects.toThrow('fetch failed')

  status = 503
  await expect(readAnnouncement(installed)).rejects.toThrow('HTTP 503')
  // Where nobody publishes, nothing has failed.
  status = 404
  expect(await readAnnouncement(installed)).toBeUndefined()
  server.close()
  // A connection kept open could still be answered; with all of them cut, the next request finds
  // nobody, which at a local address counts as no announcement.
  server.closeAllConnections()
  expect(await readAnnouncement(installed)).toBeUndefined()
})

test.each([
  ['1.10.0', '1.9.9', true],
  ['2.0.0', '1.9.9', true],
  ['1.2.3', '1.2.3', false],
  ['1.9.9', '1.10.0', false],
])('%s after %s: %s', (version, known, expected) => expect(isNewer(version, known)).toBe(expected))
