/*
 * Draws a separator and, after it, the upcoming text in the same translucent white. Font, size and
 * alignment follow the slide's style where it has them.
 */
import type { TeleprompterPreview } from '../../bridge/records/payload'
import type { SlideStyle } from '../../bridge/records/style'
import { DEFAULT_TELEPROMPTER_CONFIG } from '../program/style'
import { fontFamilyList } from './font-family'
import './slide.css'

interface TeleprompterStripProps {
  readonly teleprompter: TeleprompterPreview
  readonly style?: Partial<SlideStyle> | null
}

/** What comes next, for those who lead the singing. */
export function TeleprompterStrip({ teleprompter, style }: TeleprompterStripProps) {
  const { nextContent, previewOpacity, separator } = teleprompter
  // The opacity is a percentage: 60 becomes an alpha of 0.6.
  const color = `rgba(255, 255, 255, ${previewOpacity / 100})`
  // Without a text style both stay undefined and the size falls back to 32 px; a size of 60 gives
  // 42.
  const { fontFamily, fontSize } = style?.text ?? {}
  return (
    <div className="slide-teleprompter">
      <div className="slide-teleprompter-separator" style={{ color }}>
        {separator || DEFAULT_TELEPROMPTER_CONFIG.separator}
      </div>
      <div
        className="slide-teleprompter-next"
        style={{
          color,
          fontFamily: fontFamilyList(fontFamily),
          fontSize: fontSize ? Math.round(0.7 * fontSize) : 32,
          textAlign: style?.layout?.horizontalAlign ?? 'center',
        }}
      >
        {nextContent}
      </div>
    </div>
  )
}
