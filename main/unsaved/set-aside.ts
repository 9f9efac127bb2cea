import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { generateId } from '../../bridge/generate-id'
import type { LeftWork, ProgramMark, SetAsideProgram, WorkingCopy } from '../../bridge/records'
import { inTurn, writeBeside } from '../files/replace-safely'
import { readStoredJson, writeStoredJson } from '../files/stored-json'
import { getUserDataPath } from '../own-folders'
import { getStartTime } from '../start-time'
import { findOwner, findOwnerOfLeft, findReader, knowReader, knowReaderNames, type Owner } from './work-owner'

interface SetAside {
  readonly copy: WorkingCopy
  readonly isOffered: boolean
  /** ms since 1970 */
  readonly setAsideAt: number
  /** See `noteOwner`. */
  readonly owner?: Owner
}

interface Held extends SetAside {
  /** Since it was set aside, the app has ended or somebody else has signed in: whoever wants it back has to be asked. */
  readonly isLeft: boolean
}

/** Late words may still come for a programme that had none unsaved when it left. */
const MAX_SAVED = 3

const folder = () => join(getUserDataPath(), 'set-aside')
/** A mark comes from a page, and from files. */
const fileOf = (mark: ProgramMark) =>
  join(folder(), `${encodeURIComponent(mark).replaceAll('.', '%2E')}.json`)

/** When the run began in which somebody was asked last, by their names. What has no owner goes by an empty one. */
type Asked = Readonly<Record<string, number>>

const askedPath = () => join(getUserDataPath(), 'asked-about-left-work.json')
const readAsked = () => readStoredJson(askedPath()) as Asked | undefined

/** Latest last. Nobody has asked for any before those of earlier runs are read. */
let programs: Promise<Map<ProgramMark, Held>> | undefined

/**
 * Keeps a programme whose place another one has taken. One that is offered has something that no file holds: it stays,
 * however often the app ends, until somebody has it back or gives it up. `ownCopy` is the file in which it lay while it
 * was open.
 */
export async function setAside(copy: WorkingCopy, isOffered: boolean, ownCopy?: string): Promise<void> {
  const held = await readHeld()
  const owner = copy.cloudFile ? (findOwner(copy.mark) ?? held.get(copy.mark)?.owner) : undefined
  const program: SetAside = { copy, isOffered, setAsideAt: Date.now(), owner }
  held.delete(copy.mark)
  held.set(copy.mark, { ...program, isLeft: !findReader()(owner) })
  if (!isOffered) {
    const saved = [...held].filter(([, { isOffered }]) => !isOffered)
    for (const [mark] of saved.slice(0, -MAX_SAVED)) held.delete(mark)
    return
  }
  try {
    await mkdir(folder(), { recursive: true })
    await inTurn(fileOf(copy.mark), async () => {
      // It may be in the editor again by now.
      if (held.get(copy.mark)?.copy !== copy) return
      const write = () => writeBeside(fileOf(copy.mark), (file) => file.writeFile(JSON.stringify(program)))
      // A full disk has no room for a second copy of its words, and the first one makes room for the next programme.
      await write().catch(async (error) => {
        if (ownCopy && (await readMark(ownCopy)) === copy.mark) await rename(ownCopy, fileOf(copy.mark))
        throw error
      })
    })
  } catch (error) {
    console.error('Unsaved work could not be backed up:', error)
  }
}

async function readMark(path: string): Promise<unknown> {
  const { mark, copy } = JSON.parse(await readFile(path, 'utf8'))
  return mark ?? copy?.mark
}

/** Takes in the file that an earlier run has left, as it is: a full disk has no room for another copy. */
export async function takeIntoSetAside(path: string, left: Omit<SetAside, 'isOffered'>): Promise<void> {
  // Earlier versions knew no marks. The file goes by this one from now on.
  const { mark = generateId() } = left.copy as Partial<WorkingCopy>
  const held = await readHeld()
  // Late words may have come to the one that is there.
  if (held.has(mark)) return rm(path, { force: true })
  await mkdir(folder(), { recursive: true })
  await rename(path, fileOf(mark))
  const copy = { ...left.copy, mark, isFromEarlierRun: true }
  held.set(mark, { ...left, copy, isOffered: true, isLeft: true })
}

/** What whoever is signed in may want back, latest first. */
async function listOffered(): Promise<Held[]> {
  const isReadable = await knowReader()
  const held = [...(await readHeld()).values()].reverse()
  return held.filter(({ isOffered, owner }) => isOffered && isReadable(owner))
}

export async function listSetAside(): Promise<SetAsideProgram[]> {
  return (await listOffered()).map(({ copy, setAsideAt }) => ({
    mark: copy.mark,
    filePath: copy.filePath,
    cloudName: copy.cloudFile?.fileName ?? null,
    setAsideAt,
  }))
}

/** Those that somebody has to be asked about, or all that may be wanted back. */
export async function listLeftAside(isAll = false): Promise<LeftWork[]> {
  return (await listOffered())
    .filter(({ isLeft }) => isAll || isLeft)
    .map(({ copy, setAsideAt }) => ({ copy, savedAt: setAsideAt, isSetAside: true }))
}

/** Whoever is signed in has been asked. What was neither taken nor given up waits in the menu from now on. */
export async function noteOffer(): Promise<void> {
  const held = await readHeld()
  for (const { copy } of await listOffered()) {
    // Newer words may have come in this moment, or somebody has given it up.
    const program = held.get(copy.mark)
    if (program) held.set(copy.mark, { ...program, isLeft: false })
  }
  const names = ['', ...(await knowReaderNames())]
  const asked = { ...readAsked(), ...Object.fromEntries(names.map((name) => [name, getStartTime()])) }
  try {
    writeStoredJson(askedPath(), asked)
  } catch (error) {
    console.warn('[unsaved work] the next start asks once more:', error)
  }
}

export async function findSetAside(mark: ProgramMark): Promise<WorkingCopy | null> {
  return (await readHeld()).get(mark)?.copy ?? null
}

/** Whether somebody who wants one back would miss this file. */
export async function isShownInSetAside(path: string): Promise<boolean> {
  const copies = [...(await readHeld()).values()]
  return JSON.stringify(copies).includes(JSON.stringify(path).slice(1, -1))
}

/**
 * It is in the editor again, or in a file, or nobody wants it. The answer takes its file away, or makes it the open
 * programme's own copy, until that has told of it. By then the programme may have made room again: the file stays.
 */
export async function releaseSetAside(mark: ProgramMark): Promise<(ownCopy?: string) => Promise<void>> {
  const held = await readHeld()
  held.delete(mark)
  return (ownCopy) =>
    inTurn(fileOf(mark), async () => {
      const again = held.get(mark)
      // A saved one lies nowhere.
      if (again?.isOffered || !existsSync(fileOf(mark))) return
      if (ownCopy && !again) await rename(fileOf(mark), ownCopy)
      else await rm(fileOf(mark), { force: true })
    })
}

export async function forgetSetAside(mark: ProgramMark): Promise<void> {
  const release = await releaseSetAside(mark)
  await release()
}

const readHeld = () => {
  programs ??= readLeft()
  return programs
}

async function readLeft(): Promise<Map<ProgramMark, Held>> {
  const names = await readdir(folder()).catch(() => [])
  const left = await Promise.all(names.filter((name) => name.endsWith('.json')).map(readOne))
  const whole = left.filter((program) => program !== null)
  const asked = readAsked()
  return new Map(
    whole
      .sort((a, b) => a.setAsideAt - b.setAsideAt)
      .map((program) => [program.copy.mark, { ...program, isLeft: isNews(program, asked) }]),
  )
}

/** Nobody is asked twice about the same words. */
function isNews({ owner = '', setAsideAt }: SetAside, asked: Asked | undefined): boolean {
  // Earlier versions noted nothing, and asked about everything at each start.
  if (!asked) return false
  const askedAt = Math.max(...[owner].flat().map((name) => asked[name] ?? 0))
  // A computer may have had a wrong time then.
  return setAsideAt > askedAt || askedAt > getStartTime()
}

async function readOne(name: string): Promise<SetAside | null> {
  try {
    const path = join(folder(), name)
    const read = JSON.parse(await readFile(path, 'utf8'))
    // See `takeIntoSetAside`.
    const program = read.document
      ? { copy: read, isOffered: true, setAsideAt: (await stat(path)).mtimeMs, owner: read.owner }
      : read
    if (!program.copy.document) return null
    const copy = {
      mark: decodeURIComponent(basename(name, '.json')),
      ...program.copy,
      isFromEarlierRun: true,
    }
    if (typeof copy.mark !== 'string') return null
    return { ...program, copy, owner: findOwnerOfLeft(program.owner, copy) }
  } catch {
    return null
  }
}
