/*
 * Puts the previewed song and the one it is compared with into a dialog without footer buttons. It
 * keeps no state of its own: the loading flag and the second song come from the comparison object,
 * and closing goes back to it through its close function.
 */
import { Modal, Spin } from 'antd'
import { useTranslation } from 'react-i18next'
import type { SongDetail } from '../../../bridge/records'
import styles from './SongPreviewPane.module.css'
import type { SongComparison } from './use-song-preview'

interface SongCompareModalProps {
  /**
   * Whether the surrounding selector is open. The comparison has its own flag, and the dialog
   * shows when both are true.
   */
  readonly open: boolean
  readonly comparison: SongComparison
  /** the previewed one, which stands on the left */
  readonly song: SongDetail | null
}

/** Two songs side by side. */
export function SongCompareModal({ open, comparison, song }: SongCompareModalProps) {
  const { t } = useTranslation('editor')
  return (
    <Modal
      open={open && comparison.isOpen}
      width={800}
      centered
      destroyOnHidden
      title={t('songSelector.lyricsCompare')}
      footer={null}
      onCancel={comparison.close}
    >
      <div className={styles.compared}>
        {comparison.isLoading ? (
          <Spin className={styles.nothing} />
        ) : (
          [song, comparison.song].map(
            (one) =>
              one && (
                <section key={one.id} aria-label={one.title}>
                  <h3>
                    {one.title} {one.artistName && <small>{one.artistName}</small>}
                  </h3>
                  <div className={styles.lyrics}>{one.lyrics}</div>
                </section>
              ),
          )
        )}
      </div>
    </Modal>
  )
}
