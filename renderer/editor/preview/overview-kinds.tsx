/*
 * Gives the overview an icon, a name and a colour for each kind of item. One function builds the
 * whole table with the given translation and the other looks a kind up in it, so a caller can
 * build the table once and use it for many items.
 */
import type { TFunction } from 'i18next'
import type { ReactNode } from 'react'
import type { SlideType } from '../../../bridge/records/program'
import { typeIcons } from '../../program/item-kinds'

export interface OverviewKind {
  readonly icon: ReactNode
  readonly label: string
  readonly color: string
}

export function getOverviewTypeConfig(t: TFunction<'editor'>): Readonly<Record<SlideType, OverviewKind>> {
  return {
    bible: { icon: typeIcons.bible, label: t('preview.typeBible'), color: '#1890ff' },
    lyrics: {
      icon: <span style={{ fontSize: 12 }}>♪</span>,
      label: t('preview.typeLyrics'),
      color: '#e91e63',
    },
    announcement: { icon: typeIcons.announcement, label: t('preview.typeAnnouncement'), color: '#fa8c16' },
    ppt: { icon: typeIcons.ppt, label: t('preview.typePPT'), color: '#f5222d' },
    pdf: { icon: typeIcons.pdf, label: t('preview.typePDF'), color: '#52c41a' },
    video: { icon: typeIcons.video, label: t('preview.typeVideo'), color: '#722ed1' },
    image: { icon: typeIcons.image, label: t('preview.typeImage'), color: '#faad14' },
    sermon: { icon: typeIcons.sermon, label: t('preview.typeSermon'), color: '#13c2c2' },
  }
}

/** An item written by a later version keeps the name of its kind. */
export function getOverviewKind(kinds: ReturnType<typeof getOverviewTypeConfig>, type: string): OverviewKind {
  // Asks for own keys only: a type such as "toString" would otherwise find what objects inherit.
  // An unknown type gets grey and no icon.
  return Object.hasOwn(kinds, type) ? kinds[type as SlideType] : { icon: null, label: type, color: '#999' }
}
