/*
 * Draws the program as a list of groups, each with a header and a strip of thumbnails on the
 * item's own background. Overview reads the store and hands the profile and default style down, so
 * a memoized group can be skipped while its props stay the same. Long programs are drawn in
 * portions through useDrawnInTurn. Each group gets its background from getSlideThumbBg, which
 * separates a film, laid once behind the strip, from the style that the text thumbnails carry.
 */
import { type CSSProperties, memo, useEffect, useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ProjectionProfile, Slide } from '../../../bridge/records/program'
import type { SlideStyle } from '../../../bridge/records/style'
import { useProgramStore } from '../../program/store'
import { computeEffectiveSlideStyle } from '../../program/style'
import { cssUrl } from '../../slides/css-url'
import { useFileUrl } from '../../system/resource-folders'
import { useActiveProfile, useShownCanvas } from './displayed'
import styles from './Overview.module.css'
import { OverviewThumbnails } from './OverviewThumbnails'
import { getOverviewKind, getOverviewTypeConfig, type OverviewKind } from './overview-kinds'
import { useDrawnInTurn } from './use-drawn-in-turn'
import { useKeptInView } from './use-kept-in-view'

/** A group is at least as high as its heading and one row of pictures. */
const MOST_IN_SIGHT = 12

/** The whole service on one page: every part of every item, a click away from the screens. */
export function Overview() {
  const { t } = useTranslation('editor')
  const program = useProgramStore((state) => state.program)
  const currentIndex = useProgramStore((state) => state.currentIndex)
  const defaultStyle = useProgramStore((state) => state.defaultStyle)
  const profile = useActiveProfile()
  const { width, height } = useShownCanvas()
  const kinds = useMemo(() => getOverviewTypeConfig(t), [t])
  // Undefined when the program is empty, hence the optional id below.
  const current = program[currentIndex]
  // The slide object itself is passed along and not its index, so an update that replaces the
  // current item also counts as a change.
  const list = useKeptInView(true, current?.id, current)
  // The groups up to the current one are asked for at once, as it must exist before it can be
  // brought into view. With 40 items and current index 19 that is max(20, 12) = 20; with index 3
  // it is 12.
  const drawn = useDrawnInTurn(program.length, Math.max(currentIndex + 1, MOST_IN_SIGHT))
  return (
    <div
      className={styles.overview}
      ref={list}
      style={{ '--card-shape': `${width} / ${height}` } as CSSProperties}
    >
      {program.slice(0, drawn).map((slide, index) => (
        <OverviewGroup
          key={slide.id}
          slide={slide}
          slideIndex={index}
          isCurrent={index === currentIndex}
          kind={getOverviewKind(kinds, slide.type)}
          profile={profile}
          defaultStyle={defaultStyle}
        />
      ))}
    </div>
  )
}

interface OverviewGroupProps {
  readonly slide: Slide
  readonly slideIndex: number
  readonly isCurrent: boolean
  readonly kind: OverviewKind
  readonly profile: ProjectionProfile | null
  readonly defaultStyle: SlideStyle
}

const OverviewGroup = memo(function OverviewGroup(props: OverviewGroupProps) {
  const { slide, slideIndex, isCurrent, kind, profile, defaultStyle } = props
  const toUrl = useFileUrl()
  // Besides saving the work, the memo keeps ground the same object between renders for as long as
  // these four inputs are unchanged.
  const { video, ground } = useMemo(
    () => getSlideThumbBg(slide, defaultStyle, profile, toUrl),
    [slide, defaultStyle, profile, toUrl],
  )
  return (
    <section className={styles.group} aria-label={slide.title}>
      <header className={styles.header} data-current={isCurrent || undefined}>
        <span className={styles.icon} style={{ color: kind.color }}>
          {kind.icon}
        </span>
        <strong className={styles.title}>{slide.title}</strong>
        <span style={{ color: `color-mix(in srgb, ${kind.color} 50%, var(--qz-text))` }}>{kind.label}</span>
        <span className={styles.position}>#{slideIndex + 1}</span>
      </header>
      <div className={styles.strip}>
        {video && <StillFilm url={video} />}
        <div className={styles.thumbnails}>
          <OverviewThumbnails
            slide={slide}
            slideIndex={slideIndex}
            isCurrent={isCurrent}
            icon={kind.icon}
            ground={ground}
            profile={profile}
            defaultStyle={defaultStyle}
          />
        </div>
      </div>
    </section>
  )
})

/** The first picture of a film. A page can hold only a few dozen players, so only strips in sight have theirs. */
function StillFilm({ url }: { readonly url: string }) {
  const place = useRef<HTMLDivElement>(null)
  const [isInSight, setInSight] = useState(false)
  // An observer reports once soon after it starts observing, so a strip that is in sight from the
  // beginning gets its player without any scrolling. When the strip leaves the view the video
  // element is removed again, which frees its place for another.
  useEffect(() => {
    if (!place.current) return
    const observer = new IntersectionObserver((entries) =>
      setInSight(entries.some((entry) => entry.isIntersecting)),
    )
    observer.observe(place.current)
    // Without this the observer would go on calling setInSight for a strip that is gone.
    return () => observer.disconnect()
  }, [])
  return (
    <div className={styles.film} ref={place}>
      {isInSight && <video src={url} muted playsInline preload="metadata" />}
    </div>
  )
}

/**
 * Half-transparent black: it darkens the film enough for text on the cards while the film still
 * shows through.
 */
const SEE_THROUGH: CSSProperties = { backgroundColor: 'rgba(0, 0, 0, 0.5)' }

interface ThumbnailBackground {
  /** a film lies once behind the whole strip */
  readonly video?: string
  readonly ground?: CSSProperties
}

/** What lies behind the small pictures of an item. */
export function getSlideThumbBg(
  slide: Slide,
  defaultStyle: SlideStyle,
  profile: ProjectionProfile | null,
  toUrl: (path: string) => string,
): ThumbnailBackground {
  // The background is taken from the effective style, where the default, the item's own style and
  // the profile are already combined.
  const { background } = computeEffectiveSlideStyle(defaultStyle, slide.style, profile, slide.id)
  const { type, path, color } = background ?? {}
  // A film or picture without a path matches neither this line nor the next and ends as an empty
  // object, so the thumbnails get no background from here.
  if (type === 'video' && path) return { video: toUrl(path), ground: SEE_THROUGH }
  if (type === 'image' && path) return { ground: { backgroundImage: cssUrl(toUrl(path)) } }
  return type === 'color' && color ? { ground: { backgroundColor: color } } : {}
}
