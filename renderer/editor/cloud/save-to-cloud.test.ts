import { afterEach, expect, test, vi } from 'vitest'
import type { CloudFileSession, CloudProgramPayload, ProgramDocument } from '../../../bridge/records'
import { savesToEnd } from '../files/running-saves'
import { afterLastSave, saveNextVersion } from './save-to-cloud'

afterEach(() => vi.unstubAllGlobals())

/** A platform with one file, whose answer to a save may get lost on the way. */
function startPlatform() {
  const versions: unknown[] = [{ program: [] }]
  const line = { isBroken: false }
  vi.stubGlobal('environment', { platformApiUrl: 'https://cloud.test' })
  vi.stubGlobal('fetch', async (_address: string, { method, body }: RequestInit) => {
    if (method === 'GET') return Response.json({ version: versions.length, content: versions.at(-1) })
    const { baseVersion, content } = JSON.parse(String(body))
    const isOutdated = baseVersion !== versions.length
    if (!isOutdated) versions.push(content)
    if (line.isBroken) throw new TypeError('Failed to fetch')
    return isOutdated
      ? Response.json({ error: '已有新版本', code: 'outdated' }, { status: 409 })
      : Response.json({ version: versions.length })
  })
  return { versions, line }
}

const write = (fileId: string, content: object) => {
  const file = { spaceId: 'team', fileId, fileName: '主日.qz', version: 1 } as CloudFileSession
  const payload = { content } as CloudProgramPayload
  return saveNextVersion(file, { token: 'abc', programme: {} as ProgramDocument, payload, comment: '' })
}

test('a save whose answer got lost is no newer version to whoever tries again', async () => {
  const { versions, line } = startPlatform()
  line.isBroken = true
  await expect(write('one', { program: ['first'] })).rejects.toMatchObject({ code: 'no-answer' })
  await expect(write('one', { program: ['second'] })).rejects.toMatchObject({ code: 'no-answer' })
  line.isBroken = false
  await write('one', { program: ['third'] })
  expect(versions.slice(1)).toEqual([{ program: ['first'] }, { program: ['third'] }])
})

test('what a colleague has saved after a lost answer stays', async () => {
  const { versions, line } = startPlatform()
  line.isBroken = true
  await expect(write('two', { program: ['mine'] })).rejects.toMatchObject({ code: 'no-answer' })
  line.isBroken = false
  versions.push({ program: ['theirs'] })
  await expect(write('two', { program: ['mine again'] })).rejects.toMatchObject({ code: 'outdated' })
  expect(versions.at(-1)).toEqual({ program: ['theirs'] })
})

test('who closes the window right after the click has saved', async () => {
  const steps: string[] = []
  afterLastSave(async () => {
    await new Promise(setImmediate)
    steps.push('saved')
  })
  await savesToEnd()
  steps.push('closed')
  expect(steps).toEqual(['saved', 'closed'])
})
