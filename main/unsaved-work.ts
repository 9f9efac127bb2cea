import { existsSync, renameSync } from 'node:fs'
import { readFile, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { LeftWork, WorkingCopy } from '../bridge/records'
import { explainFileError } from './files/file-errors'
import { inTurn, replaceSafely } from './files/replace-safely'
import { getUserDataPath } from './resources/resource-paths'
import { pushToEditor } from './windows/current-editor'

/** Often enough for whoever types, and seldom enough for a slow disk. */
const PAUSE_MS = 3000

const currentPath = () => join(getUserDataPath(), 'unsaved-work.json')
const leftPath = () => join(getUserDataPath(), 'unsaved-work.left.json')

let latest: WorkingCopy | undefined
let timer: NodeJS.Timeout | undefined
let isOnDisk = false
/** A full disk fails again every few seconds; said once, the operator can do something about it. */
let isFailureTold = false

/**
 * Keeps on the disk what the operator hasn't saved yet, so that it survives the program and the power. What is saved
 * needs no second copy.
 */
export function keepUnsavedWork(copy: WorkingCopy): void {
  latest = copy
  if (copy.isDirty) timer ??= setTimeout(writeUnsavedWork, PAUSE_MS)
  else if (timer || isOnDisk) void writeUnsavedWork()
}

/** For the end of the program, which can't wait for the pause. */
export async function writeUnsavedWork(): Promise<void> {
  clearTimeout(timer)
  timer = undefined
  const copy = latest
  latest = undefined
  if (!copy) return
  isOnDisk = copy.isDirty
  try {
    if (copy.isDirty) await replaceSafely(currentPath(), (file) => file.writeFile(JSON.stringify(copy)))
    else await inTurn(currentPath(), () => rm(currentPath(), { force: true }))
    isFailureTold = false
  } catch (error) {
    console.error('未保存内容的备份失败:', error)
    if (!isFailureTold) tellOfFailure(error)
  }
}

function tellOfFailure(error: unknown): void {
  const message = `未保存的内容无法备份，请尽快保存: ${explainFileError(error).message}`
  isFailureTold = pushToEditor('onSaveProgress', { stage: 'error', percent: 0, message })
}

/** At the start, before this run has work of its own: what lies there belongs to an earlier one. */
export function setLeftWorkAside(): void {
  try {
    if (existsSync(currentPath())) renameSync(currentPath(), leftPath())
  } catch (error) {
    console.error('未保存内容的备份失败:', error)
  }
}

/** What an earlier run had to leave unsaved. It stays until the operator has decided. */
export async function findLeftWork(): Promise<LeftWork | null> {
  try {
    const { mtimeMs } = await stat(leftPath())
    return { copy: JSON.parse(await readFile(leftPath(), 'utf8')), savedAt: mtimeMs }
  } catch {
    return null
  }
}

/** Taken back, it is this run's unsaved work from now on. */
export async function settleLeftWork(isTaken: boolean): Promise<void> {
  isOnDisk ||= isTaken
  if (isTaken) await rename(leftPath(), currentPath())
  else await rm(leftPath(), { force: true })
}
