import { Extension } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import { findNamedSermon, findSermonInDoc, readHeading } from '../../manuscript/document-pages'
import { isNotesHeading, isSermonHeading, NOTES_END } from '../../program/sermon-text/preparation'
import { isPutIn, TEXT_NUMBER } from './text-number'

/** Whether there are notes. "讲章预备" may also be the beginning of a longer heading that somebody types. */
const notesAreMeant = new PluginKey<boolean>('notesAreMeant')

/**
 * Headings tell where the notes end, until the preacher gives them other names, moves or deletes them. Then the last block
 * of the notes is marked: nobody else may read them because of a title.
 */
export const PrivateNotes = Extension.create({
  name: 'privateNotes',
  addProseMirrorPlugins: () => [keepNotesPrivate()],
})

const keepNotesPrivate = () =>
  new Plugin<boolean>({
    key: notesAreMeant,
    state: {
      init: () => false,
      apply: (tr, wereMeant, _before, state) =>
        isMarked(tr.doc) ||
        (findNamedSermon(tr.doc) !== undefined && (wereMeant || isPutIn(tr) || !isInHeading(state))),
    },
    appendTransaction(transactions, before, state) {
      const isEdit =
        transactions.some(({ docChanged }) => docChanged) &&
        // The history brings the marks back with the text.
        !transactions.some(isHistoryTransaction) &&
        before.doc.attrs[TEXT_NUMBER] === state.doc.attrs[TEXT_NUMBER]
      if (!isEdit) return null
      if (!notesAreMeant.getState(before)) {
        // A whole manuscript brings its notes. A single one put into a sermon doesn't hide what stands above it.
        const isPart = hasWords(before.doc, 0, before.doc.content.size) && !isMarked(before.doc)
        return isPart ? markEnd(state, 0) : null
      }
      const { doc } = state
      const named = findNamedSermon(doc, true)
      let end = followEnd(transactions, before, state)
      if (named !== undefined && isSaidAnew(named, end, before, state))
        end = Math.min(named, doc.content.size)
      const told = hasNotesHeading(doc) ? findNamedSermon(doc) : undefined
      return markEnd(state, told !== undefined && isSamePlace(doc, told, end) ? 0 : end)
    },
  })

const isMarked = (doc: Node) => doc.children.some(({ attrs }) => attrs[NOTES_END])
const hasNotesHeading = (doc: Node) => doc.children.some((block) => isNotesHeading(readHeading(block)))
const isInHeading = ({ selection }: EditorState) => selection.$head.parent.type.name === 'heading'

/** Where the notes of before end now. */
function followEnd(
  transactions: readonly Transaction[],
  before: EditorState,
  { doc, selection }: EditorState,
) {
  const end = Math.min(findSermonInDoc(before.doc)!, before.doc.content.size)
  const notes = new Set<Node>()
  before.doc.forEach((block, position) => {
    if (position < end && block.content.size > 0) notes.add(block)
  })
  const mapping = new Mapping(transactions.flatMap((tr) => tr.mapping.maps))
  const isReplaced = mapping.mapResult(end).deletedAcross || !doc.children.some((block) => notes.has(block))
  if (!isReplaced) return toGap(doc, mapping.map(end))
  // A text that was copied with its notes and put over them says itself where they end.
  let brought = 0
  doc.forEach((block, position) => {
    if (block.attrs[NOTES_END] && !before.doc.children.includes(block)) brought = position + block.nodeSize
  })
  if (brought > 0) return brought
  // Another text was put over the end. A note that is still there was only passed by its neighbour, unless it was moved.
  let place = toGap(doc, mapping.map(Math.max(end - 1, 0), -1))
  const moved = selection.$head.depth > 0 ? selection.$head.node(1) : undefined
  doc.forEach((block, position) => {
    if (position >= place && notes.has(block) && block !== moved) place = position + block.nodeSize
  })
  return place
}

/** Between two blocks. One that has some of the notes left in it belongs to them. */
function toGap(doc: Node, position: number): number {
  const place = doc.resolve(position)
  if (place.depth === 0) return position
  const isAtStart = !hasWords(doc, place.start(1), position)
  return isAtStart ? place.before(1) : place.after(1)
}

/** Whether a heading tells another end than before, and is to be believed. */
function isSaidAnew(named: number, end: number, before: EditorState, state: EditorState): boolean {
  const heading = state.doc.nodeAt(Math.min(named, state.doc.content.size))
  const isOfSermon = heading !== null && isSermonHeading(readHeading(heading))
  // Notes that had no end yet get one.
  const hadNoEnd = findSermonInDoc(before.doc) === Number.POSITIVE_INFINITY
  if (hadNoEnd && (isOfSermon || !isMarked(before.doc))) return true
  // The sermon's own heading was written anew, at the end of the notes or further down. It never shows any of them.
  return isOfSermon && !isInHeading(state) && !hasWords(state.doc, named + heading.nodeSize, end)
}

/** Lines and empty blocks may stand between the two. */
const isSamePlace = (doc: Node, one: number, other: number) =>
  !hasWords(doc, Math.min(one, other), Math.min(Math.max(one, other), doc.content.size))

function hasWords(doc: Node, from: number, to: number): boolean {
  const isPicture = ({ type }: Node) => (type.name === 'image' ? '…' : '')
  return from < to && doc.textBetween(from, to, '', isPicture).trim() !== ''
}

/** Marks the block that ends there, and no other one; none when there are no notes. */
function markEnd({ doc, tr }: EditorState, end: number): Transaction | null {
  const isThere = hasWords(doc, 0, end)
  doc.forEach((block, position) => {
    const isEnd = isThere && position + block.nodeSize === end
    if (block.attrs[NOTES_END] !== isEnd) tr.setNodeAttribute(position, NOTES_END, isEnd)
  })
  return tr.docChanged ? tr : null
}
