import { constants } from 'node:fs'
import { copyFile, link, realpath } from 'node:fs/promises'
import { basename, dirname, extname, join, resolve } from 'node:path'
import { readStoredJson, writeStoredJson } from '../files/stored-json'
import { getUserDataPath } from '../own-folders'

/** The latest stay. */
const MAX_REMEMBERED = 1000
/** Letters of a name. File systems count bytes, and Chinese letters have three. */
const MOST_LETTERS = 60

/** It outlives a crash, after which the programme goes on with its file. */
const listPath = () => join(getUserDataPath(), 'opened-in-part.json')

/** Read once for each data folder. */
let remembered: { readonly list: string; readonly files: readonly string[] } | undefined

function readList(): readonly string[] {
  const list = listPath()
  if (remembered?.list !== list) {
    const stored = readStoredJson(list)
    const files = Array.isArray(stored) ? stored.filter((path) => typeof path === 'string') : []
    remembered = { list, files }
  }
  return remembered.files
}

function writeList(files: readonly string[]): void {
  const list = listPath()
  remembered = { list, files }
  try {
    writeStoredJson(list, files)
  } catch (error) {
    // A full disk must not keep anybody from opening a file. It is known until the program ends.
    console.warn('未完整载入的文件未能记录:', error)
  }
}

const locate = (path: string) => realpath(path).catch(() => resolve(path))

/** Every opening of a programme file says here whether the programme has all that the file holds. */
export async function noteOpened(path: string, isWhole: boolean): Promise<void> {
  const file = await locate(path)
  const files = readList()
  if (isWhole && !files.includes(file)) return
  const others = files.filter((other) => other !== file)
  writeList(isWhole ? others : [...others, file].slice(-MAX_REMEMBERED))
}

/**
 * Before a save takes the place of a file of which a part was skipped: nothing else holds that part. The old file then
 * stays beside the new one, once. Answers its new name.
 */
export async function keepPartlyOpened(path: string): Promise<string | undefined> {
  const file = await locate(path)
  if (!readList().includes(file)) return undefined
  const kept = await copyBeside(file)
  await noteOpened(file, true)
  return kept
}

async function copyBeside(file: string): Promise<string | undefined> {
  const ending = extname(file)
  const name = [...basename(file, ending)].slice(0, MOST_LETTERS).join('')
  for (let number = 1; ; number++) {
    const kept = `${name} (${number === 1 ? '原文件' : `原文件 ${number}`})${ending}`
    const place = join(dirname(file), kept)
    try {
      // Takes no room where the drive can give a file two names.
      await link(file, place).catch((error: NodeJS.ErrnoException) => {
        if (error.code === 'EEXIST' || error.code === 'ENOENT') throw error
        return copyFile(file, place, constants.COPYFILE_EXCL)
      })
      return kept
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException
      if (code === 'ENOENT') return undefined // there is nothing to lose any more
      if (code !== 'EEXIST') throw error
    }
  }
}
