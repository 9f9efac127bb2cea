/*
 * Runs the command scripts as separate processes, the way a user would from a shell, and judges
 * them by exit code and printed text. The last test goes further: it packs a release, unpacks it
 * and starts the program from there. What that test makes lies in one temporary folder, which is
 * removed at the end.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync } from 'node:fs'
import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Selvane, VERSION } from './support/selvane'

const root = fileURLToPath(new URL('..', import.meta.url))
let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-commands-'))
})
afterAll(() => rm(folder, { recursive: true, force: true }))

/** Runs one of the commands that the README offers, and answers what it printed. */
async function run(script: string, args: string[], environment = {}): Promise<string> {
  // Uses the same Node that runs the tests, whatever else is on the path.
  const child = spawn(process.execPath, [join(root, 'scripts', script), ...args], {
    cwd: root,
    env: { ...process.env, ...environment },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  // Both streams are read while waiting for the exit. A child that fills an unread pipe would
  // stall and never end.
  const [printed, complaints, [code]] = await Promise.all([
    text(child.stdout),
    text(child.stderr),
    once(child, 'exit'),
  ])
  expect(code, `${printed}\n${complaints}`).toBe(0)
  return printed
}

/**
 * Read while the tests are being collected, so a new file such as x.bench.ts gets its own test,
 * named x, without a change here.
 */
const measures = readdirSync(join(root, 'scripts/bench'))
  .filter((name) => name.endsWith('.bench.ts'))
  .map((name) => name.replace('.bench.ts', ''))

test.each(measures)('the measures of “%s” still measure', async (name) => {
  expect(await run('bench.mjs', [name, '--short'])).toMatch(/│ ours +│ yardstick/)
})

test('the torture game plays a round, and tells what it played', async () => {
  expect(await run('torture.mjs', ['0', '8'])).toMatch(/1 disasters\n\[torture\] nothing was lost/)
})

test('a packed release starts where nothing but it is installed', async () => {
  const out = join(folder, 'release')
  await run('release.mjs', [], { SELVANE_RELEASE_KEY: join(folder, 'key.pem'), SELVANE_RELEASE_FOLDER: out })
  const archive = (await readdir(out)).find((name) => name.endsWith('.tar.gz'))!
  await once(spawn('tar', ['-xzf', join(out, archive), '-C', folder]), 'exit')
  const copy = join(folder, 'selvane/versions', VERSION, 'dist/main/app.js')
  // The copy lies outside the repository, so a module that was left out of the package can't be
  // found in the repository's node_modules by looking upwards.
  const program = await Selvane.start({ program: copy })
  try {
    await (await program.editor()).getByRole('button', { name: '登录' }).waitFor()
  } finally {
    // Ends the program even if the button never comes, before the folder that it runs from is
    // removed.
    await program.dispose()
  }
})
