// npm run bench [-- import start …]: the program beside the tool or the limit it is measured by, in one run.
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { importSource, projectRoot, runScript, setUp } from './setup.mjs'

await runScript(async () => {
  await setUp()
  const folder = join(projectRoot, 'scripts/bench')
  const wanted = process.argv.slice(2)
  const files = readdirSync(folder)
    .filter((name) => name.endsWith('.bench.ts'))
    .filter((name) => wanted.length === 0 || wanted.some((word) => name.startsWith(word)))

  const rows = []
  for (const file of files) {
    console.log(`[bench] ${file.replace('.bench.ts', '')}`)
    for (const measure of Object.values(await importSource(join(folder, file)))) {
      if (typeof measure !== 'function') continue
      // One that breaks off leaves the others their figures.
      await measure().then(
        (measured) => rows.push(...measured),
        (error) => {
          console.error(error)
          process.exitCode = 1
        },
      )
    }
  }
  console.table(Object.fromEntries(rows.map(({ what, ...figures }) => [what, figures])))
})
