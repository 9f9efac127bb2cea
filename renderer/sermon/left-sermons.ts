import type { SermonItem } from './save-queue'
import type { SermonState } from './sermon-document'

/** Sermons that this window has left before the editor held their last words, as they were then. */
export const leftSermons = new Map<SermonItem, SermonState>()
