import { appendFileSync, closeSync, existsSync, openSync, readFileSync, writeSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { createLane } from '../../bridge/lanes'
import { settings } from '../settings'

/** Long enough for whatever a test does on a busy machine while the dialog is open. */
const PATIENCE_MS = 60_000

interface GivenAnswer {
  readonly canceled?: boolean
  readonly filePaths?: readonly string[]
  readonly filePath?: string
  readonly response?: number
}

/** Dialogs get their answers in the order in which they were opened. */
const inLine = createLane(1)

/**
 * For tests. SELVANE_DIALOGS names a file with one JSON text a line, each the answer to one dialog in order:
 * {"filePaths":["/a.qz"]}, {"filePath":"/b.qz"}, {"response":0} or {"canceled":true}.
 * The file can be added to or written anew at any time; a dialog without an answer stays "open" until its line comes.
 * What was asked is written to `<file>.asked`, also one JSON text a line.
 * Undefined when people answer the dialogs themselves.
 */
export async function takeGivenAnswer(asked: object): Promise<GivenAnswer | undefined> {
  const file = settings.dialogAnswers
  if (!file) return undefined
  const question = JSON.stringify(asked)
  appendFileSync(`${file}.asked`, `${question}\n`)
  return inLine(() => waitForAnswer(file, question))
}

async function waitForAnswer(file: string, question: string): Promise<GivenAnswer> {
  const deadline = Date.now() + PATIENCE_MS
  while (Date.now() < deadline) {
    const answer = takeFirstLine(file)
    if (answer) return answer
    await wait(50)
  }
  console.warn(`${file} has no answer to the dialog ${question}: it counts as cancelled.`)
  return { canceled: true }
}

/**
 * A used line is blanked out where it stands: a restarted program goes on behind it, and whoever adds a line at the
 * same moment loses nothing. What can't be read may be half written, so it stays.
 */
function takeFirstLine(file: string): GivenAnswer | undefined {
  if (!existsSync(file)) return undefined
  const text = readFileSync(file, 'utf8')
  const line = text.split('\n').find((line) => line.trim())
  if (line === undefined) return undefined
  let answer: GivenAnswer
  try {
    answer = JSON.parse(line)
  } catch {
    return undefined
  }
  const place = Buffer.byteLength(text.slice(0, text.indexOf(line)))
  const descriptor = openSync(file, 'r+')
  writeSync(descriptor, Buffer.alloc(Buffer.byteLength(line), ' '), 0, undefined, place)
  closeSync(descriptor)
  return answer
}
