import type { Slide } from '../../../bridge/records/program'
import type { Widget, WidgetRuntimeState } from '../../../bridge/records/widgets'
import { changeSlide } from '../items'
import { amend } from '../plain-data'
import { generateId } from '../records'
import type { Access } from '../state'
import type { NewWidget, WidgetChanges } from '../widgets'

type WidgetList = readonly Widget[]

const add = (widgets: WidgetList, widget: NewWidget): WidgetList => [
  ...widgets,
  { ...widget, id: generateId() } as Widget,
]

const update = (widgets: WidgetList, id: string, fields: WidgetChanges): WidgetList =>
  widgets.map((widget) =>
    widget.id === id ? amend<Widget>(widget, { ...fields, id } as Partial<Widget>) : widget,
  )

const remove = (widgets: WidgetList, id: string): WidgetList => widgets.filter((widget) => widget.id !== id)

/** The overlays of single items and of the whole programme. */
export const createWidgetActions = ({ change, edit }: Access) => {
  const editSlideWidgets = (slideId: string, change: (widgets: WidgetList) => WidgetList) =>
    edit(({ program }) => ({
      program: changeSlide(program, slideId, (slide): Slide => {
        const widgets = change(slide.widgets ?? [])
        return slide.widgets || widgets.length > 0 ? { ...slide, widgets } : slide
      }),
    }))

  return {
    addGlobalWidget(widget: NewWidget): void {
      edit(({ globalWidgets }) => ({ globalWidgets: add(globalWidgets, widget) }))
    },

    updateGlobalWidget(id: string, fields: WidgetChanges): void {
      edit(({ globalWidgets }) => ({ globalWidgets: update(globalWidgets, id, fields) }))
    },

    removeGlobalWidget(id: string): void {
      edit(({ globalWidgets }) => ({ globalWidgets: remove(globalWidgets, id) }))
    },

    addSlideWidget(slideId: string, widget: NewWidget): void {
      editSlideWidgets(slideId, (widgets) => add(widgets, widget))
    },

    updateSlideWidget(slideId: string, id: string, fields: WidgetChanges): void {
      editSlideWidgets(slideId, (widgets) => update(widgets, id, fields))
    },

    removeSlideWidget(slideId: string, id: string): void {
      editSlideWidgets(slideId, (widgets) => remove(widgets, id))
    },

    /** Starts, stops or sets a countdown; the outputs tick on by themselves from there. */
    setWidgetState(id: string, state: WidgetRuntimeState): void {
      change(({ widgetStates, hall, mark }) => ({
        widgetStates: { ...widgetStates, [id]: state },
        // Screens that join later have to show it as the others do, whatever the programme has become by then.
        hall: hall?.mark === mark ? { ...hall, widgetStates: { ...hall.widgetStates, [id]: state } } : hall,
      }))
    },
  }
}
