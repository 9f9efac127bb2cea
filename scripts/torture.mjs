// npm run torture [-- MINUTES [SEED]]: plays broken and hostile files, kills and crashes against the running program.
import { join } from 'node:path'
import { importSource, projectRoot, runScript, setUp } from './setup.mjs'

await runScript(async () => {
  await setUp()
  const [minutes = '10', seed = String(Date.now() % 1_000_000)] = process.argv.slice(2)
  const { torture } = await importSource(join(projectRoot, 'scripts/torture/torture.ts'))
  const wasWell = await torture(Number(minutes), Number(seed))
  if (!wasWell) process.exitCode = 1
})
