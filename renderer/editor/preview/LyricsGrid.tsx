import { Button } from 'antd'
import { Fragment, type ReactNode, useDeferredValue } from 'react'
import { useTranslation } from 'react-i18next'
import type { LyricsSlide } from '../../../bridge/records/program'
import { getPlace } from '../../program/cursors'
import { useProgramStore } from '../../program/store'
import { CardGrid } from './CardGrid'
import card from './card.module.css'
import { useActiveProfile, useCanvasSize } from './displayed'
import { EmptyPage } from './EmptyPage'
import styles from './LyricsGrid.module.css'
import { NumberHint } from './NumberHint'
import { SectionCard } from './SectionCard'
import { SortableSections } from './SortableSections'
import { getSectionOverride } from './section-style'
import { useKeptInView } from './use-kept-in-view'

/** More than a usual window shows at once. */
const FIRST_CARDS = 24

interface CardsProps {
  readonly count: number
  /** those that must be there at once */
  readonly first: number
  readonly children: (index: number) => ReactNode
}

/** A song with a hundred sections shows its first ones at once, and draws the others when the click is answered. */
function Cards({ count, first, children }: CardsProps) {
  const drawn = Math.min(count, useDeferredValue(count, first))
  return Array.from({ length: drawn }, (_, index) => <Fragment key={index}>{children(index)}</Fragment>)
}

/** A song as a whole: every section on a card, the one on the screens marked. */
export function LyricsGrid({ slide }: { readonly slide: LyricsSlide }) {
  const { t } = useTranslation('editor')
  const profile = useActiveProfile()
  const canvas = useCanvasSize()
  const isEditing = useProgramStore((state) => state.editingSlideId !== null)
  const draft = useProgramStore((state) => (state.editingSlideId === slide.id ? state.editingDraft : null))
  const isNew = useProgramStore((state) => state.creationDraft !== null)
  const designingIndex = useProgramStore((state) => state.designingSectionIndex)

  const typed = draft?.sections
  const sections = typed ?? slide.sections
  const isDesigning = !typed && designingIndex !== null
  const currentIndex = typed ? 0 : getPlace(slide)
  const isAtHand = !isEditing && !isDesigning && !isNew
  const grid = useKeptInView(!typed, slide.id, `${currentIndex} ${designingIndex}`)

  if (sections.length === 0) return <EmptyPage isOnPicture text={t('preview.noProjectionContent')} />
  return (
    <>
      <header className={card.heading}>
        <strong className={card.title}>{typed ? draft.title : slide.title}</strong>
        {isDesigning && (
          <span className={styles.designing}>
            {t('preview.designingSectionHint', { index: designingIndex + 1 })}
            <Button size="small" onClick={useProgramStore.getState().stopDesigningSection}>
              {t('preview.exitDesign')}
            </Button>
          </span>
        )}
      </header>
      <SortableSections slideId={slide.id} count={sections.length}>
        <CardGrid list={grid} count={sections.length} shape={canvas.width / canvas.height}>
          <Cards key={slide.id} count={sections.length} first={Math.max(FIRST_CARDS, currentIndex + 1)}>
            {(index) => (
              <SectionCard
                slideId={slide.id}
                index={index}
                section={sections[index]}
                override={getSectionOverride(profile, slide.id, index)}
                isPlain={typed !== undefined}
                isCurrent={index === currentIndex}
                designMark={!isDesigning ? undefined : index === designingIndex ? 'designing' : 'waiting'}
                isAtHand={isAtHand}
                canDelete={sections.length > 1}
              />
            )}
          </Cards>
        </CardGrid>
      </SortableSections>
      {!isDesigning && <NumberHint />}
    </>
  )
}
