/*
 * Lays out the sections of a song as a grid of cards and works out which mode the cards are in:
 * editing, designing one section, a new item, or at hand. The modes come from the program store,
 * and editing wins over designing. SortableSections wraps CardGrid, which settles the card size
 * and calls back for each SectionCard by index.
 */
import { Button } from 'antd'
import { useCallback, useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import type { LyricsSlide } from '../../../bridge/records/program'
import type { CanvasSize } from '../../program/canvas'
import { getPlace } from '../../program/cursors'
import { getSectionContent } from '../../program/sections'
import { useProgramStore } from '../../program/store'
import { CardGrid } from './CardGrid'
import card from './card.module.css'
import { fitLetters, measureLines } from './card-letters'
import { useActiveProfile, useShownCanvas } from './displayed'
import { EmptyPage } from './EmptyPage'
import styles from './LyricsGrid.module.css'
import { NumberHint } from './NumberHint'
import { SectionCard } from './SectionCard'
import { SortableSections } from './SortableSections'
import { getSectionOverride } from './section-style'
import { useKeptInView } from './use-kept-in-view'

/** A song as a whole: every section on a card, the one on the screens marked. */
export function LyricsGrid({ slide }: { readonly slide: LyricsSlide }) {
  const { t } = useTranslation('editor')
  const profile = useActiveProfile()
  const canvas = useShownCanvas()
  const isEditing = useProgramStore((state) => state.editingSlideId !== null)
  const isNew = useProgramStore((state) => state.creationDraft !== null)
  const designingIndex = useProgramStore((state) => state.designingSectionIndex)

  const { title, sections } = slide
  const isDesigning = !isEditing && designingIndex !== null
  // While a slide is being edited the first card counts as the current one and the song's own
  // place isn't read.
  const currentIndex = isEditing ? 0 : getPlace(slide)
  const isAtHand = !isEditing && !isDesigning && !isNew
  // Both indexes go into one string, so a change of either gives a new value: "2 null" becomes "2
  // 4" when the fifth section is designed while the third is current.
  const grid = useKeptInView(!isEditing, slide.id, `${currentIndex} ${designingIndex}`)

  // Measured apart from the card size: resizing the grid calls fit again with the same lines, and
  // the text is measured anew when the sections change.
  const lines = useMemo(() => sections.map((section) => measureLines(getSectionContent(section))), [sections])
  const fit = useCallback((size: CanvasSize) => fitLetters(lines, size), [lines])

  // This return has to stay below the hooks, since React needs the same ones in each render, also
  // for a song without sections.
  if (sections.length === 0) return <EmptyPage isOnPicture text={t('preview.noProjectionContent')} />
  return (
    <>
      <header className={card.heading}>
        <strong className={card.title}>{title}</strong>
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
        <CardGrid
          list={grid}
          slideId={slide.id}
          count={sections.length}
          currentIndex={currentIndex}
          shape={canvas.width / canvas.height}
          fitLetters={fit}
        >
          {(index) => (
            <SectionCard
              slideId={slide.id}
              index={index}
              section={sections[index]}
              override={getSectionOverride(profile, slide.id, index)}
              isCurrent={index === currentIndex}
              designMark={!isDesigning ? undefined : index === designingIndex ? 'designing' : 'waiting'}
              isAtHand={isAtHand}
              canDelete={sections.length > 1}
            />
          )}
        </CardGrid>
      </SortableSections>
      {!isDesigning && <NumberHint />}
    </>
  )
}
