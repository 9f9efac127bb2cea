import type { SermonFile, SermonItemNews, SermonSaveOutcome, SermonSavePayload } from '../records'
import { message, push, request } from './rows'

/** What only the preacher's window needs; its page reaches it as `sermonDesk`. */
export const sermonDesk = {
  /** The page hears from now on. */
  startListening: message<() => void>('SERMON_PAGE_LISTENS'),
  /**
   * What isn't saved yet, for the case that the page can't save it any more: the sermon being written, or null when the
   * editor has all of it, and those that the window has left.
   */
  keepDraft:
    message<(draft: SermonSavePayload | null, left: readonly SermonSavePayload[]) => void>(
      'KEEP_SERMON_DRAFT',
    ),
  onItemChanged: push<[news: SermonItemNews]>('SERMON_ITEM_CHANGED'),
  /** `outcome`: of a save that somebody has pressed for. */
  onFileChanged: push<[file: SermonFile, outcome?: SermonSaveOutcome]>('SERMON_FILE_CHANGED'),
  /**
   * the path of a copy on this computer; null when the address leads to no picture. `isAsked`: somebody wants to see it,
   * else only a copy that is here already counts.
   */
  fetchPicture: request<(address: string, isAsked: boolean) => string | null>('FETCH_SERMON_PICTURE'),
  /** the address of a lasting copy; null when the pasted picture stays where it is */
  keepPastedPicture: request<(address: string) => string | null>('KEEP_PASTED_PICTURE'),
}
