import { spawn } from 'node:child_process'

/**
 * Reads nothing as long as this program lives. A line says that the group has ended before it; the end of the input,
 * that the program has gone without a word. What is left then may have three seconds to end in order.
 */
const guard = `
read -r ended && exit
for pause in $1; do
  kill -s 0 -- "-$0" || exit
  sleep 0.5
done
kill -s KILL -- "-$0"
`

/**
 * Sees to it that a process and its helpers don't outlive this program, even if it is killed. It has to be started as
 * `detached`, which makes it the first of a group. Call the answer when it has ended.
 */
export function endWithUs(processId: number, isAtOnce = false): () => void {
  // There are no such groups on Windows.
  if (process.platform === 'win32') return () => {}
  // Whatever ends our own group mustn't end the guard.
  const pauses = isAtOnce ? '' : '1 2 3 4 5 6'
  const child = spawn('sh', ['-c', guard, String(processId), pauses], {
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  // It is only the last resort.
  for (const part of [child, child.stdin]) part.on('error', () => {})
  child.unref()
  return () => child.stdin.end('\n')
}
