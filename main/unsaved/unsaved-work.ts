import { existsSync } from 'node:fs'
import { type FileHandle, readFile, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { isBlankManuscript } from '../../bridge/blank-manuscript'
import type {
  LeftWork,
  ProgramMark,
  RecoveredCopy,
  SermonSavePayload,
  WorkingCopy,
} from '../../bridge/records'
import { say } from '../../bridge/say'
import { explainFileError } from '../files/file-errors'
import { inTurn, whenWritten, writeBeside } from '../files/replace-safely'
import { getUserDataPath } from '../own-folders'
import {
  isPhoneServiceRunning,
  type LeftPhoneService,
  readPhoneService,
  resumePhoneService,
} from '../sync/resume'
import { pushToEditor } from '../windows/current-editor'
import { getRunningCountdowns, noteWidgetState } from '../windows/running-countdowns'
import { hasOpenScreens, readScreensOnAir, reopenScreens, type ScreensOnAir } from '../windows/screens'
import {
  findSetAside,
  forgetSetAside,
  listLeftAside,
  noteOffer,
  releaseSetAside,
  setAside,
  takeIntoSetAside,
} from './set-aside'
import { findOwner, findOwnerOfLeft, knowReader, type Owner } from './work-owner'

/** Nobody misses more than the last second. */
const PAUSE_MS = 400
const EDITOR_PAUSE_MS = 1500
/** A slow disk is left alone for several times as long as a copy took it. */
const REST = 4

type LeftOnDisk = RecoveredCopy & {
  readonly screens?: ScreensOnAir
  readonly phones?: LeftPhoneService
  /** See `noteOwner`. */
  readonly owner?: Owner
}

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

/** The app ends in order: phones go with the screens. */
let isEnding = false

const isUnsaved = ({ isDirty, hasLooseWords }: WorkingCopy) => isDirty || hasLooseWords === true
const isWatched = () => hasOpenScreens() || (isPhoneServiceRunning() && !isEnding)
/** When the program dies in the middle of a service, the saved one has to go on, too. */
const isNeeded = (copy: WorkingCopy) => isUnsaved(copy) || (isWatched() && copy.document.program.length > 0)

/** Whoever has opened the window for a sermon, and written nothing, has left nothing there. */
function withSermons(copy: WorkingCopy): WorkingCopy {
  const written = sermons.filter((sermon) => {
    const item = copy.document.program.find(({ id }) => id === sermon.slideId)
    const words = item?.type === 'sermon' ? item.manuscript : ''
    return !isBlankManuscript(sermon.manuscript) || !isBlankManuscript(words)
  })
  return written.length > 0 ? { ...copy, sermons: written, isDirty: true } : copy
}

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

/** For a programme whose place another one takes: that one's copy waits until the words of this one are safe. */
export function makeRoom(copy: WorkingCopy, isOffered: boolean): Promise<void> {
  const kept = setAside(copy, isOffered, currentPath())
  return inTurn(currentPath(), () => kept)
}

/** It is in a file, or nobody wants it, or it is in the editor again: then the power may go before that has told of it. */
export async function giveUpSetAside(mark: ProgramMark): Promise<void> {
  // Asked now: on a slow disk its newest copy may already be on its way when the turn comes.
  const isBack = latest?.mark === mark && isNeeded(latest)
  const release = await releaseSetAside(mark)
  await inTurn(currentPath(), () => {
    if (isBack) isOnDisk = true
    return release(isBack ? currentPath() : undefined)
  })
}

/**
 * After a change of what the screens show or who may follow on a phone, which needs no change of the programme. Where
 * there is one, the editor tells of it within this time, and both are kept together.
 */
export function keepScreensOnAir(): void {
  clearTimeout(screensTimer)
  screensTimer = setTimeout(keepAgain, EDITOR_PAUSE_MS).unref()
}

const keepAgain = () => told && keepUnsavedWork(told)

/** The sermon window writes into a programme: its words lie beside it until they are in their item. */
export function keepUnsavedSermons(unsaved: readonly SermonSavePayload[]): void {
  if (unsaved.length === 0 && sermons.length === 0) return
  sermons = unsaved
  if (told) keepUnsavedWork(told)
}

/** For the end of the program, which can't wait for the pause. The screens have closed by then, and stay closed. */
export function leaveUnsavedWork(): Promise<void> {
  isEnding = true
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
  const countdowns = screens ? getRunningCountdowns() : []
  const phones = isEnding ? undefined : readPhoneService(keepAgain)
  const left: LeftOnDisk = { ...copy, screens, countdowns, owner: findOwner(copy.mark), phones }
  const startedAt = performance.now()
  try {
    await inTurn(currentPath(), isOnDisk ? () => writeCopy(left) : removeCopy)
    lastWriteMs = performance.now() - startedAt
    isFailureTold = false
  } catch (error) {
    console.error('Unsaved work could not be backed up:', error)
    if (!isFailureTold && isUnsaved(copy)) tellOfFailure(error)
  }
}

const removeCopy = () => rm(currentPath(), { force: true })

async function writeCopy(left: LeftOnDisk): Promise<void> {
  const write = () => writeBeside(currentPath(), (file) => writeInParts(file, left))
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

/** A service with a photo in its logo takes a tenth of a second in one go, and every key would wait for it. */
async function writeInParts(file: FileHandle, left: LeftOnDisk): Promise<void> {
  let sign = '{'
  for (const [name, value] of Object.entries(left)) {
    if (value === undefined) continue
    await file.appendFile(`${sign}${JSON.stringify(name)}:${JSON.stringify(value)}`)
    sign = ','
  }
  await file.appendFile('}')
}

function tellOfFailure(error: unknown): void {
  const notice = say('backup-failed', { reason: explainFileError(error) })
  isFailureTold = pushToEditor('onSaveProgress', { stage: 'error', percent: 0, ...notice })
}

/**
 * At the start, before this run has work of its own: what lies there belongs to an earlier one. Of what nobody has
 * answered about yet, nothing is lost: it waits with what was set aside.
 */
export async function setLeftWorkAside(): Promise<void> {
  try {
    await inTurn(currentPath(), async () => {
      if (!existsSync(currentPath())) return
      await layLeftAside()
      await rename(currentPath(), leftPath())
    })
  } catch (error) {
    console.error('Unsaved work could not be backed up:', error)
  }
}

type OwnedWork = LeftWork & { readonly owner?: Owner }

/** What an earlier run had to leave unsaved in the open programme. It stays until the operator has decided. */
export async function findLeftWork(): Promise<OwnedWork | null> {
  await whenWritten(currentPath())
  return readLeftWork()
}

/** For whoever has taken the turn already that `findLeftWork` waits for. */
async function readLeftWork(): Promise<OwnedWork | null> {
  try {
    const { mtimeMs } = await stat(leftPath())
    const { owner, screens, phones, ...copy } = await readLeft()
    const [hasScreens, hasPhones] = [screens !== undefined, phones !== undefined]
    return { copy, savedAt: mtimeMs, hasScreens, hasPhones, owner }
  } catch {
    return null
  }
}

/**
 * What whoever is signed in has to be asked about, or all that may be wanted back. The programme that was open last comes
 * first, and then the latest.
 */
export async function listLeftWork(isAll?: boolean): Promise<LeftWork[]> {
  const open = await findLeftWork()
  const isReadable = await knowReader()
  const aside = await listLeftAside(isAll)
  if (open && isReadable(open.owner)) {
    const { owner: _, ...work } = open
    return [work, ...aside.filter(({ copy }) => !isSameWork(copy, work.copy))]
  }
  // Nobody has to be asked. What is set aside from now on is news to the next start.
  if (aside.length === 0) await noteOffer()
  return aside
}

/** It may have had to make room for another one right before the end. */
const isSameWork = (one: WorkingCopy, other: WorkingCopy) =>
  one.mark === other.mark && JSON.stringify(one.document) === JSON.stringify(other.document)

async function readLeft(): Promise<LeftOnDisk> {
  const read = JSON.parse(await readFile(leftPath(), 'utf8'))
  // See `releaseSetAside`.
  const left: WorkingCopy & Partial<LeftOnDisk> = read.copy ? { ...read.copy, owner: read.owner } : read
  // With the power a computer may have lost the time, too: nothing has begun later than now.
  const now = Date.now()
  const countdowns = (left.countdowns ?? []).map((countdown) => ({
    ...countdown,
    startedAt: Math.min(countdown.startedAt, now),
  }))
  return { ...left, countdowns, owner: findOwnerOfLeft(left.owner, left) }
}

/** Taken back, it is this run's unsaved work from now on, and on the screens where it was. */
export async function settleLeftWork(isTaken: boolean): Promise<void> {
  const { screens, phones, countdowns, ...copy } = await readLeft()
  if (isTaken) {
    for (const { widgetId, state, startedAt } of countdowns) noteWidgetState(widgetId, state, startedAt)
    isOnDisk = true
    await inTurn(currentPath(), () => rename(leftPath(), currentPath()))
    if (screens) reopenScreens(screens)
    if (phones) {
      await resumePhoneService(phones).catch((error) => {
        console.error('[Sync] the service did not come back:', error)
        pushToEditor('onSaveProgress', { stage: 'error', percent: 0, ...say('phones-not-back') })
      })
    }
  } else {
    await rm(leftPath(), { force: true })
  }
  const aside = await findSetAside(copy.mark)
  if (aside && isSameWork(aside, copy)) await forgetSetAside(copy.mark)
}

/** The operator has seen what is left, and goes on with something else: it waits in the menu. */
export async function keepLeftWork(): Promise<void> {
  const left = await findLeftWork()
  const isReadable = await knowReader()
  if (left && isReadable(left.owner)) await layLeftAside()
  await noteOffer()
}

async function layLeftAside(): Promise<void> {
  const left = await readLeftWork()
  if (!left) return
  const { copy, savedAt, owner } = left
  if (isUnsaved(copy)) await takeIntoSetAside(leftPath(), { copy, setAsideAt: savedAt, owner })
  else await rm(leftPath(), { force: true })
}
