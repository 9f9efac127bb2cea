/*
 * Checks which addresses `openExternal` passes on, reading them back from a record file rather
 * than starting programs.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { openExternal } from './open'

const folder = mkdtempSync(join(tmpdir(), 'selvane-open-'))
const record = join(folder, 'opened')
vi.stubEnv('SELVANE_OPENED', record)
afterAll(() => rmSync(folder, { recursive: true }))

test('only addresses that start no program are handed to the system', async () => {
  const addresses = ['https://example.org/a', 'mailto:office@example.org', 'ms-settings:defaultapps']
  for (const address of addresses) await openExternal(address)
  for (const address of ['file:///usr/bin/true', 'ms-msdt:/id', 'javascript:alert(1)']) {
    await expect(openExternal(address)).rejects.toThrow('not opened')
  }
  // Equality also proves that the refused addresses left no line. What is recorded is the parsed
  // `href`, so the samples are written as `URL` would print them.
  expect(readFileSync(record, 'utf8').split('\n').filter(Boolean)).toEqual(addresses)
})
