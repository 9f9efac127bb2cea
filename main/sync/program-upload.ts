import { setTimeout as wait } from 'node:timers/promises'
import type { Request, Response } from 'express'
import { createLane } from '../../bridge/lanes'
import { UPLOAD_TYPE, type UploadAnswer, type UploadQuery } from '../../bridge/phones/requests'
import type { FileProgress } from '../../bridge/records'
import { describe, inWords, type Said, say } from '../../bridge/say'
import { isQZFile } from '../opened-files'
import { loadPackage } from '../programs/package-reader'
import { getEditorWindow, pushToEditor } from '../windows/current-editor'
import { hasOpenScreens } from '../windows/screens'
import { judgePassword } from './password'
import { Refusal, withSentFile } from './sent-file'
import { keepPace } from './thin-out'
import { languageOf } from './upload-page'
import { isFromOwnPage } from './visitors'

/** However many files are sent, the editor has to draw each programme. */
const keepsPace = keepPace({ burst: 3, everyMs: 3000 })
const MOST_WAITING = 3
let waiting = 0
const inLine = createLane(1)

/** Takes a programme file from a phone and opens it in the editor. */
export async function receiveProgram(request: Request, response: Response): Promise<void> {
  try {
    const fileName = await checkRequest(request)
    if (waiting >= MOST_WAITING) throw new Refusal(503, say('sent-too-many'))
    const slideCount = await withSentFile(request, fileName, (path) =>
      inTurn(() => openInEditor(path, fileName)),
    )
    answer(response, 200, { success: true, message: '流程单已加载', slideCount })
  } catch (error) {
    if (request.destroyed && !request.complete) return
    if (!(error instanceof Refusal)) throw error
    answer(response, error.status, { error: inWords(error.told.said, languageOf(request)) })
  }
}

async function inTurn<Result>(open: () => Promise<Result>): Promise<Result> {
  waiting++
  const opened = inLine(async () => {
    while (!keepsPace()) await wait(500, null, { ref: false })
    return open()
  })
  return opened.finally(() => waiting--)
}

const answer = (response: Response, status: number, body: UploadAnswer) =>
  void response.status(status).json(body)

async function checkRequest(request: Request): Promise<string> {
  const { filename = '', password = '' }: Partial<Record<keyof UploadQuery, unknown>> = request.query
  // A page of another place could send a file in the name of whoever looks at it, but neither from here nor as this type.
  const isFromBrowser = request.headers.origin !== undefined
  if (isFromBrowser && !(isFromOwnPage(request) && request.is(UPLOAD_TYPE)))
    throw new Refusal(403, say('sent-from-elsewhere'))
  const { socket } = request
  const verdict = await judgePassword(password, socket.remoteAddress, () => !socket.destroyed)
  if (verdict === 'wrong') throw new Refusal(401, say('sent-with-wrong-password'))
  if (verdict === 'later') throw new Refusal(429, say('too-many-tries'))
  if (typeof filename !== 'string' || !isQZFile(filename)) throw new Refusal(400, say('sent-no-program'))
  return filename
}

async function openInEditor(path: string, sentAs: string): Promise<number> {
  // A damaged picture doesn't keep the rest from opening. Whoever opens it hears of that, and nobody before.
  const damage: Said[] = []
  const noteDamage = ({ stage, message, said }: FileProgress) => {
    if (stage === 'error') damage.push({ message, said })
  }
  const program = await loadPackage(path, noteDamage, 'brought').catch((error) => {
    console.error('[Sync] Upload processing failed:', error)
    throw new Refusal(500, say('sent-not-opened', { reason: describe(error) }))
  })
  // What isn't on this computer is looked for then, too. Without a path: the file goes now, and the first save has to ask
  // for a place.
  pushToEditor('onFileOpened', { program, filePath: null, sentAs, damage: [...damage] })
  // While people watch it waits there, and nobody takes the keyboard from whoever turns the pages.
  if (!hasOpenScreens()) {
    const editor = getEditorWindow()
    if (editor?.isMinimized()) editor.restore()
    editor?.focus()
  }
  return program.program.length
}
