/*
 * Chooses what fills the middle of the editor: the overview of the programme, the displayed slide,
 * or a hint when there is neither. For a slide it puts header, body, screenshots and dialogs below
 * one another, and the body picks the preview that fits the slide's type. Slide, style and output
 * come from the shared store through hooks, so hardly anything is handed down as props.
 * Screenshots are the exception: they are fetched once for header and panel together, beside the
 * memoised body.
 */
import { memo } from 'react'
import { useTranslation } from 'react-i18next'
import type { AnnouncementSlide, BibleSlide, Slide } from '../../../bridge/records/program'
import { getBibleFrameTitle, getBibleSlideContent } from '../../program/scripture-html'
import { useProgramStore } from '../../program/store'
import { SlideContentRenderer } from '../../slides'
import { useLoadedResourceFolders } from '../../system/resource-folders'
import { BibleStrip } from './BibleStrip'
import { DesignCanvas } from './DesignCanvas'
import { getDisplayedSlide, useDisplayedSlide, useDisplayedStyle, useOutputId } from './displayed'
import { EmptyCanvas } from './EmptyCanvas'
import { EmptyPage } from './EmptyPage'
import { LyricsGrid } from './LyricsGrid'
import { Overview } from './Overview'
import { PageGrid } from './PageGrid'
import styles from './PreviewCard.module.css'
import { PreviewHeader } from './PreviewHeader'
import headerStyles from './PreviewHeader.module.css'
import { ProjectorScreenshots } from './ProjectorScreenshots'
import { SectionDialogs } from './SectionDialogs'
import { SermonPreview } from './SermonPreview'
import { useProjectorScreenshots } from './use-projector-screenshots'
import { VideoPreview } from './VideoPreview'
import { ZoomedSurface } from './ZoomedSurface'

/** The middle of the editor: the item at hand as the chosen output shows it, and where the service is run from. */
export const PreviewCard = memo(function PreviewCard() {
  const { t } = useTranslation('editor')
  // Overview mode with an empty programme falls through to the branches below, so the hint appears
  // instead of an empty overview.
  const isOverview = useProgramStore((state) => state.overviewMode && state.program.length > 0)
  // The selector gives a plain boolean, so this frame redraws when a slide appears or goes, not
  // with each change inside it. SlideBody subscribes to the slide itself.
  const hasSlide = useProgramStore((state) => getDisplayedSlide(state) !== undefined)
  useLoadedResourceFolders()
  return (
    <article className={styles.card} aria-label={t('preview.title')}>
      {isOverview ? (
        <>
          <TitleOnly title={t('preview.overview')} />
          <Overview />
        </>
      ) : hasSlide ? (
        <SlidePreview />
      ) : (
        <>
          <TitleOnly title={t('preview.title')} />
          <div className={styles.body}>
            <EmptyPage text={t('preview.emptyHint')} />
          </div>
        </>
      )}
    </article>
  )
})

function TitleOnly({ title }: { readonly title: string }) {
  return (
    <header className={headerStyles.header}>
      <h2>{title}</h2>
    </header>
  )
}

function SlidePreview() {
  // Fetched here because two children need the same set: the header shows its size, the panel its
  // pictures. New pictures redraw this component, but SlideBody has no props and is memoised, so
  // the slide isn't drawn again with them.
  const { projectorScreenshots, fetchScreenshots } = useProjectorScreenshots()
  return (
    <>
      <PreviewHeader screenshotCount={projectorScreenshots.size} />
      <SlideBody />
      <ProjectorScreenshots screenshots={projectorScreenshots} onRefresh={fetchScreenshots} />
      <SectionDialogs />
    </>
  )
}

const SlideBody = memo(function SlideBody() {
  const slide = useDisplayedSlide()
  // What is being typed is laid over the stored slide, so the preview follows the keys before
  // anything is saved. The merge is shallow: a draft with only a new title keeps the stored
  // content, but a list in the draft replaces the stored list whole.
  const typed = useProgramStore((state) => state.editingDraft)
  const isUnfinished = useProgramStore((state) => Boolean(state.editingSlideId ?? state.creationDraft))
  return (
    <div className={styles.body} data-unfinished={isUnfinished || undefined}>
      {slide && drawSlide(typed ? ({ ...slide, ...typed } as Slide) : slide)}
    </div>
  )
})

/**
 * A plain function, not a component, so it must not call hooks; previews that need them are
 * components of their own.
 */
function drawSlide(slide: Slide) {
  switch (slide.type) {
    case 'bible':
      return <BiblePreview slide={slide} />
    case 'sermon':
      return <SermonPreview slide={slide} />
    case 'announcement':
      return <AnnouncementPreview slide={slide} />
    case 'lyrics':
      return (
        <ZoomedSurface>
          <LyricsGrid slide={slide} />
        </ZoomedSurface>
      )
    // These three kinds share one grid. Their current card draws the widgets itself, which
    // hasWidgetsOnCard tells the surface around it.
    case 'ppt':
    case 'pdf':
    case 'image':
      return (
        <ZoomedSurface hasWidgetsOnCard>
          <PageGrid slide={slide} />
        </ZoomedSurface>
      )
    case 'video':
      // The key ties the player to its slide: going from one video to another mounts a new
      // preview, so no state of the first is carried over.
      return (
        <ZoomedSurface>
          <VideoPreview key={slide.id} slide={slide} />
        </ZoomedSurface>
      )
    default:
      // A new slide type without a case of its own fails the type check here. At run time an
      // unknown type draws nothing.
      slide satisfies never
      return null
  }
}

function BiblePreview({ slide }: { readonly slide: BibleSlide }) {
  const outputId = useOutputId()
  const style = useDisplayedStyle()
  // Checked after the hooks, whose order must not change when the first passage is added or the
  // last one removed.
  if (slide.passages.length === 0) return <EmptyCanvas />
  return (
    <>
      <DesignCanvas>
        <SlideContentRenderer
          type="bible"
          title={getBibleFrameTitle(slide, outputId)}
          content={getBibleSlideContent(slide, outputId)}
          style={style}
        />
      </DesignCanvas>
      <BibleStrip slide={slide} />
    </>
  )
}

/**
 * Unlike a Bible slide, title and content go in as they are stored, the same for any output; only
 * the style is looked up.
 */
function AnnouncementPreview({ slide: { title, content } }: { readonly slide: AnnouncementSlide }) {
  const style = useDisplayedStyle()
  return (
    <DesignCanvas>
      <SlideContentRenderer type="announcement" title={title} content={content} style={style} />
    </DesignCanvas>
  )
}
