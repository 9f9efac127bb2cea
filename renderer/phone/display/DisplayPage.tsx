import { useTranslation } from 'react-i18next'
import type { PreviewState } from '../../../bridge/records/sync'
import { sendControl } from '../connection'
import { isLineLost, usePhone } from '../phone-store'
import { PreviewArea } from '../preview/PreviewArea'
import { ControlsBar } from './ControlsBar'
import styles from './DisplayPage.module.css'
import { LostLine } from './LostLine'
import { SyncSlideDisplay } from './SyncSlideDisplay'
import { useControlsBar } from './use-controls-bar'
import { useServedFonts } from './use-served-fonts'
import { useSwipeGesture } from './use-swipe-gesture'

/** The running service: its page as on the wall, or the whole item. */
export function DisplayPage() {
  const { t } = useTranslation('sync')
  const mode = usePhone((state) => state.mode)
  const isLost = usePhone(isLineLost)
  useServedFonts()
  const bar = useControlsBar()
  const swipeArea = useSwipeGesture((action) => sendControl(action))
  return (
    <>
      <main key={mode} ref={swipeArea} className={styles.display} data-mode={mode}>
        {mode === 'projector' ? <SyncSlideDisplay /> : <PreviewArea />}
      </main>
      <WaitingHint />
      {isLost && mode === 'projector' && <LostLine />}
      <p className={styles.turnHint}>{t('turnPhone')}</p>
      <ControlsBar {...bar} />
    </>
  )
}

function WaitingHint() {
  const { t } = useTranslation('sync')
  const mode = usePhone((state) => state.mode)
  const isEmpty = usePhone(({ mode, projection, preview }) =>
    mode === 'projector' ? !projection : !hasPreview(preview),
  )
  if (!isEmpty) return null
  return (
    <div className={styles.waiting} data-mode={mode} role="status">
      <strong>{t('waitingForContent')}</strong>
      {t(mode === 'projector' ? 'noProjectionContent' : 'noPreviewContent')}
    </div>
  )
}

/** A page of points or a picture has no words of its own, but there is something to read and to tap on all the same. */
const hasPreview = (preview: PreviewState | null) =>
  Boolean(preview?.content || preview?.items?.length || preview?.sermonManuscript)
