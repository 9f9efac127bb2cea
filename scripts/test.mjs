// npm test: sets up what is missing, checks types and style, runs every test and ends with one line of figures.
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { projectRoot, runScript, setUpSources } from './setup.mjs'
import { checkTypesAndStyle, runTool } from './tools.mjs'

const results = join(projectRoot, 'node_modules', '.selvane', 'test-results.json')

await runScript(async () => {
  const missingPackages = await setUpSources()
  if (missingPackages.includes('chromium'))
    throw new Error('the tests open real windows, which need Chromium')
  const filters = process.argv.slice(2)
  rmSync(results, { force: true })
  const sound = filters.length > 0 || (await checkTypesAndStyle())
  const ran = await runTool('test run', 'vitest', [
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
