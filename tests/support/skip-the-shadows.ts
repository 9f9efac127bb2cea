import { afterEach, beforeEach } from 'vitest'
import { Selvane } from './selvane'

// The stories of a file go on with one program. When one breaks, those after it find the program somewhere else, and
// each would wait for a minute and tell of the same fault again.
let broken: string | undefined

beforeEach(({ skip }) => {
  if (broken && Selvane.running.size > 0) skip(`can't begin, since this broke: ${broken}`)
})

afterEach(({ task }) => {
  if (task.result?.state === 'fail') broken ??= task.name
})
