/*
 * Lays a page's widgets over it, each in a container that is anchored to one of nine places. The
 * overlay picks the renderer by the widget's type and hands countdowns their runtime state.
 * Drawings are held back until `useShownDrawings` lists them, but their containers are there from
 * the start.
 */
import type { CSSProperties, ReactNode } from 'react'
import type { Widget, WidgetPosition, WidgetStates } from '../../../bridge/records/widgets'
import { ClockWidgetRenderer } from './ClockWidget'
import { CountdownWidgetRenderer } from './CountdownWidget'
import { DateWidgetRenderer } from './DateWidget'
import { MarqueeWidgetRenderer } from './MarqueeWidget'
import { SvgAnimationWidgetRenderer } from './SvgAnimationWidget'
import { useShownDrawings } from './use-shown-drawings'
import './widgets.css'

const EDGE = 24

/**
 * Centred places start at 50% and are pulled back by half of the widget's own size, so they stay
 * centred whatever the size.
 */
const POSITION_STYLES: Readonly<Record<WidgetPosition, CSSProperties>> = {
  'top-left': { top: EDGE, left: EDGE },
  'top-center': { top: EDGE, left: '50%', transform: 'translateX(-50%)' },
  'top-right': { top: EDGE, right: EDGE },
  'center-left': { top: '50%', left: EDGE, transform: 'translateY(-50%)' },
  center: { top: '50%', left: '50%', transform: 'translate(-50%, -50%)' },
  'center-right': { top: '50%', right: EDGE, transform: 'translateY(-50%)' },
  'bottom-left': { bottom: EDGE, left: EDGE },
  'bottom-center': { bottom: EDGE, left: '50%', transform: 'translateX(-50%)' },
  'bottom-right': { bottom: EDGE, right: EDGE },
}

interface WidgetOverlayProps {
  readonly widgets?: readonly Widget[] | null
  readonly widgetStates?: WidgetStates | null
}

/** The widgets over a page. One that stays from page to page keeps running. */
export function WidgetOverlay({ widgets, widgetStates }: WidgetOverlayProps) {
  // Called before the early return, as hooks must run in the same order at every render. The
  // result is searched by identity, so it has to hold the very widget objects that were passed in.
  const drawings = useShownDrawings(widgets ?? [])
  if (!widgets || widgets.length === 0) return null
  return (
    <div className="widget-overlay">
      {widgets.map((widget) => (
        <WidgetContainer key={widget.id} widget={widget}>
          {(widget.type !== 'svg-animation' || drawings.includes(widget)) &&
            renderWidget(widget, widgetStates)}
        </WidgetContainer>
      ))}
    </div>
  )
}

function WidgetContainer({ widget, children }: { readonly widget: Widget; readonly children: ReactNode }) {
  const { position, offsetX = 0, offsetY = 0, width, height, opacity = 100 } = widget
  const anchor = POSITION_STYLES[position] ?? POSITION_STYLES['bottom-right']
  // Joined to the anchor's transform rather than replacing it, or a centred widget with an offset
  // would lose its centring: "top-center" moved by 10 px gets "translateX(-50%) translate(10px,
  // 0px)".
  const offset = offsetX || offsetY ? `translate(${offsetX}px, ${offsetY}px)` : ''
  return (
    <div
      className="widget-container"
      data-widget={widget.type}
      data-position={position}
      style={{
        ...anchor,
        transform: [anchor.transform, offset].filter(Boolean).join(' ') || undefined,
        width: width || undefined,
        height: height || undefined,
        opacity: opacity / 100,
      }}
    >
      {children}
    </div>
  )
}

/**
 * Runtime states are looked up by widget id; a countdown without one gets undefined and falls back
 * on its own duration.
 */
function renderWidget(widget: Widget, widgetStates: WidgetStates | null | undefined): ReactNode {
  switch (widget.type) {
    case 'countdown':
      return <CountdownWidgetRenderer widget={widget} state={widgetStates?.[widget.id]} />
    case 'clock':
      return <ClockWidgetRenderer widget={widget} />
    case 'svg-animation':
      return <SvgAnimationWidgetRenderer widget={widget} />
    case 'marquee':
      return <MarqueeWidgetRenderer widget={widget} />
    case 'date':
      return <DateWidgetRenderer widget={widget} />
    default:
      // A widget of a later version keeps its place and shows nothing.
      widget satisfies never
      // The check above makes the compiler complain when a type in the union has no case here.
      return null
  }
}
