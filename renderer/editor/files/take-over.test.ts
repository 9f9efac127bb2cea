// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { held, notice, openProgram } from '../../program/samples.fixture'
import { takeOver } from './take-over'

const sermon = vi.hoisted(() => ({ isOpen: true, close: () => {} }))
vi.mock('../sermons/sermon-saves', () => ({
  useSermonWindow: { getState: () => sermon },
  finishSermons: () => {
    sermon.isOpen = false
    return new Promise<void>((resolve) => {
      sermon.close = resolve
    })
  },
}))
vi.stubGlobal('workingCopy', { setAside: () => {} })

test('of two files opened in a hurry the later one stays, however long a sermon takes to end', async () => {
  openProgram({ program: [notice('ours')] })
  const { program: _, ...others } = held()
  const open = (id: string) =>
    takeOver({ program: { ...others, program: [notice(id)] }, filePath: `/church/${id}.qz` })
  const both = [open('first'), open('second')]
  sermon.close()
  await Promise.all(both)
  expect(held()).toMatchObject({ program: [{ id: 'second' }], currentFilePath: '/church/second.qz' })
})
