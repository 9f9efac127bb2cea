// npm start [-- programme.qz]: sets up what is missing, then opens the program.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { projectRoot, runScript, setUp } from './setup.mjs'

await runScript(async () => {
  await setUp()
  const program = spawn(process.execPath, [join(projectRoot, 'dist/main/app.js'), ...process.argv.slice(2)], {
    cwd: process.env.INIT_CWD ?? process.cwd(),
    stdio: 'inherit',
  })
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => program.kill(signal))
  // A signal to npm ends npm and its shell, and never gets here.
  const npmShell = process.ppid
  setInterval(() => process.ppid !== npmShell && program.kill(), 500).unref()
  program.on('exit', (code) => {
    process.exitCode = code ?? 1
  })
})
