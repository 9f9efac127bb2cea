/*
 * Turns the kind of a sermon page into a translated label and a fixed colour, keeping nothing
 * between calls, so the label is in the language of the t passed in.
 */
import type { TFunction } from 'i18next'

interface SermonProjectionMeta {
  readonly label: string
  readonly color: string
}

/** How a kind of sermon page is called and marked. Kinds of later versions keep their own name. */
export function getSermonProjectionMeta(
  projectionType: string,
  t: TFunction<'editor'>,
): SermonProjectionMeta {
  switch (projectionType) {
    case 'title':
      return { label: t('preview.sermonTitle'), color: '#e0c060' }
    case 'heading':
      return { label: t('preview.sermonHeading'), color: '#4dabf7' }
    case 'verse':
      return { label: t('preview.sermonVerse'), color: '#b197fc' }
    case 'points':
      return { label: t('preview.sermonPoints'), color: '#69db7c' }
    case 'table':
      return { label: t('preview.sermonTable'), color: '#5c7cfa' }
    case 'image':
      return { label: t('preview.sermonImage'), color: '#ffa94d' }
    case 'custom':
      return { label: t('preview.sermonCustom'), color: '#ff6b6b' }
    // Since the parameter is a plain string, the compiler doesn't report a kind without a case:
    // 'quote' would come back untranslated as 'quote', in grey.
    default:
      return { label: projectionType, color: '#999' }
  }
}
