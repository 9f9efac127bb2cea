import type { ImagePage } from '../../../bridge/records'
import { fileNameOf } from '../../system/file-name'
import i18n from '../../texts'

/** A page that shows an image file where it lies. */
export function toExternalImagePage(filePath: string, index: number): ImagePage {
  return { index, imageUrl: filePath, thumbnailUrl: filePath, sourcePath: filePath, storageMode: 'external' }
}

/** The same pages, numbered in their order. */
export function normalizePages(pages: readonly ImagePage[]): ImagePage[] {
  return pages.map((page, index) => ({ ...page, index }))
}

export function getPageFileName(page?: ImagePage | null): string {
  return fileNameOf(page?.sourcePath || page?.imageUrl || '')
}

/** The file name as a title: without its extension, or the default title when nothing is left. */
export function getBaseFileName(page?: ImagePage | null): string {
  return getPageFileName(page).replace(/\.[^.]+$/, '') || i18n.t('editor:image.defaultTitle')
}
