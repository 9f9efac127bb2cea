/*
 * Checks two results of the set-up helpers: the build puts production React into the renderer's
 * assets, and importing a source through Vite leaves `NODE_ENV` as it was.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
// @ts-expect-error: it runs before any package is there, so it is plain JavaScript
import { buildProgram, closeSources, importSource, projectRoot } from './setup.mjs'

test('the built pages hold the quick version of React', async () => {
  await buildProgram()
  const folder = join(projectRoot, 'dist/renderer/assets')
  const scripts = readdirSync(folder).filter((name) => name.endsWith('.js'))
  const withText = (text: string) =>
    scripts.filter((name) => readFileSync(join(folder, name), 'utf8').includes(text))
  // Without this line, a folder with no scripts in it would pass the next check too.
  expect(withText('Minified React error')).not.toEqual([])
  expect(withText('Download the React DevTools')).toEqual([])
})

test('reading a source of the project makes no development run of what starts after it', async () => {
  // Vitest sets a value of its own; unset is the case where restoring has to delete, since
  // assigning undefined would store the text "undefined".
  vi.stubEnv('NODE_ENV', undefined)
  await importSource(join(projectRoot, 'bridge/resource-paths.ts'))
  expect(process.env.NODE_ENV).toBeUndefined()
  await closeSources()
  vi.unstubAllEnvs()
})
