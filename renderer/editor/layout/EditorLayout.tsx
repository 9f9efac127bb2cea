/*
 * Arranges ready-made panels that come in as props, and takes from the program store only what
 * decides how they stand: folded or not, and whether a slide is being edited or created. Folded
 * panels stay mounted but are inert, so they keep their state while neither focus nor clicks reach
 * them. The height of the style panel comes from useStylePanelHeight, which the divider above the
 * panel drives.
 */
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useProgramStore } from '../../program/store'
import type { TourAnchors } from '../onboarding/GuidedTour'
import styles from './EditorLayout.module.css'
import { useStylePanelHeight } from './panel-height'
import { ResizableDivider } from './ResizableDivider'
import { useUnfolding } from './use-unfolding'

interface EditorLayoutProps {
  /** -3 to 5 */
  zoomLevel: number
  typeTabs: ReactNode
  itemEditor: ReactNode
  preview: ReactNode
  profiles: ReactNode
  stylePanel: ReactNode
  programTools: ReactNode
  programList: ReactNode
  /** the panels, for whoever has to point at them */
  anchors: TourAnchors
}

/** How the panels stand: what is being made at the left, the picture in the middle, the service at the right. */
export function EditorLayout({ anchors, ...props }: EditorLayoutProps) {
  const { t } = useTranslation('program')
  const editorCollapsed = useProgramStore((state) => state.editorCollapsed)
  const stylePanelCollapsed = useProgramStore((state) => state.stylePanelCollapsed)
  // Reduced to a boolean, so going from one edited slide to another causes no render on this
  // account.
  const isEditing = useProgramStore((state) => state.editingSlideId !== null)
  const isCreating = useProgramStore((state) => state.creationDraft !== null)
  const isDesigning = useProgramStore((state) => state.designingSectionIndex !== null)
  // The height survives folding: a folded panel is drawn with 0, and gets the old value back when
  // it unfolds.
  const { height, moveDivider, keepHeight } = useStylePanelHeight()
  useUnfolding()
  // Each level is a tenth: -3 gives 0.7, 0 gives 1 and 5 gives 1.5.
  const zoom = 1 + 0.1 * props.zoomLevel
  // Editing wins if both are set. Any mark also makes the program column inert, so the running
  // order can't be changed until the edit or draft ends.
  const mark = isEditing ? 'editing' : isCreating ? 'creating' : undefined

  // The height is divided by the zoom because the zoom multiplies it again: at 1.5, 870 px of free
  // space become 580, which are drawn as 870. Without the division the layout would run out of the
  // window when enlarged and leave a gap when reduced.
  return (
    <main
      className={styles.layout}
      data-mark={mark}
      style={{ zoom, height: `calc((100vh - var(--qz-title-bar-height)) / ${zoom})` }}
    >
      <div className={styles.workArea}>
        <section className={styles.editorArea} data-collapsed={editorCollapsed} inert={editorCollapsed}>
          <div ref={anchors.sidePanel} className={styles.typeTabs}>
            {props.typeTabs}
          </div>
          <div ref={anchors.editorPanel} className={styles.editorPanel}>
            {props.itemEditor}
          </div>
        </section>
        <section className={styles.previewArea}>
          <div ref={anchors.previewCard} className={styles.preview}>
            {props.preview}
          </div>
          <ResizableDivider onMove={moveDivider} onEnd={keepHeight} />
          {props.profiles}
          <div
            className={styles.stylePanel}
            data-collapsed={stylePanelCollapsed}
            data-designing={isDesigning}
            inert={stylePanelCollapsed}
            style={{ height: stylePanelCollapsed ? 0 : height }}
          >
            {props.stylePanel}
          </div>
        </section>
      </div>
      <aside className={styles.programColumn} inert={mark !== undefined}>
        <header className={styles.programHeader}>
          <h2>
            {t('title')}
            {mark && <span> {t(`marks.${mark}`)}</span>}
          </h2>
          {props.programTools}
        </header>
        <div ref={anchors.programList} className={styles.programList}>
          {props.programList}
        </div>
      </aside>
    </main>
  )
}
