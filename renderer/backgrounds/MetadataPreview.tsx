/*
 * Draws a small live picture of how words will stand on a background and lets the safe zone be
 * changed by dragging its edges. The form and the sample text come in as props, and every change
 * goes back out through the callbacks, so a drag shows only once the caller passes the new margins
 * in again. Margins are percentages of the preview box, whose element is shared with the handles
 * so that they can turn pixels into percent. The local state is the address that failed to load
 * and, in each handle, where its drag began.
 */
import { Input } from 'antd'
import { type CSSProperties, type PointerEvent, useId, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ResourceType } from '../../bridge/records'
import { fontFamilyList } from '../slides'
import { useWebPicture } from '../system/web-picture'
import styles from './MetadataPreview.module.css'
import type { Margins, MetadataForm } from './metadata-form'

/** Letters of the screens in a picture of this size. */
const TEXT_SCALE = 0.28
/**
 * In pixels. A font size of 20 would shrink to 6 and is shown at 8 instead.
 */
const SMALLEST_TEXT = 8
/**
 * In percent of the box. Two opposite edges both dragged this far still leave 20% between them, so
 * dragging can't make them cross.
 */
const WIDEST_MARGIN = 40

interface MetadataPreviewProps {
  readonly previewUrl?: string
  readonly resourceType: ResourceType
  readonly form: MetadataForm
  readonly sampleText: string
  onSafeZoneChange(safeZone: Margins): void
  onSampleTextChange(text: string): void
}

/** How words will stand on the background. The edges of the room for them can be dragged. */
export function MetadataPreview(props: MetadataPreviewProps) {
  const { resourceType, form, sampleText, onSafeZoneChange, onSampleTextChange } = props
  const { t } = useTranslation('editor')
  const previewUrl = useWebPicture(props.previewUrl)
  const id = useId()
  const box = useRef<HTMLDivElement>(null)
  // Holds the address and not a flag: a new address differs from it and is tried without any
  // reset.
  const [brokenUrl, setBrokenUrl] = useState<string>()
  const { overlay, safeZone, glass } = form
  const { top, right, bottom, left } = safeZone
  const area = { inset: `${top}% ${right}% ${bottom}% ${left}%` }
  return (
    <>
      <div ref={box} className={styles.box}>
        {previewUrl && previewUrl !== brokenUrl ? (
          <img
            src={previewUrl}
            alt=""
            draggable={false}
            onError={() => setBrokenUrl(previewUrl)}
            style={{
              filter: `${overlay.blur > 0 ? `blur(${overlay.blur}px) ` : ''}brightness(${100 + overlay.brightness}%)`,
            }}
          />
        ) : (
          <span className={styles.empty}>
            {t(resourceType === 'video' ? 'metadataPreview.videoBackground' : 'metadataPreview.noPreview')}
          </span>
        )}
        {overlay.opacity > 0 && (
          <div
            className={styles.layer}
            style={{ background: overlay.color || '#000000', opacity: overlay.opacity / 100 }}
          />
        )}
        <div className={styles.area} style={area}>
          {glass.recommended && (
            <div
              className={styles.glass}
              style={{
                inset: `${glass.marginTop}px ${glass.marginRight}px ${glass.marginBottom}px ${glass.marginLeft}px`,
                borderRadius: glass.borderRadius,
                backdropFilter: `blur(${glass.blur}px)`,
                background: hexToRgba(glass.color, glass.opacity),
              }}
            />
          )}
          <div className={styles.text} style={textLayout(form)}>
            <p style={letters(form)}>{sampleText}</p>
          </div>
        </div>
        <div className={styles.outline} style={area} />
        {(['top', 'right', 'bottom', 'left'] as const).map((edge) => (
          <Handle key={edge} edge={edge} box={box} safeZone={safeZone} onChange={onSafeZoneChange} />
        ))}
        <span className={styles.badge}>
          {t('metadataPreview.safeZoneInfo', { top, right, bottom, left })}
        </span>
      </div>
      <div className={styles.sample}>
        <label htmlFor={id}>{t('metadataPreview.previewText')}</label>
        <Input.TextArea
          id={id}
          size="small"
          autoSize={{ minRows: 1, maxRows: 2 }}
          value={sampleText}
          placeholder={t('metadataPreview.previewPlaceholder')}
          onChange={(event) => onSampleTextChange(event.target.value)}
        />
      </div>
    </>
  )
}

/**
 * One table serves both axes, since neither pair of names clashes with the other.
 */
const PLACES = {
  left: 'flex-start',
  center: 'center',
  right: 'flex-end',
  top: 'flex-start',
  bottom: 'flex-end',
}

/**
 * The vertical alignment goes to justifyContent and the horizontal one to alignItems, which is
 * right only while the text box is laid out as a column.
 */
function textLayout({ textStyle }: MetadataForm): CSSProperties {
  return {
    justifyContent: PLACES[textStyle.verticalAlign],
    alignItems: PLACES[textStyle.horizontalAlign],
    textAlign: textStyle.horizontalAlign,
  }
}

/**
 * Takes the colour labelled Heading, or white if the form has none. A font size of 60 becomes 60 ×
 * 0.28 = 16.8, rounded to 17 pixels.
 */
function letters({ textColors, textStyle }: MetadataForm): CSSProperties {
  const { shadow, stroke } = textStyle
  return {
    color: textColors.find(({ label }) => label === 'Heading')?.hex ?? '#FFFFFF',
    fontFamily: fontFamilyList(textStyle.fontFamily),
    fontSize: Math.max(SMALLEST_TEXT, Math.round(textStyle.fontSize * TEXT_SCALE)),
    textShadow: shadow.enabled ? `0 0 ${shadow.blur}px ${shadow.color}` : undefined,
    WebkitTextStroke: stroke.enabled ? `${stroke.width}px ${stroke.color}` : undefined,
  }
}

/** A colour in six digits with an opacity in percent. */
function hexToRgba(hex: string, opacity: number): string {
  const digits = hex.replace('#', '')
  // Digits that are missing or can't be read count as 0. "#C2A779" with opacity 35 gives rgba(194,
  // 167, 121, 0.35).
  const channel = (start: number) => Number.parseInt(digits.slice(start, start + 2), 16) || 0
  return `rgba(${channel(0)}, ${channel(2)}, ${channel(4)}, ${opacity / 100})`
}

interface HandleProps {
  readonly edge: keyof Margins
  readonly box: { readonly current: HTMLElement | null }
  readonly safeZone: Margins
  onChange(safeZone: Margins): void
}

/** Takes one edge of the safe zone along. The fields beside the preview do the same from the keyboard. */
function Handle({ edge, box, safeZone, onChange }: HandleProps) {
  // Null while no drag is under way, which is how a pointer merely passing over the handle is
  // ignored.
  const start = useRef<{ readonly place: number; readonly margin: number }>(null)
  const isVertical = edge === 'top' || edge === 'bottom'
  const placeOf = (event: PointerEvent) => (isVertical ? event.clientY : event.clientX)

  const grab = (event: PointerEvent<HTMLElement>) => {
    event.preventDefault()
    // Keeps the moves and the release coming to this handle after the pointer has left it.
    event.currentTarget.setPointerCapture(event.pointerId)
    // Each move is measured from this start and not from the move before, so rounding doesn't add
    // up during a long drag.
    start.current = { place: placeOf(event), margin: safeZone[edge] }
  }
  const move = (event: PointerEvent) => {
    if (!start.current || !box.current) return
    const { width, height } = box.current.getBoundingClientRect()
    // A margin grows towards the middle of the box: rightwards and downwards for left and top, the
    // other way for the other two.
    const inwards = edge === 'top' || edge === 'left' ? 1 : -1
    // In a box 400 pixels wide, pulling the right edge 20 pixels to the left gives -20 / 400 × 100
    // × -1 = 5, so a margin of 10 becomes 15.
    const change = ((placeOf(event) - start.current.place) / (isVertical ? height : width)) * 100 * inwards
    const margin = Math.round(Math.min(WIDEST_MARGIN, Math.max(0, start.current.margin + change)))
    // Pointer moves come far more often than whole percents change; the caller hears only of the
    // latter.
    if (margin !== safeZone[edge]) onChange({ ...safeZone, [edge]: margin })
  }
  const release = () => {
    start.current = null
  }

  const { top, right, bottom, left } = safeZone
  // The middle of what the margins leave free, not of the box: with left 10 and right 30 the top
  // and bottom handles stand at 40%.
  const [middleX, middleY] = [(left + 100 - right) / 2, (top + 100 - bottom) / 2]
  const place = {
    top: { left: `${middleX}%`, top: `${top}%` },
    bottom: { left: `${middleX}%`, top: `${100 - bottom}%` },
    left: { left: `${left}%`, top: `${middleY}%` },
    right: { left: `${100 - right}%`, top: `${middleY}%` },
  }[edge]
  return (
    <div
      className={styles.handle}
      data-edge={edge}
      data-vertical={isVertical}
      style={place}
      onPointerDown={grab}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={release}
    />
  )
}
