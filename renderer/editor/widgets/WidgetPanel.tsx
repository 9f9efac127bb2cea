import { Divider } from 'antd'
import { useTranslation } from 'react-i18next'
import { useShallow } from 'zustand/react/shallow'
import type { Slide } from '../../../bridge/records/program'
import type { Widget, WidgetRuntimeState } from '../../../bridge/records/widgets'
import { useProgramStore } from '../../program/store'
import { type NewWidget, placeBeside } from '../../program/widgets'
import { countUnseen } from '../../slides'
import { projectorAPI } from '../../system/projector'
import { EmptyNotice } from '../../ui/EmptyNotice'
import { EditorCard } from '../items/EditorCard'
import { logFailure, showStarted } from '../outputs/on-air'
import { WidgetList } from './WidgetList'
import styles from './widgets.module.css'

/** One list for every item without widgets, so that the panel isn't drawn again for a new empty one. */
const NONE: readonly Widget[] = []

/** Pages whose words stand in the middle. What pictures and films show there, nobody can tell. */
function hasWords(slide: Slide): boolean {
  if (slide.type === 'announcement') return Boolean(slide.title || slide.content)
  return slide.type === 'lyrics' || slide.type === 'bible' || slide.type === 'sermon'
}

/** A countdown is made for the middle of an empty page. Over words it begins below them. */
const keepOffWords = (widget: NewWidget, slides: readonly Slide[]): NewWidget =>
  widget.type === 'countdown' && slides.some(hasWords) ? { ...widget, position: 'bottom-center' } : widget

/** The current item as far as this panel is concerned; turning its pages draws nothing here again. */
function useCurrentItem() {
  return useProgramStore(
    useShallow(({ program, currentIndex }) => {
      const slide = program[currentIndex]
      return { id: slide?.id, name: slide?.title || slide?.id, widgets: slide?.widgets ?? NONE }
    }),
  )
}

/** The overlays: those that stay throughout the service, and those of the item on show. */
export function WidgetPanel() {
  const { t } = useTranslation('editor')
  const globalWidgets = useProgramStore((state) => state.globalWidgets)
  const states = useProgramStore((state) => state.widgetStates)
  const { id: slideId, name, widgets } = useCurrentItem()
  const programme = useProgramStore.getState()

  /** `slides`: those that it will be seen on */
  const place = (widget: NewWidget, slides: readonly Slide[]) =>
    placeBeside(keepOffWords(widget, slides), [...globalWidgets, ...widgets])

  const changeState = (widgetId: string, state: WidgetRuntimeState) => {
    // The preview may come to show it only when it has long been running on the outputs.
    const startedAt = Date.now()
    if (state.isRunning) countUnseen(state, startedAt)
    programme.setWidgetState(widgetId, state)
    projectorAPI.broadcastWidgetState(widgetId, state, startedAt)
    // It may have been made since the page went on air.
    if (state.isRunning) showStarted(widgetId).catch(logFailure)
  }

  return (
    <div className={styles.panel}>
      <EditorCard title={t('widget.title')} isEditing={false}>
        <WidgetList
          title={t('widget.globalTitle')}
          widgets={globalWidgets}
          states={states}
          onAdd={(widget) => programme.addGlobalWidget(place(widget, useProgramStore.getState().program))}
          onUpdate={programme.updateGlobalWidget}
          onRemove={programme.removeGlobalWidget}
          onStateChange={changeState}
        />
        <Divider />
        {slideId ? (
          <WidgetList
            key={slideId}
            title={t('widget.slideTitle', { name })}
            widgets={widgets}
            states={states}
            onAdd={(widget) => {
              const { program, currentIndex } = useProgramStore.getState()
              programme.addSlideWidget(slideId, place(widget, [program[currentIndex]]))
            }}
            onUpdate={(id, changes) => programme.updateSlideWidget(slideId, id, changes)}
            onRemove={(id) => programme.removeSlideWidget(slideId, id)}
            onStateChange={changeState}
          />
        ) : (
          <section className={styles.list}>
            <header className={styles.heading}>
              <h3>{t('widget.slideWidgets')}</h3>
            </header>
            <EmptyNotice text={t('widget.selectSlideFirst')} />
          </section>
        )}
      </EditorCard>
    </div>
  )
}
