import {
  BookOutlined,
  FilePdfOutlined,
  FilePptOutlined,
  NotificationOutlined,
  PictureOutlined,
  PlaySquareOutlined,
  QuestionCircleOutlined,
} from '@ant-design/icons'
import type { ComponentType, CSSProperties, ReactNode } from 'react'
import type { SlideType } from '../../bridge/records'

interface IconProps {
  readonly style?: CSSProperties
  readonly 'aria-hidden'?: boolean
}

interface ItemKind {
  readonly color: string
  readonly Icon: ComponentType<IconProps>
}

const Note = (props: IconProps) => <span {...props}>♪</span>

const kinds: Readonly<Record<SlideType, ItemKind>> = {
  bible: { color: '#1890ff', Icon: BookOutlined },
  lyrics: { color: '#e91e63', Icon: Note },
  announcement: { color: '#fa8c16', Icon: NotificationOutlined },
  ppt: { color: '#f5222d', Icon: FilePptOutlined },
  pdf: { color: '#52c41a', Icon: FilePdfOutlined },
  video: { color: '#722ed1', Icon: PlaySquareOutlined },
  image: { color: '#ff7875', Icon: PictureOutlined },
  sermon: { color: '#13c2c2', Icon: BookOutlined },
}

/** The kind's name always stands beside it. */
const drawIcon = ({ Icon }: ItemKind, style?: CSSProperties) => <Icon aria-hidden style={style} />

/** The kinds that can be inserted into the running order, in the order of its menu. */
export const insertTypes: readonly SlideType[] = [
  'bible',
  'lyrics',
  'announcement',
  'ppt',
  'pdf',
  'video',
  'image',
  'sermon',
]

const forEachKind = <T,>(describe: (kind: ItemKind, type: SlideType) => T) =>
  Object.fromEntries(insertTypes.map((type) => [type, describe(kinds[type], type)])) as Record<SlideType, T>

interface TypeConfig {
  readonly icon: ReactNode
  readonly color: string
}

/** Icon and colour of each kind for the preview of another programme file. */
export const typeConfig: Readonly<Record<SlideType, TypeConfig>> = forEachKind((kind) => ({
  icon: drawIcon(kind),
  color: kind.color,
}))

/** The icons of the running order. */
export const typeIcons: Readonly<Record<SlideType, ReactNode>> = forEachKind((kind, type) =>
  drawIcon(kind, type === 'lyrics' ? { fontSize: 14 } : undefined),
)

/** The icons of the template browser, each in its kind's colour. */
export const coloredTypeIcons: Readonly<Record<SlideType, ReactNode>> = forEachKind((kind, type) =>
  drawIcon(kind, { color: kind.color, ...(type === 'lyrics' && { fontSize: 12 }) }),
)

// A programme written by a later version may hold kinds that this one doesn't know.

export function getTypeConfig(type: string): TypeConfig {
  return Object.hasOwn(typeConfig, type) ? typeConfig[type as SlideType] : { icon: null, color: '#999' }
}

export function getTypeIcon(type: string): ReactNode {
  return Object.hasOwn(typeIcons, type) ? (
    typeIcons[type as SlideType]
  ) : (
    <QuestionCircleOutlined aria-hidden />
  )
}
