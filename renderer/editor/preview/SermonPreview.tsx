/*
 * Shows the current page of a sermon in large and a strip of small cards for its pages below. The
 * current place and the number of revealed points are read at render through getPlace and
 * getSermonRevealCountClamped, and the large page and its card use the same count, so they agree.
 * A click on the large page takes the sermon one step further through turnPage. Only cards near
 * the visible part of the strip are built; the others are empty boxes that hold their place.
 */
import { useEffect, useMemo, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import type { SermonSlide } from '../../../bridge/records/program'
import { getPlace } from '../../program/cursors'
import { getSermonRevealCountClamped } from '../../program/sermon'
import { useProgramStore } from '../../program/store'
import { turnPage } from '../outputs/turn-page'
import { DesignCanvas } from './DesignCanvas'
import { useActiveProfile, useDisplayedStyle } from './displayed'
import { EmptyCanvas } from './EmptyCanvas'
import { NumberHint } from './NumberHint'
import { SermonPage } from './SermonPage'
import { SermonPageCard } from './SermonPageCard'
import styles from './SermonPreview.module.css'
import { getEffectiveSermonProjStyle, getSectionOverride } from './section-style'
import { buildSermonThumbData } from './sermon-page'
import strip from './strip.module.css'
import { useStretchInSight } from './use-stretch-in-sight'

/** px from one card to the next, as the style sheets place them */
const CARD_STEP = 148

/** The page of a sermon that is on, and all its pages below. A click on the picture goes on. */
export function SermonPreview({ slide }: { readonly slide: SermonSlide }) {
  const pages = slide.projectionSlides ?? []
  const current = getPlace(slide)

  const goOn = () => {
    // Read at the click, so a mode entered since the last render counts. The index is compared
    // with null and not tested for truth, because 0 is the first page and being designed too.
    const { editingSlideId, creationDraft, designingSectionIndex } = useProgramStore.getState()
    if (!editingSlideId && !creationDraft && designingSectionIndex === null)
      turnPage({ by: 'operator', direction: 1 })
  }
  // The canvas and the strip are decided separately: a place without a page gives an empty canvas,
  // yet the cards stay. The key mounts a new strip for another sermon, so the scroll position of
  // the last one isn't kept.
  return (
    <>
      {pages[current] ? (
        <DesignCanvas onClick={goOn}>
          <CurrentPage slide={slide} index={current} />
        </DesignCanvas>
      ) : (
        <EmptyCanvas />
      )}
      {pages.length > 0 && <PageStrip key={slide.id} slide={slide} current={current} />}
    </>
  )
}

/** How many points of a page are on show right now. */
function getRuntimeRevealCount(slide: SermonSlide, pageIndex: number): number {
  // A page without items has 0 points, which is also the upper bound handed on for the clamp.
  const count = slide.projectionSlides[pageIndex]?.items?.length ?? 0
  return getSermonRevealCountClamped(slide, pageIndex, count)
}

function CurrentPage({ slide, index }: { readonly slide: SermonSlide; readonly index: number }) {
  const profile = useActiveProfile()
  const baseStyle = useDisplayedStyle()
  const page = slide.projectionSlides[index]
  // Worked out before the memo and listed among its dependencies, so revealing a point builds the
  // page anew even if the slide object is the same.
  const revealedCount = getRuntimeRevealCount(slide, index)
  const data = useMemo(
    () =>
      buildSermonThumbData({
        page,
        sermonTitle: slide.title,
        pageStyle: getEffectiveSermonProjStyle(slide, index, page, profile),
        baseStyle,
        revealedCount,
      }),
    [page, slide, index, profile, baseStyle, revealedCount],
  )
  return <SermonPage data={data} />
}

function PageStrip({ slide, current }: { readonly slide: SermonSlide; readonly current: number }) {
  const { t } = useTranslation('editor')
  const profile = useActiveProfile()
  const baseStyle = useDisplayedStyle()
  const isEditing = useProgramStore((state) => state.editingSlideId !== null)
  const isNew = useProgramStore((state) => state.creationDraft !== null)
  const designingIndex = useProgramStore((state) => state.designingSectionIndex)
  const row = useRef<HTMLDivElement>(null)
  // The stretch runs from first up to but without end. It is worked out from the fixed step, so
  // CARD_STEP has to match the width and gap in the style sheets, or cards would be filled in at
  // the wrong places.
  const { first, end } = useStretchInSight(row, CARD_STEP)

  // Brings the current card to the middle when the page changes or editing ends. While editing,
  // the strip stays where the user left it.
  useEffect(() => {
    const card = row.current?.children[current]
    if (isEditing || !(card instanceof HTMLElement) || !row.current) return
    // Half of the free room goes to the left of the card. With a card of 140 px at 740 and a row
    // of 600, that is 740 - 230 = 510. For the first cards the result is negative, and the browser
    // stops at 0.
    const left = card.offsetLeft - (row.current.clientWidth - card.offsetWidth) / 2
    row.current.scrollTo({ left, behavior: 'smooth' })
  }, [current, isEditing])

  // Pages out of sight keep an empty box, so the row has one child for each page. The scrolling
  // above relies on this when it picks a child by page index. Only the current card is given a
  // reveal count.
  return (
    <footer className={strip.strip}>
      <header className={strip.heading}>
        <strong className={strip.title}>{slide.title}</strong>
        {designingIndex !== null && (
          <span className={styles.designing}>
            {t('preview.designingPage', { index: designingIndex + 1 })}
          </span>
        )}
        <span className={strip.progress}>{`${current + 1} / ${slide.projectionSlides.length}`}</span>
      </header>
      <div className={`${strip.row} ${styles.row}`} ref={row}>
        {slide.projectionSlides.map((page, index) =>
          index < first || index >= end ? (
            <div key={index} className={styles.unseen} />
          ) : (
            <SermonPageCard
              key={index}
              slideId={slide.id}
              sermonTitle={slide.title}
              index={index}
              page={page}
              override={getSectionOverride(profile, slide.id, index)}
              baseStyle={baseStyle}
              isCurrent={index === current}
              revealedCount={index === current ? getRuntimeRevealCount(slide, index) : undefined}
              isAtHand={!isEditing && !isNew}
              isDesigning={designingIndex !== null}
            />
          ),
        )}
      </div>
      <NumberHint />
    </footer>
  )
}
