import type { Node } from '@tiptap/pm/model'
import type { Mapping } from '@tiptap/pm/transform'
import type { SermonMeta, SermonProjectionSlide } from '../../bridge/records/program'
import { findSermonInDoc, generateSlidesFromDoc, readBlock } from '../manuscript/document-pages'
import {
  decideAnew,
  findHeirs,
  findHeirsOfProgram,
  followShownNotes,
  hasSameWords,
  mergeSlideUserState,
  moveTo,
  putAt,
  saysTheSame,
} from '../manuscript/merge-pages'
import { fillKnownVerses, type KnownPassages, resolveProjectionVerses } from '../manuscript/verse-pages'
import { escapeHtml } from '../program/scripture-html'

export type Pages = readonly SermonProjectionSlide[]

export const isPinned = ({ projectionType }: SermonProjectionSlide) => projectionType === 'custom'

/** The pages of a sermon, and what was decided about pages whose text has gone for now. */
interface KeptPages {
  readonly projectionSlides: Pages
  readonly gonePages: Pages
}

/** The document of the last pages, and what has become of each place in it. */
export interface TextChanges {
  readonly before: Node
  readonly mapping: Mapping
}

/** What has happened to the document since its last pages were made. */
interface TextNews {
  /** some of it may have been there before: it came from the history, the clipboard or another place */
  readonly hasReturned?: boolean
  readonly changes?: TextChanges
  /** another text stands in its place, and nothing of the last one was only reworded */
  readonly isOtherText?: boolean
}

/**
 * The pages of the document as it is now, with what was set on the previous ones. A text that comes back, from the
 * history or the clipboard, finds what was decided about its page. Typed anew it is a new one: a heading that begins like
 * a hidden one must not be hidden.
 */
export function renewPages(
  { projectionSlides, gonePages }: KeptPages,
  doc: Node,
  meta: SermonMeta,
  known: KnownPassages,
  { hasReturned = false, isOtherText = false, changes }: TextNews = {},
): KeptPages {
  const made = fillKnownVerses(generateSlidesFromDoc(doc, meta), known)
  const heirs = isOtherText
    ? findHeirs(projectionSlides, made, 'same words')
    : findHeirsInText(projectionSlides, made, doc, changes)
  const taken = new Set(heirs.values())
  const returned = findHeirs(
    hasReturned ? gonePages : [],
    made.filter((page) => !taken.has(page)),
    'same words',
  )
  const places = projectionSlides.some(isPinned) || gonePages.some(isPinned) ? findPlaces(doc) : new Map()
  const followed = new Map(
    projectionSlides.filter(isPinned).map((page) => [page, followBlock(doc, page, changes)]),
  )
  const hadNotes = changes && findSermonInDoc(changes.before) !== undefined
  const decide = (page: SermonProjectionSlide, heir: SermonProjectionSlide) => {
    const hasStayed = heirs.has(page) && staysInPlace(page, heir, doc, changes)
    return decideAnew(page, heir, { hasStayed, hadNotes })
  }
  const follow = (page: SermonProjectionSlide) => {
    const heir = heirs.get(page) ?? returned.get(page)
    if (!isPinned(page)) return heir ? [moveTo(decide(page, heir), heir)] : []
    const pmPos = followed.get(page) ?? places.get(page.content)
    return pmPos === undefined ? [] : [{ ...page, pmPos, ...readPinned(doc, pmPos, page) }]
  }
  const isHere = (page: SermonProjectionSlide) => follow(page).length > 0
  const isReworded = (page: SermonProjectionSlide) => {
    const heir = heirs.get(page)
    return heir !== undefined && !saysTheSame(page, heir)
  }
  const pinned = new Set(projectionSlides.filter(isPinned).map(({ content }) => content))
  const back = hasReturned
    ? gonePages.filter((page) => isHere(page) && !(isPinned(page) && pinned.has(page.content)))
    : []
  const gone = projectionSlides.filter((page) => isDecided(page) && (!isHere(page) || isReworded(page)))
  const stillGone = gonePages.filter((page) => !back.includes(page) && !gone.some(({ id }) => id === page.id))
  const notes = [...heirs].flatMap(([page, heir]) => (heir.isNote ? [decide(page, heir)] : []))
  // What the congregation sees above a manuscript that was put in with its notes says nothing of these.
  const begun = isOtherText || hadNotes === false ? made : followShownNotes(made, notes)
  return {
    projectionSlides: mergeSlideUserState(begun, [...projectionSlides, ...back].flatMap(follow)),
    gonePages: [...gone, ...stillGone],
  }
}

const isDecided = (page: SermonProjectionSlide) =>
  isPinned(page) || page.hidden !== undefined || page.style !== undefined

const PINNED_TITLE_LENGTH = 60

/** A text as a page of its own. */
export function describePinned(text: string) {
  const title = text.length > PINNED_TITLE_LENGTH ? `${text.slice(0, PINNED_TITLE_LENGTH)}…` : text
  return { title: escapeHtml(title), content: escapeHtml(text) }
}

/** Pages of earlier versions hold the text without its lines. */
const describeEarlier = (block: Node) => escapeHtml(block.textContent.trim())

/** Where each text stands: pinned pages go where their text is now, and end with it. */
function findPlaces(doc: Node): ReadonlyMap<string | undefined, number> {
  const places = new Map<string | undefined, number>()
  for (const describe of [describeEarlier, (block: Node) => escapeHtml(readBlock(block))]) {
    doc.forEach((block, position) => {
      const text = describe(block)
      if (text) places.set(text, position)
    })
  }
  return places
}

/**
 * Which of the pages made anew each earlier one is now. The place of another paragraph makes none its heir: several may
 * have gone, come and been corrected since the last pages were made.
 */
function findHeirsInText(
  pages: Pages,
  made: Pages,
  doc: Node,
  changes: TextChanges | undefined,
): ReturnType<typeof findHeirs> {
  if (!changes) return findHeirsOfProgram(pages, made)
  const nowhere = doc.content.size
  const moved = new Map(
    pages.map((page) => {
      const isOfBlock = page.pmPos !== undefined && page.projectionType !== 'title' && !isPinned(page)
      return [isOfBlock ? putAt(page, findBlock(doc, page.pmPos!, changes) ?? nowhere) : page, page]
    }),
  )
  const heirs = findHeirs([...moved.keys()], made, 'followed')
  return new Map([...heirs].map(([page, heir]) => [moved.get(page)!, heir]))
}

/** Whether a page's text stands where it stood, whatever was changed around it. */
function staysInPlace(
  page: SermonProjectionSlide,
  heir: SermonProjectionSlide,
  doc: Node,
  changes: TextChanges | undefined,
): boolean {
  if (!changes || page.pmPos === undefined) return hasSameWords(page, heir)
  return findBlock(doc, page.pmPos, changes) === heir.pmPos
}

/** Where the block that began there begins now, whatever was corrected in it or made of it. */
function findBlock(doc: Node, position: number, { before, mapping }: TextChanges): number | undefined {
  const start = mapping.mapResult(position)
  if (!start.deletedAfter && doc.resolve(start.pos).depth === 0) return start.pos
  // A paragraph that is made a heading or a list gets a new beginning around the same text.
  const text = mapping.mapResult(findText(before, position))
  if (start.deletedAcross || text.deletedAcross) return
  const place = doc.resolve(text.pos)
  const isAlone = range(place.depth).every((depth) => depth === 0 || place.node(depth).childCount === 1)
  return place.depth > 0 && isAlone ? place.before(1) : undefined
}

/** Where the first text of the block there begins. */
function findText(doc: Node, position: number): number {
  let place = position + 1
  for (let block = doc.nodeAt(position); block && !block.isTextblock; block = block.firstChild) place++
  return place
}

const range = (length: number) => Array.from({ length }, (_, index) => index)

/** Where the paragraph of a pinned page is now. */
function followBlock(doc: Node, { pmPos, content }: SermonProjectionSlide, changes: TextChanges | undefined) {
  const pos = changes && pmPos !== undefined ? findBlock(doc, pmPos, changes) : undefined
  const block = pos === undefined ? null : doc.nodeAt(pos)
  if (pos === undefined || !block?.textContent.trim()) return
  // A new line above it takes its place.
  const below = pos + block.nodeSize
  const next = doc.nodeAt(below)
  const isPushedDown = next && readsAs(next, content) && !readsAs(block, content)
  return isPushedDown ? below : pos
}

const readsAs = (block: Node, content: string | undefined) => escapeHtml(readBlock(block)) === content

function readPinned(doc: Node, position: number, page: SermonProjectionSlide) {
  const pinned = describePinned(readBlock(doc.nodeAt(position)!))
  return pinned.content === page.content ? {} : pinned
}

/**
 * Looks up the Scripture that isn't known yet. What the `opened` pages quote stays in the Bible that they have it from.
 * What was set on the pages meanwhile, `getLatest` tells. The further pages of a long passage count as gone until its words
 * are there.
 */
export async function completePages(
  pages: Pages,
  known: KnownPassages,
  getLatest: () => KeptPages,
  opened: Pages = [],
): Promise<Pages> {
  const resolved = await resolveProjectionVerses(
    pages.filter((page) => !isPinned(page)),
    known,
    opened,
  )
  const { projectionSlides, gonePages } = getLatest()
  return mergeSlideUserState(resolved, [...gonePages.filter((page) => !isPinned(page)), ...projectionSlides])
}
