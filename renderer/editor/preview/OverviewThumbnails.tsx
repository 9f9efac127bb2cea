/*
 * Turns one item of the program into a row of buttons, one for each part that can be shown, or a
 * single one where the item has no parts. OverviewThumbnails picks the branch by slide type, and
 * each branch spreads the shared props into Thumbnail, adding its own index, label and content. A
 * thumbnail is active when its item is current and its index matches the item's place. All clicks
 * end in handleOverviewItemClick with the item's index and, where there is one, the part's.
 */
import { PlayCircleOutlined } from '@ant-design/icons'
import type { CSSProperties, ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import {
  type BibleSlide,
  DEFAULT_OUTPUT,
  type LyricsSlide,
  type ProjectionProfile,
  type SermonSlide,
  type Slide,
} from '../../../bridge/records/program'
import type { SlideStyle } from '../../../bridge/records/style'
import { getPlace } from '../../program/cursors'
import { getSlideStyle } from '../../program/payload'
import { renderBibleFrame } from '../../program/scripture-html'
import { getSectionContent } from '../../program/sections'
import { Markup } from '../../slides/Markup'
import { getFrameLabel } from './bible-frame-label'
import card from './card.module.css'
import styles from './OverviewThumbnails.module.css'
import { PAGE_KINDS, PagePicture } from './PageGrid'
import { handleOverviewItemClick, type PagedSlide } from './pick-page'
import { getCardText, getEffectiveSectionStyle } from './section-style'
import { getSermonProjectionMeta } from './sermon-meta'

interface GroupProps<Item extends Slide = Slide> {
  readonly slide: Item
  readonly slideIndex: number
  readonly isCurrent: boolean
  readonly icon: ReactNode
  /** the item's background, for thumbnails that show text */
  readonly ground: CSSProperties | undefined
  readonly profile: ProjectionProfile | null
  readonly defaultStyle: SlideStyle
}

/** Everything of an item that can be put on the screens by itself. */
export function OverviewThumbnails(props: GroupProps) {
  const { slide } = props
  switch (slide.type) {
    case 'lyrics':
      // The slide is passed again after the spread because the switch narrows the local variable
      // and not props; without it the types wouldn't fit.
      return <Sections {...props} slide={slide} />
    case 'ppt':
    case 'pdf':
    case 'image':
      return <Pages {...props} slide={slide} />
    case 'bible':
      return <Screens {...props} slide={slide} />
    case 'sermon':
      return <SermonPages {...props} slide={slide} />
    case 'video':
      // No subIndex is given here or for an announcement, so the click passes undefined and being
      // the current item is enough to be active.
      return (
        <Thumbnail {...props} isActive={props.isCurrent} isPicture>
          {slide.thumbnailUrl ? (
            <PagePicture path={slide.thumbnailUrl} name={slide.title} />
          ) : (
            <PlayCircleOutlined className={styles.placeholder} aria-label={slide.title} />
          )}
        </Thumbnail>
      )
    case 'announcement':
      return (
        <Thumbnail {...props} isActive={props.isCurrent}>
          <strong>{slide.title}</strong>
          <span>{slide.content.slice(0, 60)}</span>
        </Thumbnail>
      )
    default:
      // Makes the compiler reject this switch when a slide type is added without a case. Should an
      // unknown type turn up at run time, nothing is drawn for it.
      slide satisfies never
      return null
  }
}

function Sections(props: GroupProps<LyricsSlide>) {
  const { slide, isCurrent, profile } = props
  // The text style is worked out for each section, since a section can differ from the rest of its
  // song. The place within the song counts just for the current item; otherwise each song would
  // have a marked section.
  return slide.sections.map((section, index) => (
    <Thumbnail
      {...props}
      key={index}
      subIndex={index}
      number={index + 1}
      isActive={isCurrent && index === getPlace(slide)}
      textStyle={getCardText(getEffectiveSectionStyle(slide, index, section, profile)?.text)}
    >
      <span>{getSectionContent(section)}</span>
    </Thumbnail>
  ))
}

function Pages(props: GroupProps<PagedSlide>) {
  const { slide, isCurrent, icon } = props
  // Key, number and jump target all use page.index and not the position in the array, so it must
  // be unique within the item. It counts from zero: index 4 is shown as 5.
  return slide.pages.map((page) => {
    // With || an empty thumbnailUrl also falls back to the full image, which ?? would not do.
    const path = page.thumbnailUrl || page.imageUrl
    const name = `${PAGE_KINDS[slide.type].pageName} ${page.index + 1}`
    return (
      <Thumbnail
        {...props}
        key={page.index}
        subIndex={page.index}
        number={page.index + 1}
        isActive={isCurrent && page.index === getPlace(slide)}
        isPicture
      >
        <PagePicture
          path={path}
          name={name}
          placeholder={<span className={styles.placeholder}>{icon}</span>}
        />
      </Thumbnail>
    )
  })
}

function Screens(props: GroupProps<BibleSlide>) {
  const { slide, isCurrent, profile, defaultStyle } = props
  // Each output breaks the passage into its own frames, so both the list and the current position
  // are looked up by profile, or under DEFAULT_OUTPUT when there is none.
  const { frames = [], currentFrame = 0 } = slide.framesByProfile?.[profile?.id ?? DEFAULT_OUTPUT] ?? {}
  // Before there are frames for this output, the passage still gets one thumbnail with its title,
  // so it can be clicked.
  if (frames.length === 0) {
    return (
      <Thumbnail {...props} isActive={isCurrent}>
        <strong>{slide.title}</strong>
      </Thumbnail>
    )
  }
  // The alignment stands after the spread so that it wins over the one from the slide's style.
  const textStyle = {
    ...getCardText(getSlideStyle(defaultStyle, slide, profile).text),
    textAlign: 'left',
  } as const
  return frames.map((frame, index) => {
    // A frame refers to its passage by index. If that passage doesn't exist the frame is left out,
    // while the others keep their numbers and jump targets.
    const passage = slide.passages[frame.passageIndex]
    return (
      passage && (
        <Thumbnail
          {...props}
          key={index}
          subIndex={index}
          number={index + 1}
          label={getFrameLabel(slide, frame)}
          isActive={isCurrent && index === currentFrame}
          textStyle={textStyle}
        >
          <Markup as="span" className={styles.scripture} html={renderBibleFrame(passage, frame)} />
        </Thumbnail>
      )
    )
  })
}

function SermonPages(props: GroupProps<SermonSlide>) {
  const { slide, isCurrent } = props
  const { t } = useTranslation('editor')
  // A page title holds markup and goes through Markup; a page without one shows its bare
  // projectionType as plain text.
  return slide.projectionSlides.map((page, index) => {
    const { label, color } = getSermonProjectionMeta(page.projectionType, t)
    return (
      <Thumbnail
        {...props}
        key={index}
        subIndex={index}
        number={index + 1}
        label={label}
        labelColor={color}
        isActive={isCurrent && index === getPlace(slide)}
      >
        {page.title ? <Markup as="span" html={page.title} /> : <span>{page.projectionType}</span>}
      </Thumbnail>
    )
  })
}

interface ThumbnailProps {
  readonly slideIndex: number
  /** the section, page or screen; absent for an item that has only one */
  readonly subIndex?: number
  readonly number?: number
  readonly label?: string
  readonly labelColor?: string
  readonly isActive: boolean
  readonly isPicture?: boolean
  readonly ground: CSSProperties | undefined
  readonly textStyle?: CSSProperties
  readonly children: ReactNode
}

/**
 * The callers spread all their group props into this, so it takes out what it needs by name and
 * passes nothing on to the button wholesale.
 */
function Thumbnail(props: ThumbnailProps) {
  const {
    slideIndex,
    subIndex,
    number,
    label,
    labelColor,
    isActive,
    isPicture,
    ground,
    textStyle,
    children,
  } = props
  // A picture gets no inline style, as the ground is meant for text. For text, textStyle comes
  // second and wins where both set the same property.
  return (
    <button
      type="button"
      className={`${card.card} ${isPicture ? styles.picture : styles.text}`}
      style={isPicture ? undefined : { ...ground, ...textStyle }}
      aria-current={isActive || undefined}
      onClick={() => {
        handleOverviewItemClick(slideIndex, subIndex)
      }}
    >
      {number !== undefined && <span className={`${card.number} ${styles.number}`}>{number}</span>}
      {label && (
        <span className={styles.label} style={{ color: labelColor }}>
          {label}
        </span>
      )}
      {isPicture ? children : <span className={styles.words}>{children}</span>}
    </button>
  )
}
