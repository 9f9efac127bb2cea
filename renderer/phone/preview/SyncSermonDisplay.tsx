/*
 * Shows a sermon in three tabs, with buttons for paging below. The chosen tab lives in the phone
 * store, while the position comes from the preview. Taps and paging go out through the callbacks
 * and change nothing here, so the mark moves when the next preview arrives.
 */
import { useRef } from 'react'
import { useTranslation } from 'react-i18next'
import type { PreviewState, SermonOutlineEntry, SermonProjectionItem } from '../../../bridge/records/sync'
import { zhCNSync } from '../../texts/zh/sync'
import { PageNumber } from '../PageNumber'
import { type Tab, usePhone } from '../phone-store'
import { Manuscript } from './Manuscript'
import { Nothing } from './Nothing'
import styles from './SyncSermonDisplay.module.css'
import { useMarkInSight } from './use-mark-in-sight'

/**
 * The values are keys of texts, which is why thumbnails has another word. The order here is the
 * order of the buttons, and satisfies makes a tab that is missing here a type error.
 */
const TABS = { manuscript: 'manuscript', outline: 'outline', thumbnails: 'slides' } as const satisfies Record<
  Tab,
  string
>

interface SyncSermonDisplayProps {
  readonly preview: PreviewState
  readonly onItemClick: (index: number) => void
  readonly onNext: () => void
  readonly onPrev: () => void
}

/** For the preacher: the manuscript in the hand, and the pages under the thumb. */
export function SyncSermonDisplay({ preview, onItemClick, onNext, onPrev }: SyncSermonDisplayProps) {
  const { t } = useTranslation('sync')
  // If the computer sends neither numbers nor steps, both buttons are off: 0 > 0 and 0 < -1 are
  // false. At index 0 of 5 only the way on is open.
  const { slideTitle, currentIndex = 0, totalSlides = 0 } = preview
  // A computer with an older version doesn't tell.
  const { sermonSteps: steps = { back: currentIndex > 0, on: currentIndex < totalSlides - 1 } } = preview
  // Kept in the store and not in local state, so that it outlives this component and is saved with
  // the view by keepView.
  const tab = usePhone((state) => state.tab)
  const bodyRef = useRef<HTMLDivElement>(null)

  // The tab belongs in the key: the body is keyed by it too, so a change of tab builds a new
  // element, in which the mark has to be found afresh.
  useMarkInSight(bodyRef, `${tab} ${currentIndex}`, 'center')

  const pages = { currentIndex, onItemClick }
  return (
    <div className={styles.sermon}>
      <header className={styles.header}>
        <h1>{slideTitle || t('sermon')}</h1>
        <div role="tablist" className={styles.tabs}>
          {Object.entries(TABS).map(([name, text]) => (
            <button
              key={name}
              type="button"
              role="tab"
              aria-selected={name === tab}
              onClick={() => usePhone.setState({ tab: name as Tab })}
            >
              {t(text)}
            </button>
          ))}
        </div>
      </header>
      <div ref={bodyRef} key={tab} className={styles.body}>
        {tab === 'manuscript' && <Manuscript slideId={preview.slideId} text={preview.sermonManuscript} />}
        {tab === 'outline' && <Outline {...pages} entries={preview.sermonOutline} />}
        {tab === 'thumbnails' && <ProjectionPages {...pages} pages={preview.sermonProjectionItems} />}
      </div>
      <footer className={styles.turning}>
        <button type="button" disabled={!steps.back} onClick={onPrev}>
          {t('previousPage')}
        </button>
        <span>{`${currentIndex + 1} / ${totalSlides}`}</span>
        <button type="button" disabled={!steps.on} onClick={onNext}>
          {t('nextPage')}
        </button>
      </footer>
    </div>
  )
}

/**
 * What the two lists share: the index that is marked, and where a tap goes.
 */
interface MarkedProps {
  readonly currentIndex: number
  readonly onItemClick: (index: number) => void
}

function Outline({
  entries,
  currentIndex,
  onItemClick,
}: MarkedProps & { readonly entries?: readonly SermonOutlineEntry[] }) {
  const { t } = useTranslation('sync')
  // A missing outline and an empty one get the same notice.
  if (!entries?.length) return <Nothing>{t('noOutline')}</Nothing>
  // Entries are keyed, marked and opened by the page they lead to, not by their position in the
  // outline, so no two may lead to the same page. Hidden ones stay in the list and can be tapped;
  // data-hidden just passes the state on to the style sheet.
  return (
    <div className={styles.outline}>
      {entries.map(({ level, text, projectionIndex, hidden }) => (
        <button
          key={projectionIndex}
          type="button"
          data-level={level}
          data-hidden={hidden}
          aria-current={projectionIndex === currentIndex || undefined}
          onClick={() => onItemClick(projectionIndex)}
        >
          <span className={styles.entry}>{text}</span>
          <PageNumber index={projectionIndex} />
        </button>
      ))}
    </div>
  )
}

function ProjectionPages({
  pages,
  currentIndex,
  onItemClick,
}: MarkedProps & { readonly pages?: readonly SermonProjectionItem[] }) {
  const { t } = useTranslation('sync')
  if (!pages?.length) return <Nothing>{t('noPages')}</Nothing>
  // Each part of a card appears only if the page has it. The points have no id and are keyed by
  // position, which suffices as they hold no state of their own.
  return (
    <div className={styles.pages}>
      {pages.map(({ index, projectionType, title, content, items, verseRef, hidden }) => (
        <button
          key={index}
          type="button"
          data-hidden={hidden}
          aria-current={index === currentIndex || undefined}
          onClick={() => onItemClick(index)}
        >
          <PageNumber index={index} className={styles.number} />
          <span className={styles.small}>
            {isKnownKind(projectionType) ? t(`pageKinds.${projectionType}`) : projectionType}
          </span>
          {title && <strong>{title}</strong>}
          {content && <span className={styles.excerpt}>{content}</span>}
          {items?.map((item, position) => (
            <span key={position} className={styles.point}>
              {item}
            </span>
          ))}
          {verseRef && <span className={styles.small}>{verseRef}</span>}
        </button>
      ))}
    </div>
  )
}

/**
 * Taken from the Chinese texts, so that a kind added there is known to the type and to the check
 * below at once.
 */
type Kind = keyof (typeof zhCNSync)['pageKinds']

/** A computer with a later version may know more. */
const isKnownKind = (kind: string): kind is Kind => Object.hasOwn(zhCNSync.pageKinds, kind)
