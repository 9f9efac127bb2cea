import { existsSync, renameSync } from 'node:fs'
import { readFile, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { LeftWork, RecoveredCopy, SermonSavePayload, WorkingCopy } from '../bridge/records'
import { say } from '../bridge/say'
import { explainFileError } from './files/file-errors'
import { inTurn, writeBeside } from './files/replace-safely'
import { getUserDataPath } from './own-folders'
import { findSetAside, forgetSetAside } from './set-aside'
import { pushToEditor } from './windows/current-editor'
import { hasOpenScreens } from './windows/output-windows'
import { getRunningCountdowns, noteWidgetState } from './windows/running-countdowns'
import { readScreensOnAir, reopenScreens, type ScreensOnAir } from './windows/screens-on-air'

/** Nobody misses more than the last second. */
const PAUSE_MS = 400
const EDITOR_PAUSE_MS = 1500
/** A slow disk is left alone for several times as long as a copy took it. */
const REST = 4

type LeftOnDisk = RecoveredCopy & { readonly screens?: ScreensOnAir }

const currentPath = () => join(getUserDataPath(), 'unsaved-work.json')
const leftPath = () => join(getUserDataPath(), 'unsaved-work.left.json')

let latest: WorkingCopy | undefined
/** what the page told last, saved or not */
let told: WorkingCopy | undefined
/** what the sermon window holds, and no programme yet */
let sermons: readonly SermonSavePayload[] = []
let timer: NodeJS.Timeout | undefined
let screensTimer: NodeJS.Timeout | undefined
let isOnDisk = false
let lastWriteMs = 0
/** A full disk fails again every few seconds; said once, the operator can do something about it. */
let isFailureTold = false

const isUnsaved = ({ isDirty, hasLooseWords }: WorkingCopy) => isDirty || hasLooseWords === true
/** When the program dies in the middle of a service, the saved one has to go on, too. */
const isNeeded = (copy: WorkingCopy) =>
  isUnsaved(copy) || (hasOpenScreens() && copy.document.program.length > 0)
const withSermons = (copy: WorkingCopy): WorkingCopy =>
  sermons.length > 0 ? { ...copy, sermons, isDirty: true } : copy

/**
 * Keeps on the disk what the operator hasn't saved yet, so that it survives the program and the power. What is saved
 * needs no second copy.
 */
export function keepUnsavedWork(copy: WorkingCopy): void {
  told = copy
  latest = withSermons(copy)
  if (isNeeded(latest)) timer ??= setTimeout(writeUnsavedWork, Math.max(PAUSE_MS, REST * lastWriteMs))
  else if (timer || isOnDisk) void writeUnsavedWork()
}

/** For a programme that makes room for one that may never be kept: no later call brings its newest words to the disk. */
export function keepLastWords(copy: WorkingCopy): void {
  keepUnsavedWork(copy)
  void writeUnsavedWork()
}

/**
 * After a change of what the screens show, which needs no change of the programme. Where there is one, the editor tells
 * of it within this time, and both are kept together.
 */
export function keepScreensOnAir(): void {
  clearTimeout(screensTimer)
  screensTimer = setTimeout(() => told && keepUnsavedWork(told), EDITOR_PAUSE_MS).unref()
}

/** The sermon window writes into a programme: its words lie beside it until they are in their item. */
export function keepUnsavedSermons(unsaved: readonly SermonSavePayload[]): void {
  if (unsaved.length === 0 && sermons.length === 0) return
  sermons = unsaved
  if (told) keepUnsavedWork(told)
}

/** For the end of the program, which can't wait for the pause. The screens have closed by then, and stay closed. */
export function leaveUnsavedWork(): Promise<void> {
  if (told && isOnDisk) latest = withSermons(told)
  return writeUnsavedWork()
}

async function writeUnsavedWork(): Promise<void> {
  clearTimeout(timer)
  timer = undefined
  const copy = latest
  latest = undefined
  if (!copy) return
  isOnDisk = isNeeded(copy)
  const screens = readScreensOnAir()
  const left: LeftOnDisk = { ...copy, screens, countdowns: screens ? getRunningCountdowns() : [] }
  const startedAt = performance.now()
  try {
    await inTurn(currentPath(), isOnDisk ? () => writeCopy(left) : removeCopy)
    lastWriteMs = performance.now() - startedAt
    isFailureTold = false
  } catch (error) {
    console.error('未保存内容的备份失败:', error)
    if (!isFailureTold && isUnsaved(copy)) tellOfFailure(error)
  }
}

const removeCopy = () => rm(currentPath(), { force: true })

async function writeCopy(left: LeftOnDisk): Promise<void> {
  const write = () => writeBeside(currentPath(), (file) => file.writeFile(JSON.stringify(left)))
  try {
    await write()
  } catch (error) {
    if (isUnsaved(left)) throw error
    // A full disk has no room for two copies. What is saved by now may lose the older one first, which would take the
    // place of the file's content after a crash.
    await removeCopy()
    await write()
  }
}

function tellOfFailure(error: unknown): void {
  const notice = say('backup-failed', { reason: explainFileError(error) })
  isFailureTold = pushToEditor('onSaveProgress', { stage: 'error', percent: 0, ...notice })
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
    const copy = await readLeft()
    return { copy, savedAt: mtimeMs, hasScreens: copy.screens !== undefined }
  } catch {
    return null
  }
}

async function readLeft(): Promise<LeftOnDisk> {
  const left: WorkingCopy & Partial<LeftOnDisk> = JSON.parse(await readFile(leftPath(), 'utf8'))
  // With the power a computer may have lost the time, too: nothing has begun later than now.
  const now = Date.now()
  const countdowns = (left.countdowns ?? []).map((countdown) => ({
    ...countdown,
    startedAt: Math.min(countdown.startedAt, now),
  }))
  return { ...left, countdowns }
}

/** Taken back, it is this run's unsaved work from now on, and on the screens where it was. */
export async function settleLeftWork(isTaken: boolean): Promise<void> {
  if (!isTaken) return rm(leftPath(), { force: true })
  const { screens, countdowns, mark, document } = await readLeft()
  for (const { widgetId, state, startedAt } of countdowns) noteWidgetState(widgetId, state, startedAt)
  isOnDisk = true
  await rename(leftPath(), currentPath())
  if (screens) reopenScreens(screens)
  // It may have had to make room for another one before the end.
  const aside = await findSetAside(mark)
  if (aside && JSON.stringify(aside.document) === JSON.stringify(document)) await forgetSetAside(mark)
}
