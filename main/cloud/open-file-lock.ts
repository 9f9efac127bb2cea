import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { ask, isAccepted } from '../../bridge/platform/ask'
import { files } from '../../bridge/platform/files'
import type { CloudFileSession } from '../../bridge/records'
import { inTurn, replaceSafely } from '../files/replace-safely'
import { getUserDataPath } from '../own-folders'
import { getOpenProgram } from '../unsaved/open-program'
import { findLeftWork } from '../unsaved/unsaved-work'
import { getAccessToken } from './auth'
import { inNameOf } from './platform-request'

/** Nobody waits longer for a platform that doesn't answer: the lock lapses by itself. */
const PATIENCE_MS = 2000

type HeldFile = Pick<CloudFileSession, 'spaceId' | 'fileId'>

/** Names the file that is locked here. After a power cut only the next start can give it back. */
const notePath = () => join(getUserDataPath(), 'locked-cloud-file.json')
/** undefined until this run has said something about it */
let noted: string | null | undefined

/** The editor tells of every change of its programme, which is rarely one of the file. */
export function noteHeldFile(file: HeldFile | null): void {
  const text = file && JSON.stringify({ spaceId: file.spaceId, fileId: file.fileId })
  if (text === noted) return
  noted = text
  const write = text
    ? replaceSafely(notePath(), (note) => note.writeFile(text))
    : inTurn(notePath(), () => rm(notePath(), { force: true }))
  write.catch((error) => console.warn('[auth] the file’s lock could not be noted:', error))
}

/** Before the sign-in or the program ends, after which nobody could do it any more. */
export async function giveLockBack(): Promise<void> {
  const openFile = getOpenProgram()?.cloudFile
  if (!openFile) return
  const isFree = release(openFile).then((wasReleased) => wasReleased && noteHeldFile(null))
  await Promise.race([isFree, wait(PATIENCE_MS)]).catch(tellFailure)
}

/**
 * At the start, for a run that was cut off. A file whose unsaved work is about to be offered stays locked until that is
 * answered.
 */
export async function giveLeftLockBack(): Promise<void> {
  const text = await readFile(notePath(), 'utf8').catch(() => null)
  if (text === null) return
  noteHeldFile(null)
  try {
    const left: HeldFile = JSON.parse(text)
    const work = await findLeftWork()
    const isOpenAgain = () => getOpenProgram()?.cloudFile?.fileId === left.fileId
    if (work?.copy.cloudFile?.fileId !== left.fileId && !isOpenAgain()) await release(left)
  } catch (error) {
    tellFailure(error)
  }
}

async function release({ spaceId, fileId }: HeldFile): Promise<boolean> {
  const token = await getAccessToken()
  return token !== null && isAccepted(ask(inNameOf(token), files.releaseLock, { spaceId, fileId }))
}

const tellFailure = (error: unknown) => console.warn('[auth] the file’s lock could not be given back:', error)
