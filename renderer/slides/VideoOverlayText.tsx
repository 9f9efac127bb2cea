/*
 * Draws an enabled overlay's text, or nothing when it is absent, switched off or empty; a missing
 * position, size or colour falls back to the bottom, 36 px and white.
 */
import type { VideoOverlay } from '../../bridge/records/program'
import { fontFamilyList } from './font-family'

/** The operator's text over a video. */
export function VideoOverlayText({ overlay }: { readonly overlay?: VideoOverlay | null }) {
  if (!overlay?.enabled || !overlay.content) return null
  const { fontFamily, fontSize, color } = overlay.style ?? {}
  return (
    <div
      className={`video-overlay-text video-overlay-${overlay.position || 'bottom'}`}
      style={{ fontFamily: fontFamilyList(fontFamily), fontSize: fontSize || 36, color: color || '#ffffff' }}
    >
      {overlay.content}
    </div>
  )
}
