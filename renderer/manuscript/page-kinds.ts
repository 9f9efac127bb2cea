/*
 * Gives a page of the screens its label, its colour and a short line of text. Label and colour
 * come from one table in which only its own keys count, so a kind that isn't there shows its raw
 * name in grey.
 */
import type { SermonProjectionSlide, SermonProjectionType } from '../../bridge/records/program'

/**
 * A kind added to SermonProjectionType doesn't compile until it has an entry here.
 */
const KINDS: Readonly<Record<SermonProjectionType, { readonly label: string; readonly color: string }>> = {
  title: { label: '标题', color: '#ffa94d' },
  heading: { label: '大纲', color: '#4dabf7' },
  verse: { label: '经文', color: '#b197fc' },
  points: { label: '要点', color: '#69db7c' },
  image: { label: '图片', color: '#ff8787' },
  custom: { label: '自定义', color: '#ffd43b' },
  table: { label: '表格', color: '#20c997' },
}

/** Pages of later versions may be of kinds that this one doesn't know. */
const findKind = (kind: string) =>
  Object.hasOwn(KINDS, kind) ? KINDS[kind as SermonProjectionType] : undefined

export const getProjectionTypeLabel = (kind: string): string => findKind(kind)?.label ?? kind
export const getProjectionTypeColor = (kind: string): string => findKind(kind)?.color ?? '#868e96'

const TABLE_TEXT_LENGTH = 40

/** A page in a few words. */
export function getSlidePreviewText(page: SermonProjectionSlide): string {
  const { projectionType, title, items, content, imageCaption } = page
  switch (projectionType) {
    case 'title':
    case 'heading':
      return title || ''
    case 'verse':
      return title || '引用'
    case 'points':
      return items?.join(' / ') ?? ''
    case 'image':
      return imageCaption || '图片'
    case 'custom':
      return title || content || ''
    case 'table': {
      // Tags become blanks first, so that neighbouring cells holding A and B give "A B" and not
      // "AB". Of 41 letters 40 stay, with three dots; 40 letters stay whole.
      const text = (content ?? '')
        .replace(/<[^<>]*>/g, ' ')
        .replace(/\s+/g, ' ')
        .trim()
      return text.length > TABLE_TEXT_LENGTH ? `${text.slice(0, TABLE_TEXT_LENGTH)}...` : text
    }
    default:
      return ''
  }
}
