import { existsSync } from 'node:fs'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { WorkingCopy } from '../bridge/records'
import { setDataFolders } from './resources/resource-paths'
import { keepScreensOnAir, keepUnsavedWork } from './unsaved-work'

const disk = vi.hoisted(() => ({ isFull: false }))
vi.mock('./files/replace-safely', async (importOriginal) => {
  const original = await importOriginal<typeof import('./files/replace-safely')>()
  const writeBeside: typeof original.writeBeside = async (path, write) => {
    if (disk.isFull && existsSync(path)) throw Object.assign(new Error('no space left'), { code: 'ENOSPC' })
    return original.writeBeside(path, write)
  }
  return { ...original, writeBeside }
})
const screens = vi.hoisted(() => ({ page: 'film' }))
vi.mock('./windows/current-editor', () => ({ pushToEditor: () => true }))
vi.mock('./windows/output-windows', () => ({ hasOpenScreens: () => true }))
vi.mock('./windows/screens-on-air', () => ({
  readScreensOnAir: () => ({ outputs: [{ page: screens.page }] }),
}))

test('a page that goes on air without a change of the programme is the one that comes back', async () => {
  const userData = await mkdtemp(join(tmpdir(), 'unsaved-'))
  setDataFolders({ userData })
  const kept = () => readFile(join(userData, 'unsaved-work.json'), 'utf8').catch(() => '')
  keepUnsavedWork({ isDirty: false, document: { program: [{}] } } as unknown as WorkingCopy)
  await vi.waitFor(async () => expect(await kept()).toContain('film'), 5000)
  screens.page = 'psalm'
  keepScreensOnAir()
  await vi.waitFor(async () => expect(await kept()).toContain('psalm'), 5000)
  await rm(userData, { recursive: true })
})

test('on a full disk no older copy outlives a save', async () => {
  const userData = await mkdtemp(join(tmpdir(), 'unsaved-'))
  setDataFolders({ userData })
  const kept = () => readFile(join(userData, 'unsaved-work.json'), 'utf8').catch(() => '')
  const keep = (title: string, isDirty: boolean) =>
    keepUnsavedWork({ isDirty, document: { program: [{ title }] } } as unknown as WorkingCopy)
  keep('older', true)
  await vi.waitFor(async () => expect(await kept()).toContain('older'), 5000)
  disk.isFull = true
  keep('saved', false)
  await vi.waitFor(async () => expect(await kept()).toContain('saved'), 5000)
  await rm(userData, { recursive: true })
})
