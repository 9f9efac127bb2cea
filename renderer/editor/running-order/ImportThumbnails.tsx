/*
 * Draws a row of small tiles for one programme item, so that it can be recognised before it is
 * imported. The kind of the item decides between tiles of text and tiles of pictures; songs, page
 * documents and image items get one tile for each section or page, the other known kinds a single
 * one. Text is cut short where it may be long, and pictures pass through the file address and the
 * small-picture hook before they are shown.
 */
import { FilePdfOutlined, FilePptOutlined, PictureOutlined, PlayCircleOutlined } from '@ant-design/icons'
import type { CSSProperties, ReactNode } from 'react'
import type { SermonSlide, Slide } from '../../../bridge/records/program'
import { getSectionContent, getSectionStyle } from '../../program/sections'
import { splitMarkdown } from '../../program/sermon-text/manuscript'
import { readSermon } from '../../program/sermon-text/preparation'
import { useFileUrl } from '../../system/resource-folders'
import { useSmallPicture } from '../../system/small-picture'
import i18n from '../../texts'
import { getCardText } from '../preview/section-style'
import { toPlainText } from '../preview/sermon-page'
import styles from './ImportPreviewModal.module.css'

/** Small pictures of what an item holds, one for each of its pages. */
export function ImportThumbnails({ slide }: { readonly slide: Slide }) {
  return <div className={styles.tiles}>{tilesOf(slide)}</div>
}

function tilesOf(slide: Slide): ReactNode {
  switch (slide.type) {
    case 'lyrics':
      return slide.sections.map((section, index) => (
        <TextTile key={index} number={index + 1} style={getCardText(getSectionStyle(section)?.text)}>
          {getSectionContent(section)}
        </TextTile>
      ))
    // Both kinds have pages of the same shape and differ here only in name and icon.
    case 'ppt':
    case 'pdf': {
      const [name, icon] =
        slide.type === 'ppt'
          ? ['PPT', <FilePptOutlined key="icon" />]
          : ['PDF', <FilePdfOutlined key="icon" />]
      // The number shown comes from the page's own index, so index 0 reads 1, while the React key
      // is the place in the list. An empty thumbnail address falls through to the full picture
      // just as a missing one does.
      return slide.pages.map(({ index, thumbnailUrl, imageUrl }, position) => (
        <PictureTile
          key={position}
          number={index + 1}
          path={thumbnailUrl || imageUrl}
          alt={`${name} ${index + 1}`}
          icon={icon}
        />
      ))
    }
    case 'image':
      return slide.pages.map(({ index, imageUrl }, position) => (
        <PictureTile
          key={position}
          number={index + 1}
          path={imageUrl}
          alt={i18n.t('program:importPreview.picture', { number: index + 1 })}
          icon={<PictureOutlined aria-hidden />}
        />
      ))
    case 'bible':
      return <TextTile>{slide.title}</TextTile>
    // Without a thumbnail the path is undefined, and the tile shows the play icon instead.
    case 'video':
      return (
        <PictureTile
          path={slide.thumbnailUrl}
          alt={slide.title}
          icon={<PlayCircleOutlined style={{ fontSize: 24 }} />}
        />
      )
    case 'announcement':
      // Sixty characters are cut without an ellipsis; a shorter text stays whole.
      return <TextTile heading={slide.title}>{slide.content.slice(0, 60)}</TextTile>
    case 'sermon':
      // An empty title in the manuscript counts as none, and the item's own title takes its place.
      return <TextTile heading={slide.manuscriptMeta?.title || slide.title}>{sermonExcerpt(slide)}</TextTile>
    default:
      // A kind of a later version: the header alone names it.
      slide satisfies never
      return null
  }
}

/**
 * The first text that isn't empty wins: scripture, title of the first page, its content, the first
 * 80 characters of the manuscript, then a translated word. A sermon without pages has no
 * firstPage, hence the optional access. Using ?? instead would stop at an empty string and leave
 * the tile blank.
 */
function sermonExcerpt({ manuscript, manuscriptMeta, projectionSlides }: SermonSlide): string {
  const firstPage = projectionSlides[0]
  return (
    manuscriptMeta?.scripture ||
    toPlainText(firstPage?.title) ||
    toPlainText(firstPage?.content) ||
    readSermon(splitMarkdown(manuscript).body).slice(0, 80) ||
    i18n.t('program:importPreview.sermon')
  )
}

interface TextTileProps {
  readonly number?: number
  /**
   * When given, it stands in bold above the text, and the text is dimmed.
   */
  readonly heading?: string
  readonly style?: CSSProperties
  readonly children: string
}

function TextTile({ number, heading, style, children }: TextTileProps) {
  return (
    <div className={styles.tile}>
      {number !== undefined && <span className={styles.number}>{number}</span>}
      <div className={styles.words} style={style}>
        {heading !== undefined && <strong>{heading}</strong>}
        <span className={heading === undefined ? undefined : styles.dim}>{children}</span>
      </div>
    </div>
  )
}

interface PictureTileProps {
  readonly number?: number
  /**
   * Undefined means there is no picture at all, which is what brings up the icon.
   */
  readonly path: string | undefined
  readonly alt: string
  readonly icon: ReactNode
}

/**
 * There are three outcomes: a source shows the picture, no path shows the icon, and a path whose
 * small picture has no source shows neither. The icon thus doesn't flash up where a picture is
 * expected.
 */
function PictureTile({ number, path, alt, icon }: PictureTileProps) {
  const toUrl = useFileUrl()
  const small = useSmallPicture(toUrl(path))
  return (
    <div className={styles.tile}>
      {number !== undefined && <span className={styles.number}>{number}</span>}
      {small.src ? <img {...small} alt={alt} draggable={false} /> : !path && icon}
    </div>
  )
}
