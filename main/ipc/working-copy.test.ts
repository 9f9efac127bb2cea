/*
 * Checks that an unasked programme displaces the user's own work neither in memory nor in the file
 * of unsaved work. It runs the real handlers against a test folder, with the shell replaced by a
 * fixture.
 */
import { mkdir, readFile } from 'node:fs/promises'
import { expect, test, vi } from 'vitest'
import type { WorkingCopy } from '../../bridge/records'
import { announcement, setUpTestFolder } from '../programs/programme.fixture'
import { findLeftWork } from '../unsaved/unsaved-work'
import { BrowserWindow } from '../windows/shell.fixture'
import { workingCopyHandlers } from './working-copy'

// Vitest lifts these mocks above the imports, so the handlers already load with the fixture.
vi.mock('../../shell', () => import('../windows/shell.fixture'))
vi.mock('../page-locations', () => ({ pageFile: (page: string) => page, readBridgeScript: () => '' }))

const { at } = setUpTestFolder()

test('a programme that a phone has sent takes nothing from ours: neither after a crash of the page, nor on the disk', async () => {
  await mkdir(at('user-data'))
  // One page object serves all calls, because copies are remembered by sender.
  const page = { sender: new BrowserWindow({}).webContents } as never
  const keep = (mark: string, isUnasked: boolean) =>
    workingCopyHandlers.keep(page, {
      ...{ mark, isUnasked, isDirty: !isUnasked, cloudFile: null },
      document: { program: [announcement(mark)] },
    } as unknown as WorkingCopy)
  // A file that doesn't exist yet reads as empty text, so waitFor can try again instead of failing
  // on the read.
  const kept = () => readFile(at('user-data', 'unsaved-work.json'), 'utf8').catch(() => '')
  keep('ours', false)
  await vi.waitFor(async () => expect(await kept()).toContain('ours'))
  // Our copy has one item and wasn't unasked, so keep neither replaces the remembered copy nor
  // calls keepUnsavedWork.
  keep('theirs', true)
  expect(workingCopyHandlers.recover(page)).toMatchObject({ mark: 'ours' })
  await findLeftWork()
  expect(await kept()).toContain('ours')
})
