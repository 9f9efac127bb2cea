import { appendFileSync, existsSync, readFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { settings } from '../settings'

const PATIENCE_MS = 15_000

export interface GivenAnswer {
  readonly canceled?: boolean
  readonly filePaths?: readonly string[]
  readonly filePath?: string
  readonly response?: number
}

/**
 * For tests. SELVANE_DIALOGS names a file with one JSON text a line, each the answer to one dialog in order:
 * {"filePaths":["/a.qz"]}, {"filePath":"/b.qz"}, {"response":0} or {"canceled":true}.
 * Lines can be added at any time; a dialog without an answer stays "open" until its line comes.
 * What was asked is written to `<file>.asked`, also one JSON text a line.
 * Undefined when people answer the dialogs themselves.
 */
export async function takeGivenAnswer(asked: object): Promise<GivenAnswer | undefined> {
  const file = settings.dialogAnswers
  if (!file) return undefined
  // Counted in the file, so that a restarted program goes on where it was.
  const position = readLines(`${file}.asked`).length
  appendFileSync(`${file}.asked`, `${JSON.stringify(asked)}\n`)
  const deadline = Date.now() + PATIENCE_MS
  while (Date.now() < deadline) {
    const line = readLines(file)[position]
    if (line !== undefined) return JSON.parse(line)
    await wait(50)
  }
  console.warn(`Nobody answered the dialog ${JSON.stringify(asked)}: it counts as cancelled.`)
  return { canceled: true }
}

function readLines(path: string): string[] {
  return existsSync(path)
    ? readFileSync(path, 'utf8')
        .split('\n')
        .filter((line) => line.trim())
    : []
}
