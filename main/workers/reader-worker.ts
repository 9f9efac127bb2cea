// The process that reads whatever comes from elsewhere. It may be ended at any moment.
import { describe } from '../../bridge/say'
import { explainFileError } from '../files/file-errors'
import { ToolFailure } from '../programs/import/tool-failure'
import type { Question, Reply } from '../reader/readers'
import { tasks } from '../reader/tasks'

/** Fresh, it takes a third of it. */
const LARGE_BYTES = 200 * 1024 * 1024

const reply = (message: Reply) => void process.send?.(message)

process.on('message', async ({ id, name, query }: Question) => {
  const perform = tasks[name] as (query: unknown, report: (progress: unknown) => void) => unknown
  try {
    const answer = await perform(query, (progress) => reply({ id, progress }))
    reply({ id, answer, isLarge: process.memoryUsage.rss() > LARGE_BYTES })
  } catch (error) {
    reply({ id, error: explain(error) })
  }
})
process.once('disconnect', () => process.exit())

function explain(error: unknown) {
  if (!(error instanceof ToolFailure)) return describe(explainFileError(error))
  // What the tool has said helps only those who read the log.
  console.error('[reader]', error)
  return error.reason
}
