/*
 * Chooses the preview for an item by its type and by whether it has pages. Decks, PDF files,
 * pictures, lyrics and passages get a view with pages to tap; the rest is shown as one text with a
 * hint about swiping. Before anything is chosen, a notice takes its place.
 */
import { useTranslation } from 'react-i18next'
import type { PreviewState } from '../../../bridge/records/sync'
import { Lines, useWindowSize } from '../../slides'
import { BiblePreview } from './BiblePreview'
import { LyricsGrid, PageGrid } from './Grids'
import { Nothing } from './Nothing'
import frame from './Preview.module.css'
import { PreviewBackground } from './PreviewBackground'
import styles from './SyncPreviewDisplay.module.css'

interface SyncPreviewDisplayProps {
  readonly preview: PreviewState | null
  readonly onItemClick: (index: number) => void
}

/** Every kind of item but sermons. */
export function SyncPreviewDisplay({ preview, onItemClick }: SyncPreviewDisplayProps) {
  const { t } = useTranslation('sync')
  if (!preview?.slideType) {
    return (
      <div className={frame.preview}>
        <Nothing>{t('waitingForChoice')}</Nothing>
      </div>
    )
  }
  const { items } = preview
  // Without pages even a deck or a passage falls back to the single view. Below this line the list
  // has at least one item, which the grids rely on.
  if (!items?.length) return <SinglePreview preview={preview} />
  const pages = { preview, items, onItemClick }
  switch (preview.slideType) {
    case 'ppt':
    case 'pdf':
    case 'image':
      return <PageGrid {...pages} />
    case 'lyrics':
      return <LyricsGrid {...pages} />
    case 'bible':
      return <BiblePreview {...pages} />
    // A type that isn't listed here still shows its title and content.
    default:
      return <SinglePreview preview={preview} />
  }
}

const centred = { textAlign: 'center', fontSize: 20 } as const
const MARGINS = 48

function SinglePreview({ preview }: { readonly preview: PreviewState }) {
  const { t } = useTranslation('sync')
  const { slideType, slideTitle, content, style } = preview
  // In pixels: a window 390 wide leaves 342 for a line. The hook has the line length follow when
  // the phone is turned.
  const lineLength = useWindowSize().width - MARGINS
  return (
    <div className={`${frame.preview} ${styles.single}`}>
      <PreviewBackground background={style?.background} />
      <div className={styles.text}>
        {slideTitle && <h1>{slideTitle}</h1>}
        {content ? (
          <Lines
            text={content}
            style={centred}
            lineLength={lineLength}
            mayHaveLists={slideType === 'announcement'}
          />
        ) : (
          <p>{t('nothingInside')}</p>
        )}
      </div>
      <p className={styles.swipeHint}>
        <span className={styles.upright}>{t('swipeUpright')}</span>
        <span className={styles.lying}>{t('swipeLying')}</span>
      </p>
    </div>
  )
}
