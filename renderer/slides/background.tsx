import { type CSSProperties, useEffect } from 'react'
import type { BackgroundConfig } from '../../bridge/records/style'
import { GLASS_PROP_KEYS } from '../program/style'
import { cssUrl } from './css-url'
import './slide.css'

interface LayerProps {
  readonly background: BackgroundConfig | null | undefined
}

/** Compared key by key: an unchanged background stays on the screen, whatever else its payload changes. */
const BACKGROUND_KEYS = [
  'type',
  'path',
  'color',
  'overlay',
  'overlayColor',
  'brightness',
  'blur',
  // Whether the margins are linked only matters to who sets them.
  ...GLASS_PROP_KEYS.filter((key) => key !== 'glassMarginLinked'),
] as const satisfies readonly (keyof BackgroundConfig)[]

export function isSameBackground(
  one: BackgroundConfig | null | undefined,
  other: BackgroundConfig | null | undefined,
): boolean {
  if (!one || !other) return !one && !other
  return BACKGROUND_KEYS.every((key) => one[key] === other[key])
}

/** Names the picture behind everything: as long as it stays the same, so does the element that draws it. */
export function pictureKey(background: BackgroundConfig | null | undefined): string {
  const { type, path, color } = background ?? {}
  if ((type === 'image' || type === 'video') && path) return `${type}:${path}`
  return type === 'color' && color ? 'color' : 'default'
}

function backgroundFilter({ blur = 0, brightness = 100 }: BackgroundConfig): string | undefined {
  const filters = [blur > 0 && `blur(${blur}px)`, brightness !== 100 && `brightness(${brightness / 100})`]
  return filters.filter(Boolean).join(' ') || undefined
}

interface BackgroundPictureProps extends LayerProps {
  /** The address of a path; empty for one that can't be shown. */
  readonly toUrl: (path: string) => string
  /** The picture can be seen, or never will. */
  readonly onReady?: () => void
}

/** The picture, looping video or colour itself; a plain dusk where a background names none. */
export function BackgroundPicture({ background, toUrl, onReady }: BackgroundPictureProps) {
  const { type, path, color } = background ?? {}
  if (background && path && (type === 'video' || type === 'image')) {
    const props = { url: toUrl(path), style: pictureStyle(background), onReady }
    return type === 'video' ? <BackgroundVideo {...props} /> : <BackgroundImage {...props} />
  }
  return <PlainBackground color={type === 'color' ? color : undefined} onReady={onReady} />
}

interface PictureProps {
  readonly url: string
  readonly style: CSSProperties
  readonly onReady?: () => void
}

function BackgroundVideo({ url, style, onReady }: PictureProps) {
  return (
    <video
      className="slide-background"
      style={style}
      src={url || undefined}
      autoPlay
      loop
      muted
      playsInline
      onLoadedData={onReady}
      onError={onReady}
    />
  )
}

function BackgroundImage({ url, style, onReady }: PictureProps) {
  useEffect(() => {
    if (!onReady) return
    let isWaiting = true
    const image = new Image()
    image.src = url
    image
      .decode()
      // A missing file leaves the background without its picture.
      .catch(() => undefined)
      .then(() => isWaiting && onReady())
    return () => {
      isWaiting = false
    }
  }, [url, onReady])
  return (
    <div className="slide-background" style={{ ...style, backgroundImage: url ? cssUrl(url) : undefined }} />
  )
}

function PlainBackground({ color, onReady }: { readonly color?: string; readonly onReady?: () => void }) {
  useEffect(() => onReady?.(), [onReady])
  return color ? (
    <div className="slide-background" style={{ backgroundColor: color }} />
  ) : (
    <div className="slide-background slide-background-default" />
  )
}

/** A blurred picture fades out at its edges, so they are moved out of sight. */
function pictureStyle(background: BackgroundConfig): CSSProperties {
  const outside = -2 * (background.blur ?? 0)
  const filter = backgroundFilter(background)
  if (!outside) return { filter }
  return {
    filter,
    inset: outside,
    width: `calc(100% - ${2 * outside}px)`,
    height: `calc(100% - ${2 * outside}px)`,
  }
}

export function BackgroundOverlay({ background }: LayerProps) {
  const { overlay = 0, overlayColor } = background ?? {}
  if (!(overlay > 0)) return null
  return <div className="slide-overlay" style={{ backgroundColor: withOpacity(overlayColor, overlay) }} />
}

/** The frosted panel that calms a picture behind long text. */
export function GlassPanel({ background }: LayerProps) {
  if (!background?.glass) return null
  const { glassBlur = 10, glassOpacity = 20, glassColor, glassBorderRadius = 12 } = background
  const {
    glassMarginTop = 20,
    glassMarginRight = 20,
    glassMarginBottom = 20,
    glassMarginLeft = 20,
  } = background
  return (
    <div
      className="slide-glass"
      style={{
        top: glassMarginTop,
        right: glassMarginRight,
        bottom: glassMarginBottom,
        left: glassMarginLeft,
        backdropFilter: `blur(${glassBlur}px)`,
        WebkitBackdropFilter: `blur(${glassBlur}px)`,
        backgroundColor: withOpacity(glassColor, glassOpacity),
        borderRadius: glassBorderRadius,
      }}
    />
  )
}

/** Stored colours are "#rrggbb"; one in another form gives no fill. */
function withOpacity(color: string | undefined, percent: number): string | undefined {
  const digits = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})/i.exec(color || '#000000')
  if (!digits) return undefined
  const [red, green, blue] = digits.slice(1).map((pair) => Number.parseInt(pair, 16))
  return `rgba(${red}, ${green}, ${blue}, ${percent / 100})`
}
