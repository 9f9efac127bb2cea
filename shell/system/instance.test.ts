import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { claimInstance, type InstanceMessage, instanceAddress } from './instance'

const folder = mkdtempSync(join(tmpdir(), 'instance-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('of several launches at once, after an instance was killed, exactly one runs and hears the others', async () => {
  const address = instanceAddress(folder)
  const killed = `require('net').createServer().listen(${JSON.stringify(address)}, () => process.kill(process.pid, 'SIGKILL'))`
  spawnSync(process.execPath, ['-e', killed])
  expect(existsSync(address)).toBe(true)

  const heard: InstanceMessage[] = []
  const claims = await Promise.all(
    ['a', 'b', 'c', 'd'].map((name) =>
      claimInstance(address, { kind: 'launch', args: [name], workingDirectory: folder }, (message) =>
        heard.push(message),
      ),
    ),
  )
  expect(claims.filter(Boolean)).toHaveLength(1)
  expect(heard).toHaveLength(3)

  // Its place is free again when it ends.
  claims.find(Boolean)?.()
  const next = await claimInstance(address, { kind: 'open-file', path: '/a.qz' }, () => {})
  expect(next).toBeDefined()
  next?.()
})
