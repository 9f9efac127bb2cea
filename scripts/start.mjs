// npm start [-- programme.qz]: sets up what is missing, then opens the program.
import { runBuilt, runScript, setUp } from './setup.mjs'

await runScript(async () => {
  await setUp()
  runBuilt('main/app.js')
})
