import type { MediaKind } from './hostile-media'

/** What takes a file of each kind in; a manuscript is opened in a window of its own. */
export const OPERATIONS = {
  deck: 'importPPT',
  PDF: 'importPDF',
  picture: 'importBackgroundImage',
  film: 'importVideo',
  'moving background': 'importBackgroundVideo',
  font: 'importCustomFont',
} as const satisfies Partial<Record<MediaKind, string>>

/** What they answer, as far as an item needs it; or why the file was refused. */
export interface TakenMedia {
  readonly error?: string
  readonly localPath?: string
  readonly font?: { readonly family: string }
}

export const LAST_ITEM = { type: 'announcement', id: 'last', title: '终', content: '平安' }

/** Items that show what was taken in, wherever it can be shown. */
export function itemsWith(kind: keyof typeof OPERATIONS, filePath: string, taken: TakenMedia): object[] {
  const id = filePath
  const notice = { type: 'announcement', id, title: kind, content: '光' }
  switch (kind) {
    case 'deck':
    case 'PDF':
      return [{ type: 'pdf', id, title: kind, filePath, pages: taken, currentPage: 0 }]
    case 'film':
      return [{ ...taken, type: 'video', id, title: kind, filePath }]
    case 'moving background':
      return [{ ...notice, style: { background: { type: 'video', path: taken.localPath } } }]
    case 'font':
      return [{ ...notice, style: { text: { fontFamily: taken.font?.family } } }]
    case 'picture': {
      const page = { index: 0, imageUrl: filePath, thumbnailUrl: filePath, sourcePath: filePath }
      const pages = [{ ...page, storageMode: 'external' }]
      return [
        { ...notice, style: { background: { type: 'image', path: taken.localPath } } },
        { type: 'image', id: `${id} 2`, title: kind, pages, currentPage: 0 },
      ]
    }
  }
}
