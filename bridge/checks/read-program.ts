import { generateId } from '../generate-id'
import type { ProgramDocument } from '../records/program'
import { DamagedProgram } from './damaged-program'
import { fromHosts, type MayName } from './media-sources'
import { type DataPath, mend } from './mend'
import { programSchema } from './program-schema'
import { refuseMedia } from './refuse-media'
import { refuseOversize } from './refuse-oversize'

interface ReadProgram {
  readonly document: ProgramDocument
  /** what the operator should know of a programme that was mended; absent when nothing was lost */
  readonly warning?: string
}

/**
 * The door for every programme that this program hasn't written itself: files, uploads, cloud spaces, other programs.
 * Whoever is through it holds what the records promise. Gaps are filled; what can't be used, and files that `mayName`
 * doesn't allow, are left out and told of. Throws `DamagedProgram` when an item has lost what it consists of, and when a
 * programme is larger than any service.
 */
export function readProgram(data: unknown, mayName: MayName = fromHosts(new Set())): ReadProgram {
  refuseOversize(data, (path, what) => {
    throw new DamagedProgram(`${nameList(data, path)}的${what}过多，无法打开`)
  })
  const { data: own, refused } = refuseMedia(data, mayName)
  const mended = mendProgram(own)
  if (refused.length === 0) return mended
  const refusal = `有 ${refused.length} 个图片或视频不在流程单文件里，为安全起见没有载入，可重新选择：${nameItems(data, refused)}`
  return { ...mended, warning: mended.warning ? `${mended.warning}\n${refusal}` : refusal }
}

/** Throws `DamagedProgram` for a programme that `readProgram` would refuse: once saved, its work would be lost. */
export function checkOpensAgain(programme: ProgramDocument): void {
  refuseOversize(programme, (path, what) => {
    throw new DamagedProgram(`${nameList(programme, path)}的${what}过多，保存后将无法打开，请先删减`)
  })
}

/** The same for a programme that has been through the door before, or that was written here. */
export function mendProgram(data: unknown): ReadProgram {
  const { data: document, dropped } = mend(programSchema, data, (path, value) =>
    refuseWithoutContent(data, path, value),
  )
  return {
    document: {
      ...document,
      program: withOwnIds(document.program),
      profiles: withOwnIds(document.profiles),
    },
    ...(dropped.length > 0 && {
      warning: `有 ${dropped.length} 处内容无法识别，已略过：${nameItems(data, dropped)}`,
    }),
  }
}

/** The lists that an item or a passage consists of. */
const CONTENTS: Readonly<Record<string, string>> = {
  sections: '歌词',
  pages: '页面',
  passages: '经文',
  verses: '经文',
  projectionSlides: '讲章页面',
}

function refuseWithoutContent(data: unknown, path: DataPath, value: unknown): void {
  const [list, index] = path
  if (list !== 'program' && path.length > 0) return
  if (typeof index !== 'number') throw new DamagedProgram('文件中没有流程单')
  if (path.length === 2) throw new DamagedProgram(`${nameItem(data, index)}无法识别`)
  const lost = CONTENTS[path.at(-1)!]
  if (lost && value !== null) throw new DamagedProgram(`${nameItem(data, index)}的${lost}不完整`)
}

/** Items and outputs are told apart by their ids, so none may stand twice. */
function withOwnIds<T extends { readonly id: string }>(list: readonly T[]): readonly T[] {
  const taken = new Set<string>()
  return list.map((entry) => {
    const own = entry.id && !taken.has(entry.id) ? entry : { ...entry, id: generateId() }
    taken.add(own.id)
    return own
  })
}

const nameList = (data: unknown, path: DataPath) =>
  path.join() === 'program' ? '流程单' : nameItems(data, [path])

const MAX_NAMED = 3

function nameItems(data: unknown, found: readonly DataPath[]): string {
  const places = new Set(
    found.map(([list, index]) =>
      list === 'program' && typeof index === 'number' ? nameItem(data, index) : '样式与投影设置',
    ),
  )
  return [...places].slice(0, MAX_NAMED).join('、') + (places.size > MAX_NAMED ? '等' : '')
}

function nameItem(data: unknown, index: number): string {
  const { title } = ((data as ProgramDocument).program[index] ?? {}) as { readonly title?: unknown }
  return `第 ${index + 1} 项${typeof title === 'string' && title ? `“${title.slice(0, 20)}”` : ''}`
}
