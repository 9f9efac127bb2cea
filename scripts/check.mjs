// npm run check [-- FILE …]: types, style and the tests that a change touches, in seconds and without a browser.
// With files, those tests are played instead, whatever they open.
import { spawnSync } from 'node:child_process'
import { projectRoot, runScript, setUpSources } from './setup.mjs'
import { checkTypesAndStyle, runTool } from './tools.mjs'

/**
 * Whoever sits at the desk wants to see what never comes, and a phone looks for its computer every five seconds. `npm test`
 * waits longer, for machines that are slow or busy.
 */
const PATIENCE_SECONDS = process.env.SELVANE_PATIENCE ?? '10'

await runScript(async () => {
  await setUpSources()
  const files = process.argv.slice(2)
  const chosen =
    files.length > 0
      ? files
      : ['--project', 'unit', '--exclude', '**/*.browser.test.ts', '--changed', lastShared()]
  const isSound = await checkTypesAndStyle()
  const ran = await runTool('test run', 'vitest', ['run', '--passWithNoTests', ...chosen], {
    SELVANE_PATIENCE: PATIENCE_SECONDS,
  })
  if (!ran)
    console.error(
      `[check] tests waited ${PATIENCE_SECONDS} s at most. Should this computer need longer: SELVANE_PATIENCE=60 npm run check`,
    )
  process.exitCode = isSound && ran ? 0 : 1
})

/** The last commit that others have as well: what came after it is the change. */
function lastShared() {
  for (const other of ['@{upstream}', 'origin/HEAD', 'refs/heads/main']) {
    const { status, stdout } = spawnSync('git', ['merge-base', 'HEAD', other], {
      cwd: projectRoot,
      encoding: 'utf8',
    })
    if (status === 0) return stdout.trim()
  }
  return 'HEAD'
}
