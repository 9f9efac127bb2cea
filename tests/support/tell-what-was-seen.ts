import { afterEach } from 'vitest'
import { Selvane } from './selvane'

// Where a story fails far away, its text output is all that anybody gets to see.
afterEach(async ({ task }) => {
  if (task.result?.state !== 'fail') return
  for (const program of Selvane.running) {
    console.log(`${task.name}: the editor showed\n${await program.describeEditor()}`)
    console.log(`${task.name}: the program said\n${program.log.slice(-3000)}`)
  }
})
