import { generateId } from '../generate-id'
import type { ProgramDocument } from '../records/program'
import { DamagedProgram } from './damaged-program'
import { type DataPath, mend } from './mend'
import { programSchema } from './program-schema'

export interface ReadProgram {
  readonly document: ProgramDocument
  /** what the operator should know of a programme that was mended; absent when nothing was lost */
  readonly warning?: string
}

/**
 * The door for every programme that this program hasn't written itself: files, uploads, cloud spaces, other programs.
 * Whoever is through it holds what the records promise. Gaps are filled, what can't be used is left out and told of;
 * throws `DamagedProgram` when an item has lost what it consists of.
 */
export function readProgram(data: unknown): ReadProgram {
  const { data: document, dropped } = mend(programSchema, data, (path, value) =>
    refuseWithoutContent(data, path, value),
  )
  return {
    document: {
      ...document,
      program: withOwnIds(document.program),
      profiles: withOwnIds(document.profiles),
    },
    ...(dropped.length > 0 && { warning: describeLoss(data, dropped) }),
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

const MAX_NAMED = 3

function describeLoss(data: unknown, dropped: readonly DataPath[]): string {
  const places = new Set(
    dropped.map(([list, index]) =>
      list === 'program' && typeof index === 'number' ? nameItem(data, index) : '样式与投影设置',
    ),
  )
  const named = [...places].slice(0, MAX_NAMED).join('、')
  return `有 ${dropped.length} 处内容无法识别，已略过：${named}${places.size > MAX_NAMED ? '等' : ''}`
}

function nameItem(data: unknown, index: number): string {
  const { title } = ((data as ProgramDocument).program[index] ?? {}) as { readonly title?: unknown }
  return `第 ${index + 1} 项${typeof title === 'string' && title ? `“${title.slice(0, 20)}”` : ''}`
}
