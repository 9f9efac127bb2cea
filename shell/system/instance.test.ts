/*
 * Exercises `claimInstance` and `instanceAddress` with real sockets in a temporary folder. Several
 * claims run inside one process, each with its own server or connection, so they meet as separate
 * launches would. The first and last tests share one address, so each has to give its place up
 * before it ends.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { claimInstance, type InstanceMessage, instanceAddress } from './instance'

const folder = mkdtempSync(join(tmpdir(), 'instance-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('of several launches at once, after an instance was killed, exactly one runs and hears the others', async () => {
  const address = instanceAddress(folder)
  // SIGKILL leaves Node no time to remove the socket file, so the address exists though nobody
  // answers there.
  const killed = `require('net').createServer().listen(${JSON.stringify(address)}, () => process.kill(process.pid, 'SIGKILL'))`
  spawnSync(process.execPath, ['-e', killed])
  expect(existsSync(address)).toBe(true)

  const heard: InstanceMessage[] = []
  const claims = await Promise.all(
    ['a', 'b', 'c', 'd'].map((name) =>
      claimInstance(address, { kind: 'launch', args: [name], workingDirectory: folder }, (message) => {
        heard.push(message)
        return true
      }),
    ),
  )
  expect(claims.filter(Boolean)).toHaveLength(1)
  // One claim listens; each of the other three gets "taken" for its message and resolves to
  // undefined.
  expect(heard).toHaveLength(3)

  // Its place is free again when it ends.
  claims.find(Boolean)?.()
  const next = await claimInstance(address, { kind: 'open-file', path: '/a.qz' }, () => true)
  expect(next).toBeDefined()
  next?.()
})

test('a long data folder gets an address that the system allows, where nobody else can write', () => {
  vi.stubEnv('TMPDIR', folder)
  // With 100 letters the path exceeds the 100 bytes allowed, so the address moves to a private
  // folder under the stubbed TMPDIR.
  const address = instanceAddress(join(folder, 'a'.repeat(100)))
  vi.unstubAllEnvs()
  expect(address.length).toBeLessThan(100)
  expect(statSync(dirname(address)).mode & 0o777).toBe(0o700)
})

test('a launch that meets an instance in its last moments waits and takes its place', async () => {
  const address = instanceAddress(folder)
  const message: InstanceMessage = { kind: 'open-file', path: '/a.qz' }
  let wasAsked = () => {}
  const asked = new Promise<void>((resolve) => {
    wasAsked = resolve
  })
  const release = await claimInstance(address, message, () => {
    wasAsked()
    return false
  })
  const next = claimInstance(address, message, () => true)
  // Releasing earlier could let the second claim find the place free, without ever being told
  // "ending" and trying again.
  await asked
  release?.()
  const releaseNext = await next
  expect(releaseNext).toBeDefined()
  releaseNext?.()
})
