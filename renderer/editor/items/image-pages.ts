import type { ImagePage, ImportedBackground } from '../../../bridge/records'
import { clampIndex } from '../../program/plain-data'
import { getBaseFileName, normalizePages } from './picture-files'

/** The pages of a picture set in the operator's hands. Pages are named by their position. */
export interface PageList {
  readonly pages: readonly ImagePage[]
  readonly currentPage: number
  readonly selection: readonly number[]
  /** where the next range of the selection starts */
  readonly anchor: number | null
}

export const NO_PAGES: PageList = { pages: [], currentPage: 0, selection: [], anchor: null }

export type BlockTarget = 'start' | 'end' | 'beforeCurrent' | 'afterCurrent'

export const isExternal = (page: ImagePage) => page.storageMode === 'external'

/** A page that shows a picture of the user's library. */
export function toImagePage(picture: ImportedBackground, index: number): ImagePage {
  const { id, localPath, thumbnailPath, width, height } = picture
  return {
    index,
    imageUrl: localPath,
    thumbnailUrl: thumbnailPath || localPath,
    sourcePath: localPath,
    storageMode: 'managed',
    resourceId: id,
    width,
    height,
  }
}

export function openPages(pages: readonly ImagePage[], currentPage: number): PageList {
  return { ...NO_PAGES, pages: normalizePages(pages), currentPage: clampIndex(currentPage, pages.length) }
}

export function addPages(list: PageList, added: readonly ImagePage[]): PageList {
  return { ...list, pages: normalizePages([...list.pages, ...added]) }
}

/** The list with its pages in the given order of their old positions. Everything goes on naming the same pages. */
function arrange(list: PageList, order: readonly number[]): PageList {
  const follow = (position: number) => order.indexOf(position)
  return {
    pages: normalizePages(order.map((position) => list.pages[position])),
    currentPage: follow(list.currentPage),
    selection: list.selection.map(follow),
    anchor: list.anchor === null ? null : follow(list.anchor),
  }
}

const ascending = (positions: Iterable<number>) => [...positions].sort((a, b) => a - b)
const positionsOf = ({ pages }: PageList) => [...pages.keys()]

/** Moves one page; those between close up. */
export function movePage(list: PageList, from: number, to: number): PageList {
  if (!(from in list.pages) || !(to in list.pages)) return list
  return arrange(list, positionsOf(list).toSpliced(from, 1).toSpliced(to, 0, from))
}

export function moveCurrent(list: PageList, direction: 1 | -1): PageList {
  const moved = movePage(list, list.currentPage, list.currentPage + direction)
  return { ...moved, selection: ascending(moved.selection) }
}

export const isCurrentSelected = ({ selection, currentPage }: PageList) => selection.includes(currentPage)

/** Gathers the selected pages in one block. A current page among them can't be the place to go to. */
export function moveSelected(list: PageList, target: BlockTarget): PageList {
  const isNextToCurrent = target === 'beforeCurrent' || target === 'afterCurrent'
  if (isNextToCurrent && isCurrentSelected(list)) return list
  const block = ascending(list.selection)
  const others = positionsOf(list).filter((position) => !block.includes(position))
  const current = others.indexOf(list.currentPage)
  const place = { start: 0, end: others.length, beforeCurrent: current, afterCurrent: current + 1 }[target]
  const moved = arrange(list, others.toSpliced(place, 0, ...block))
  return { ...moved, selection: ascending(moved.selection) }
}

/** A current page that goes is followed by the next one, at the end by the last. */
function removePages(list: PageList, removed: readonly number[]): PageList {
  const kept = positionsOf(list).filter((position) => !removed.includes(position))
  const { pages, selection, anchor } = arrange(list, kept)
  const keptBefore = kept.filter((position) => position < list.currentPage).length
  return {
    pages,
    currentPage: clampIndex(keptBefore, pages.length),
    selection: selection.filter((position) => position >= 0),
    anchor: anchor === -1 ? null : anchor,
  }
}

export const deleteCurrent = (list: PageList): PageList => removePages(list, [list.currentPage])

export const deleteSelected = (list: PageList): PageList => ({
  ...removePages(list, list.selection),
  anchor: null,
})

export function duplicateCurrent(list: PageList): PageList {
  const { pages, currentPage, selection } = list
  const copy = currentPage + 1
  return {
    pages: normalizePages(pages.toSpliced(copy, 0, pages[currentPage])),
    currentPage: copy,
    selection: selection.map((position) => (position < copy ? position : position + 1)),
    anchor: copy,
  }
}

export interface Replacement {
  readonly old: ImagePage
  readonly page: ImagePage
}

/**
 * Puts each new page where the old one is by now: pages may have been moved while a file was being copied, and one
 * that has been deleted meanwhile doesn't come back.
 */
export function replacePages(list: PageList, replacements: readonly Replacement[]): PageList {
  const pages = [...list.pages]
  for (const { old, page } of replacements) {
    const isOld = (candidate?: ImagePage) =>
      candidate?.imageUrl === old.imageUrl && candidate.storageMode === old.storageMode
    const position = isOld(pages[old.index]) ? old.index : pages.findIndex(isOld)
    if (position >= 0) pages[position] = page
  }
  return { ...list, pages: normalizePages(pages) }
}

/** Forgets where the selected pictures came from. They are shown as before. */
export function clearReferences(list: PageList): PageList {
  const pages = list.pages.map((page, position) => {
    if (!list.selection.includes(position)) return page
    const { sourcePath: _path, resourceId: _id, ...picture } = page
    return picture
  })
  return { ...list, pages }
}

export function toggleSelected(list: PageList, position: number): PageList {
  const { selection } = list
  const others = selection.filter((selected) => selected !== position)
  const toggled = others.length < selection.length ? others : [...selection, position]
  return { ...list, selection: ascending(toggled), anchor: position }
}

/** Adds everything between the anchor and the page; without an anchor it is the first of a range to come. */
export function selectRange(list: PageList, position: number): PageList {
  const { anchor, selection } = list
  if (anchor === null) return toggleSelected(list, position)
  const first = Math.min(anchor, position)
  const range = Array.from({ length: Math.abs(anchor - position) + 1 }, (_, offset) => first + offset)
  return { ...list, selection: ascending(new Set([...selection, ...range])) }
}

export const selectAll = (list: PageList): PageList => ({
  ...list,
  selection: positionsOf(list),
  anchor: list.pages.length > 0 ? 0 : null,
})

export const clearSelection = (list: PageList): PageList => ({ ...list, selection: [], anchor: null })

export const selectedPages = ({ pages, selection }: PageList) => selection.map((position) => pages[position])

/** The library adds a part of the digest to a file's name, and another one to that of a pasted picture. */
const LIBRARY_SUFFIX = /(_[0-9a-f]{8})+$/

function titleOf(page: ImagePage | undefined): string {
  const name = getBaseFileName(page)
  return page?.sourcePath?.startsWith('user:') ? name.replace(LIBRARY_SUFFIX, '') || name : name
}

export type TitleRule = 'first-file' | 'first-last' | 'count'

/** Names a set after its selected pictures, or after all of them. */
export function makeTitle(list: PageList, rule: TitleRule, countTitle: (count: number) => string): string {
  const pages = list.selection.length > 0 ? selectedPages(list) : list.pages
  const first = titleOf(pages[0])
  if (rule === 'first-file' || pages.length < 2) return first
  if (rule === 'count') return countTitle(pages.length)
  const last = titleOf(pages.at(-1))
  return first === last ? first : `${first} ~ ${last}`
}
