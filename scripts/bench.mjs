// npm run bench [-- import start …]: the app beside the tool or the limit it is measured by, all parts or those named.
// With --short everything is measured once and on little: the tests see with it that nothing has broken.
import { fork } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { importSource, projectRoot, runScript, setUp } from './setup.mjs'

const folder = join(projectRoot, 'scripts/bench')
const ENDING = '.bench.ts'

await runScript(() => (process.send ? measure(process.argv[2]) : measureAll(process.argv.slice(2))))

async function measureAll(words) {
  const wanted = words.filter((word) => word !== '--short')
  const env = { ...process.env, ...(words.includes('--short') && { SELVANE_SHORT_BENCH: '1' }) }
  const parts = readdirSync(folder)
    .filter((file) => file.endsWith(ENDING))
    .map((file) => file.slice(0, -ENDING.length))
  const unknown = wanted.find((word) => !parts.some((name) => name.startsWith(word)))
  if (unknown) throw new Error(`there is no measure "${unknown}", but these: ${parts.join(', ')}`)
  const names = parts.filter((name) => wanted.length === 0 || wanted.some((word) => name.startsWith(word)))

  await setUp()
  const rows = []
  for (const name of names) {
    console.log(`[bench] ${name}`)
    // Each in a process of its own: one that breaks off, or takes the program's parts down, leaves the others whole.
    const measuring = fork(fileURLToPath(import.meta.url), [name], { env })
    measuring.on('message', (row) => rows.push(row))
    const code = await new Promise((resolve) => measuring.on('exit', resolve))
    if (code === 0) continue
    console.error(`[bench] ${name} broke off`)
    process.exitCode = 1
  }
  console.table(Object.fromEntries(rows.map(({ what, ...figures }) => [what, figures])))
}

/** Tells each row to the process that has asked. */
async function measure(name) {
  for (const one of Object.values(await importSource(join(folder, name + ENDING)))) {
    if (typeof one !== 'function') continue
    await one().then(
      (rows) => {
        for (const row of rows) process.send(row)
      },
      (error) => {
        console.error(error)
        process.exitCode = 1
      },
    )
  }
  process.disconnect()
}
