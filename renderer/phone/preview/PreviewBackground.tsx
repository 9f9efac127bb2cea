/*
 * Draws an item's picture or film with its overlay and glass panel behind a preview, loading it
 * from the connected computer.
 */
import { useCallback } from 'react'
import type { BackgroundConfig } from '../../../bridge/records/style'
import { BackgroundOverlay, BackgroundPicture, GlassPanel } from '../../slides'
import { useResourceBase } from '../phone-store'
import { convertResourceUrl } from '../resource-url'
import styles from './Preview.module.css'

/** The item's own picture behind its preview; a colour alone stays on the wall. */
export function PreviewBackground({ background }: { readonly background?: BackgroundConfig | null }) {
  const resourceBase = useResourceBase()
  // The function stays the same until the base changes, so a new render alone hands down no new
  // one. It stands before the early return because hooks have to run in every render.
  const toUrl = useCallback((path: string) => convertResourceUrl(path, resourceBase), [resourceBase])
  if (!background?.path) return null
  return (
    <div className={styles.background}>
      {(background.type === 'image' || background.type === 'video') && (
        <BackgroundPicture key={background.path} background={background} toUrl={toUrl} />
      )}
      <BackgroundOverlay background={background} />
      <GlassPanel background={background} />
    </div>
  )
}
