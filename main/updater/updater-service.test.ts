/*
 * Drives the real updater service through checking, downloading and installing, with a local
 * server as its feed and a temporary folder as its installed copy. The server signs what it
 * announces with a key made for this run, and the mocks gather window events in `told` and
 * questions in `asked`. The tests share `archive`, `system` and the folder and need their order:
 * the second one still announces the archive that the first has built.
 */
import { execFileSync } from 'node:child_process'
import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { confirmStart, startUpdater, UpdaterService } from './updater'

const { told, asked, exit } = vi.hoisted(() => ({
  told: [] as unknown[][],
  asked: [] as string[],
  exit: vi.fn(),
}))
const root = mkdtempSync(join(tmpdir(), 'selvane-updates-'))

// The factory runs while the imports load, before `root` has a value; `getPath` reads it only when
// it is called.
vi.mock('../../shell', () => ({
  app: { getPath: () => root, exit },
  dialog: {
    // "Later", whatever is asked.
    showMessageBox: async (_window: unknown, { title }: { title: string }) => {
      asked.push(title)
      return { response: 1 }
    },
  },
}))
vi.mock('../windows/screens', () => ({ hasOpenScreens: () => false }))
vi.mock('../windows/safe-send', () => ({
  safeSendToWindow: (_window: unknown, ...event: unknown[]) => told.push(event),
}))

const keys = generateKeyPairSync('ed25519')
let archive: Buffer
let system = `${process.platform}-${process.arch}`
/**
 * Size and hash are taken from the current `archive` at each request, so they fit even a broken
 * one, and it fails only when it is unpacked.
 */
const server = createServer((request, response) => {
  if (!request.url?.endsWith('latest.json')) return void response.end(archive)
  const sha256 = createHash('sha256').update(archive).digest('hex')
  const file = { path: 'selvane.tar.gz', size: archive.length, sha256 }
  const files = { [system]: file }
  const content = JSON.stringify({ version: '2.0.0', files })
  const signature = sign(null, Buffer.from(content), keys.privateKey).toString('base64')
  response.end(JSON.stringify({ content, signature }))
})

beforeAll(async () => {
  server.listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const release = {
    version: '1.0.0',
    feed: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    publicKey: keys.publicKey.export({ type: 'spki', format: 'pem' }),
  }
  mkdirSync(join(root, 'versions/1.0.0'), { recursive: true })
  writeFileSync(join(root, 'versions/1.0.0/release.json'), JSON.stringify(release))
  vi.stubEnv('SELVANE_INSTALL_ROOT', root)
  // `runningVersion` goes two folders up from the folder of this path, which gives
  // `versions/1.0.0` and so "1.0.0".
  process.argv[1] = join(root, 'versions/1.0.0/dist/main/app.js')
  for (const method of ['info', 'error', 'warn'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterAll(() => {
  server.close()
  rmSync(root, { recursive: true, force: true })
})

test('a damaged update is told in one sentence, and one that was put off is offered again', async () => {
  const updater = new UpdaterService({} as never)
  archive = Buffer.from('no archive')
  await updater.checkForUpdates()
  await expect(updater.downloadUpdate()).rejects.toThrow()
  expect(told.at(-1)).toEqual([
    'onUpdateError',
    '更新文件已损坏或没有下载完整，请再试一次',
    { code: 'update-damaged' },
  ])
  expect(existsSync(join(root, 'updates'))).toBe(false)

  // `installVersion` looks for exactly this path in the archive, and only for whether `app.js`
  // exists, so an empty one will do.
  const program = join(root, 'selvane/versions/2.0.0/dist/main')
  mkdirSync(program, { recursive: true })
  writeFileSync(join(program, 'app.js'), '')
  execFileSync('tar', ['-czf', join(root, 'new.tar.gz'), '-C', root, 'selvane'])
  archive = readFileSync(join(root, 'new.tar.gz'))
  await updater.checkForUpdates()
  await updater.downloadUpdate()
  const isReady = ['onUpdateDownloaded', { version: '2.0.0' }]
  expect(told.at(-1)).toEqual(isReady)

  await updater.checkForUpdates()
  expect(told.at(-1)).toEqual(isReady)
  // The two checks that found something new asked first; then the finished download and the check
  // after it asked about the update that lies ready.
  await vi.waitFor(() => expect(asked).toEqual(['发现新版本', '发现新版本', '更新已就绪', '更新已就绪']))
})

test('an update for other systems is nothing new', async () => {
  system = 'amiga-m68k'
  await new UpdaterService({} as never).checkForUpdates()
  expect(told.at(-1)).toEqual(['onUpdateNotAvailable', { version: '1.0.0' }])
})

test('a new version whose editor never says that it works makes room for the one before it', async () => {
  const trial = join(root, 'trial')
  writeFileSync(trial, '1.0.0\n')
  // Only `setTimeout` is faked, so file reads go on as usual. A start without a drawn editor has
  // to give up within 40 seconds, and a confirmation after 20 still counts.
  const start = async (isDrawn: boolean) => {
    exit.mockClear()
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    startUpdater({ once: () => {} } as never)
    vi.advanceTimersByTime(20_000)
    if (isDrawn) confirmStart()
    vi.advanceTimersByTime(20_000)
    vi.useRealTimers()
  }
  await start(false)
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(1))
  await start(true)
  await vi.waitFor(() => expect(existsSync(trial)).toBe(false))
  expect(exit).not.toHaveBeenCalled()
})
