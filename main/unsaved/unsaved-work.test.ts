import { existsSync } from 'node:fs'
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import type { WorkingCopy } from '../../bridge/records'
import { setDataFolders } from '../own-folders'
import { getRunningCountdowns, noteWidgetState } from '../windows/running-countdowns'
import { findSetAside, setAside } from './set-aside'
import {
  findLeftWork,
  giveUpSetAside,
  keepLastWords,
  keepScreensOnAir,
  keepUnsavedWork,
  makeRoom,
  setLeftWorkAside,
  settleLeftWork,
} from './unsaved-work'

const disk = vi.hoisted(() => ({ isFull: false, writeMs: 0 }))
vi.mock('../files/replace-safely', async (importOriginal) => {
  const original = await importOriginal<typeof import('../files/replace-safely')>()
  const writeBeside: typeof original.writeBeside = async (path, write) => {
    if (disk.isFull && (existsSync(path) || path.includes('set-aside')))
      throw Object.assign(new Error('no space left'), { code: 'ENOSPC' })
    await wait(disk.writeMs)
    return original.writeBeside(path, write)
  }
  return { ...original, writeBeside }
})
const secretStore = vi.hoisted(() => ({ unlock: () => {} }))
vi.mock('../../shell', async (importOriginal) => {
  const isUnlocked = new Promise<boolean>((resolve) => {
    secretStore.unlock = () => resolve(true)
  })
  const safeStorage = {
    isEncryptionAvailable: () => isUnlocked,
    encryptString: async (text: string) => Buffer.from(`sealed ${text}`),
  }
  return { ...(await importOriginal<object>()), safeStorage }
})
const phones = vi.hoisted(() => ({ isRunning: false, port: 8080, password: 'amen' }))
vi.mock('../sync/server', () => ({ getStatus: () => phones }))
const screens = vi.hoisted(() => ({ page: 'film' }))
vi.mock('../windows/current-editor', () => ({ pushToEditor: () => true }))
vi.mock('../windows/screens', () => ({
  hasOpenScreens: () => true,
  readScreensOnAir: () => ({ pages: { hall: screens.page } }),
  reopenScreens: () => {},
}))

test('a page that goes on air without a change of the programme is the one that comes back', async () => {
  const userData = await mkdtemp(join(tmpdir(), 'unsaved-'))
  setDataFolders({ userData })
  const kept = () => readFile(join(userData, 'unsaved-work.json'), 'utf8').catch(() => '')
  keepUnsavedWork({ isDirty: false, document: { program: [{}] } } as unknown as WorkingCopy)
  await vi.waitFor(async () => expect(await kept()).toContain('film'))
  screens.page = 'psalm'
  keepScreensOnAir()
  await vi.waitFor(async () => expect(await kept()).toContain('psalm'))
  await rm(userData, { recursive: true })
})

test.each([
  ['has lost no time', 3_600_000, 3_600_000],
  ['begins now on a computer that has lost the time with the power', -3_600_000, 0],
])('a countdown that ran on the screens when the program died %s', async (_name, ago, agoThen) => {
  const userData = await mkdtemp(join(tmpdir(), 'unsaved-'))
  setDataFolders({ userData })
  const kept = () => readFile(join(userData, 'unsaved-work.json'), 'utf8').catch(() => '')
  const state = { isRunning: true, remainingTime: 7200 }
  noteWidgetState('until-ten', state, Date.now() - ago)
  keepUnsavedWork({ isDirty: true, document: { program: [{}] } } as unknown as WorkingCopy)
  await vi.waitFor(async () => expect(await kept()).toContain('until-ten'))
  noteWidgetState('until-ten', { ...state, isRunning: false })

  setLeftWorkAside()
  const left = await findLeftWork()
  await settleLeftWork(true)
  const running = [{ widgetId: 'until-ten', state, startedAt: expect.closeTo(Date.now() - agoThen, -5) }]
  expect(left?.copy).toMatchObject({ countdowns: running })
  expect(getRunningCountdowns()).toEqual(running)
  await rm(userData, { recursive: true })
})

test('on a full disk no older copy outlives a save', async () => {
  const userData = await mkdtemp(join(tmpdir(), 'unsaved-'))
  setDataFolders({ userData })
  const kept = () => readFile(join(userData, 'unsaved-work.json'), 'utf8').catch(() => '')
  const keep = (title: string, isDirty: boolean) =>
    keepUnsavedWork({ isDirty, document: { program: [{ title }] } } as unknown as WorkingCopy)
  keep('older', true)
  await vi.waitFor(async () => expect(await kept()).toContain('older'))
  disk.isFull = true
  keep('saved', false)
  await vi.waitFor(async () => expect(await kept()).toContain('saved'))
  await rm(userData, { recursive: true })
})

test('on a full disk the words of a programme outlive the next one', async () => {
  const userData = await mkdtemp(join(tmpdir(), 'unsaved-'))
  setDataFolders({ userData })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const written = {
    ...{ mark: 'easter', isDirty: true, filePath: null, cloudFile: null },
    document: { program: [{ title: 'He is risen' }] },
  } as unknown as WorkingCopy
  disk.isFull = false
  keepUnsavedWork(written)
  await vi.waitFor(() => expect(existsSync(join(userData, 'unsaved-work.json'))).toBe(true))
  disk.isFull = true
  keepLastWords(written)
  const kept = makeRoom(written, true)
  keepUnsavedWork({ ...written, mark: 'next', isDirty: false, document: { program: [] } } as never)
  await kept
  await vi.waitFor(() => expect(existsSync(join(userData, 'unsaved-work.json'))).toBe(false))
  expect(await readFile(join(userData, 'set-aside/easter.json'), 'utf8')).toContain('He is risen')
  await rm(userData, { recursive: true })
})

test('a programme that was back for a moment on a slow disk is kept, there and in the menu', async () => {
  const userData = await mkdtemp(join(tmpdir(), 'unsaved-'))
  setDataFolders({ userData })
  disk.isFull = false
  const [easter, advent] = ['easter', 'advent'].map(
    (mark) => ({ mark, isDirty: true, document: { program: [{ title: mark }] } }) as unknown as WorkingCopy,
  )
  const leaves = (copy: WorkingCopy) => {
    keepLastWords(copy)
    return makeRoom(copy, true)
  }
  await leaves(easter)
  disk.writeMs = 300
  const made = leaves(advent)
  keepUnsavedWork(easter)
  const released = giveUpSetAside(easter.mark)
  await wait(50)
  await Promise.all([made, released, leaves(easter)])
  disk.writeMs = 0
  expect(await findSetAside(easter.mark)).toBe(easter)
  expect((await readdir(join(userData, 'set-aside'))).sort()).toEqual(['advent.json', 'easter.json'])

  // Back for good, it is on the disk all the time.
  disk.writeMs = 600
  const left = leaves(advent)
  keepUnsavedWork(easter)
  void giveUpSetAside(easter.mark)
  const holdsEaster = async (name: string) =>
    (await readFile(join(userData, name), 'utf8').catch(() => '')).includes('"easter"')
  // It may move from the one to the other between two looks.
  const isKept = async () => (await holdsEaster('set-aside/easter.json')) || holdsEaster('unsaved-work.json')
  await left
  for (let look = 0; look < 20; look++) {
    expect(await isKept()).toBe(true)
    await wait(50)
  }
  disk.writeMs = 0
  await rm(userData, { recursive: true })
})

test('nothing that is unsaved waits until somebody unlocks the system’s secret store', async () => {
  const userData = await mkdtemp(join(tmpdir(), 'unsaved-'))
  setDataFolders({ userData })
  const kept = async () => JSON.parse(await readFile(join(userData, 'unsaved-work.json'), 'utf8'))
  disk.isFull = false
  phones.isRunning = true
  const copy = { mark: 'm', isDirty: true, document: { program: [{}] } } as unknown as WorkingCopy
  keepUnsavedWork(copy)
  await vi.waitFor(async () => expect((await kept()).phones).toEqual({ port: 8080 }))
  await setAside(copy, true)
  expect(await readdir(join(userData, 'set-aside'))).toEqual(['m.json'])

  secretStore.unlock()
  const password = Buffer.from('sealed amen').toString('base64')
  await vi.waitFor(async () => expect((await kept()).phones).toEqual({ port: 8080, password }))
  phones.isRunning = false
  await rm(userData, { recursive: true })
})
