// npm test: sets up what is missing, checks types and style, runs every test and ends with one line of figures.
import { spawn } from 'node:child_process'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { projectRoot, runScript, setUp } from './setup.mjs'

const bin = (name) => join(projectRoot, 'node_modules', '.bin', name)
const results = join(projectRoot, 'node_modules', '.selvane', 'test-results.json')

function check(name, command, args) {
  return new Promise((resolve) => {
    const child = spawn(command, args, {
      cwd: projectRoot,
      stdio: 'inherit',
      shell: process.platform === 'win32',
    })
    child.on('error', () => resolve(false))
    child.on('exit', (code) => {
      if (code !== 0) console.error(`[test] ${name} failed`)
      resolve(code === 0)
    })
  })
}

await runScript(async () => {
  const missingPackages = await setUp()
  if (missingPackages.includes('chromium'))
    throw new Error('the tests open real windows, which need Chromium')
  const filters = process.argv.slice(2)
  rmSync(results, { force: true })
  const sound =
    filters.length > 0 ||
    (
      await Promise.all([
        check('type check of the programs', bin('tsc'), ['-p', 'tsconfig.node.json']),
        check('type check of the pages', bin('tsc'), ['-p', 'tsconfig.pages.json']),
        check('type check of the tests', bin('tsc'), ['-p', 'tsconfig.tests.json']),
        check('lint', bin('biome'), ['check', '.']),
      ])
    ).every(Boolean)
  const ran = await check('test run', bin('vitest'), [
    'run',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${results}`,
    ...filters,
  ])

  const {
    numPassedTests: passed = 0,
    numFailedTests: failed = 0,
    numPendingTests: skipped = 0,
  } = existsSync(results) ? JSON.parse(readFileSync(results, 'utf8')) : {}
  // A broken type, a lint error or a test file that couldn't load is a failure too, though no test counts it.
  const otherFailures = (sound ? 0 : 1) + (!ran && failed === 0 ? 1 : 0)
  const notPlayed = skipped > 0 ? `, ${skipped} not played` : ''
  console.log(`${passed} passed, ${failed + otherFailures} failed${notPlayed}`)
  process.exitCode = sound && ran ? 0 : 1
})
