import { mkdir, readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { ProgramMark, SetAsideProgram, WorkingCopy } from '../bridge/records'
import { replaceSafely } from './files/replace-safely'
import { getUserDataPath } from './own-folders'

interface SetAside {
  readonly copy: WorkingCopy
  readonly isOffered: boolean
  /** ms since 1970 */
  readonly setAsideAt: number
}

/** Late words may still come for a programme that had none unsaved when it left. */
const MAX_SAVED = 3

const folder = () => join(getUserDataPath(), 'set-aside')
/** A mark comes from a page, and from files. */
const fileOf = (mark: ProgramMark) =>
  join(folder(), `${encodeURIComponent(mark).replaceAll('.', '%2E')}.json`)

/** Latest last. Nobody has asked for any before a crash's are read. */
let programs: Promise<Map<ProgramMark, SetAside>> | undefined

/**
 * Keeps a programme whose place another one has taken, until the program ends; over a crash, too. One that is offered
 * has something that no file holds.
 */
export async function setAside(copy: WorkingCopy, isOffered: boolean): Promise<void> {
  const held = await readHeld()
  const program: SetAside = { copy, isOffered, setAsideAt: Date.now() }
  held.delete(copy.mark)
  held.set(copy.mark, program)
  if (!isOffered) {
    const saved = [...held].filter(([, { isOffered }]) => !isOffered)
    for (const [mark] of saved.slice(0, -MAX_SAVED)) held.delete(mark)
    return
  }
  try {
    await mkdir(folder(), { recursive: true })
    await replaceSafely(fileOf(copy.mark), (file) => file.writeFile(JSON.stringify(program)))
  } catch (error) {
    console.error('未保存内容的备份失败:', error)
  }
}

/** What somebody may want back, latest first. */
export async function listSetAside(): Promise<SetAsideProgram[]> {
  return [...(await readHeld()).values()]
    .filter(({ isOffered }) => isOffered)
    .reverse()
    .map(({ copy, setAsideAt }) => ({
      mark: copy.mark,
      filePath: copy.filePath,
      cloudName: copy.cloudFile?.fileName ?? null,
      setAsideAt,
    }))
}

export async function findSetAside(mark: ProgramMark): Promise<WorkingCopy | null> {
  return (await readHeld()).get(mark)?.copy ?? null
}

/** Whether somebody who wants one back would miss this file. */
export async function isShownInSetAside(path: string): Promise<boolean> {
  const copies = [...(await readHeld()).values()]
  return JSON.stringify(copies).includes(JSON.stringify(path).slice(1, -1))
}

/** It is in the editor again. */
export async function forgetSetAside(mark: ProgramMark): Promise<void> {
  const held = await readHeld()
  held.delete(mark)
  await rm(fileOf(mark), { force: true })
}

/**
 * The program ends in order: whoever is signed in has had the time to want one back. Somebody else's cloud file, which
 * closed when they came, waits for its owner.
 */
export async function forgetSetAsideBy(userId: string | undefined): Promise<void> {
  const names = await readdir(folder()).catch(() => [])
  const forget = async (name: string) => {
    const owner = (await readOne(name))?.copy.cloudFile?.lock?.lockedBy.id
    if (owner === undefined || owner === userId) await rm(join(folder(), name), { force: true })
  }
  await Promise.all(names.map((name) => forget(name).catch(() => {})))
}

const readHeld = () => {
  programs ??= readLeft()
  return programs
}

async function readLeft(): Promise<Map<ProgramMark, SetAside>> {
  const names = await readdir(folder()).catch(() => [])
  const left = await Promise.all(names.filter((name) => name.endsWith('.json')).map(readOne))
  const whole = left.filter((program) => program !== null)
  return new Map(
    whole.sort((a, b) => a.setAsideAt - b.setAsideAt).map((program) => [program.copy.mark, program]),
  )
}

async function readOne(name: string): Promise<SetAside | null> {
  try {
    const program = JSON.parse(await readFile(join(folder(), name), 'utf8'))
    return typeof program.copy.mark === 'string' && program.copy.document ? program : null
  } catch {
    return null
  }
}
