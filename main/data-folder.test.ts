import {
  accessSync,
  constants,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { takeFilesBack } from './data-folder'

/** What the administrator's files are told by, however they are called. The tests may run as the administrator. */
const { administrators, user } = vi.hoisted(() => ({
  administrators: new Set<number>(),
  user: { folder: '' },
}))
vi.mock('../shell', () => ({ app: { getPath: () => user.folder } }))
vi.mock('node:fs', async (load) => {
  const fs = await load<typeof import('node:fs')>()
  const unlessForeign = (work: (path: string, mode: number) => void) => (path: string, mode: number) => {
    if (administrators.has(fs.statSync(path).ino)) throw new Error(`EPERM: ${path}`)
    work(path, mode)
  }
  return {
    ...fs,
    accessSync: unlessForeign(fs.accessSync),
    chmodSync: unlessForeign(fs.chmodSync),
  }
})

beforeEach(() => {
  user.folder = mkdtempSync(join(tmpdir(), 'selvane-test-'))
})
afterEach(() => {
  administrators.clear()
  rmSync(user.folder, { recursive: true })
})

test.each(['auth.enc', 'cloud-services/platform.db'])(
  '%s can be written again after somebody started the program as the administrator',
  (name) => {
    const file = join(user.folder, name)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, 'kept for years')
    administrators.add(statSync(file).ino)
    takeFilesBack()
    expect(() => accessSync(file, constants.W_OK)).not.toThrow()
    expect(readFileSync(file, 'utf8')).toBe('kept for years')
  },
)
