import { readdirSync, readFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'

/** As Linux counts the time of processes. */
const TICKS_PER_SECOND = 100

/** What a process and all that it has started work during this time: 1 is one core that never rests. */
export async function shareOfCore(processId: number, ms: number): Promise<number> {
  const before = workedSeconds(processId)
  await wait(ms)
  return ((workedSeconds(processId) - before) * 1000) / ms
}

function workedSeconds(processId: number): number {
  const processes = readdirSync('/proc').flatMap((id) => {
    try {
      // The name stands in brackets, and may hold blanks.
      const fields = readFileSync(`/proc/${id}/stat`, 'utf8').split(') ').pop()!.split(' ')
      return [{ id, parent: fields[1], ticks: Number(fields[11]) + Number(fields[12]) }]
    } catch {
      return []
    }
  })
  const ours = new Set([String(processId)])
  // Numbers begin anew after the highest, so a child may stand before its parent.
  for (let known = 0; known < ours.size; ) {
    known = ours.size
    for (const { id, parent } of processes) if (ours.has(parent)) ours.add(id)
  }
  return processes.reduce((sum, { id, ticks }) => sum + (ours.has(id) ? ticks : 0), 0) / TICKS_PER_SECOND
}
