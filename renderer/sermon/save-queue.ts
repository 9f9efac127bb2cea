import { createLane } from '../../bridge/lanes'
import type { ProgramMark, SermonSavePayload, SermonSaveWish } from '../../bridge/records'
import { sermonAPI } from '../system/sermon'

/** How long the editor may take to say that it holds a sermon; it may have a service to run. */
const ANSWER_TIMEOUT_MS = 15_000

/** One sermon in the hands of this window. */
export interface SermonItem {
  /** the programme it belongs to */
  readonly mark: ProgramMark
  /** names it also while it has no item in the running order */
  readonly draftId: string
  slideId: string | null
}

const answers = new Map<string, (slideId: string) => void>()
const inLine = createLane(1)

/** Hears which item each saved sermon has become. */
export function listenForItems(): () => void {
  return sermonAPI.onSlideIdUpdate((slideId, draftId) => answers.get(draftId)?.(slideId))
}

/**
 * One save after another, so that a new sermon has its id before it is saved again. What is saved is asked for when its
 * turn comes. Fails when the editor doesn't take it.
 */
export function saveInTurn(
  item: SermonItem,
  compose: () => Promise<Omit<SermonSavePayload, keyof SermonItem>>,
  wish?: SermonSaveWish,
): Promise<void> {
  return inLine(async () => {
    const payload = { ...(await compose()), ...item }
    const answer = waitForItem(item)
    // The request may fail first, and nobody waits for the answer then.
    answer.catch(() => {})
    await sermonAPI.saveToProgram(payload, wish)
    await answer
  })
}

const waitForItem = (item: SermonItem) =>
  new Promise<void>((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('编辑窗口没有回应')), ANSWER_TIMEOUT_MS)
    // An answer that comes late still names the item.
    answers.set(item.draftId, (slideId) => {
      clearTimeout(timer)
      item.slideId = slideId
      resolve()
    })
  })

/** Ends when everything handed over so far has been answered, or given up. */
export const allSaved = () => inLine(async () => {})
