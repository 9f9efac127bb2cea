import { useMemo, useRef } from 'react'
import { fitStyle } from '../../program/margins'
import { TeleprompterStrip } from '../TeleprompterStrip'
import { WidgetOverlay } from '../widgets/WidgetOverlay'
import { Backdrop } from './Backdrop'
import { placeCanvas, type Size } from './canvas-placement'
import type { Display } from './display-state'
import { type Addresses, PageLayer } from './PageLayer'
import { useCornerRoom } from './use-corner-room'
import { useEntrance } from './use-entrance'
import { useWindowSize } from './use-window-size'
import './live.css'

interface LiveCanvasProps {
  readonly display: Display
  /** in pixels of the page; without one the window is the canvas */
  readonly size: Size | undefined
  readonly addresses: Addresses
  /** Phones are silent, and leave out who sings. */
  readonly isPhone?: boolean
  readonly onEntered: (layerId: number) => void
  readonly onExited: (layerId: number) => void
}

/** What is on show right now, with the page that is leaving and everything around them. */
export function LiveCanvas({
  display,
  size,
  addresses,
  isPhone = false,
  onEntered,
  onExited,
}: LiveCanvasProps) {
  const windowSize = useWindowSize()
  const canvasRef = useRef<HTMLDivElement>(null)
  const { current, exiting, hasEntered } = display
  // On the wall a film takes the screen at once, with its first picture; until then nothing changes there. Any other
  // page hands over with the one before it.
  const isFilm = current?.data.type === 'video' && !isPhone
  const awaited = isFilm && !hasEntered ? exiting : undefined
  const { widgets, widgetStates, teleprompter, style } = (awaited ?? current)?.data ?? {}
  const background = awaited ? (style?.background ?? null) : display.background
  const { width, height } = size ?? windowSize
  const canvas = useMemo(() => ({ width, height }), [width, height])
  // The pages of an output are made for its size. Others are laid out on whatever display they come to.
  const isForAny = size === undefined
  const layout = style?.layout
  const backdrop = useMemo(
    () => (isForAny ? fitStyle({ background, layout }, canvas).background : background),
    [isForAny, background, layout, canvas],
  )
  useCornerRoom(canvasRef, widgets, teleprompter?.nextContent)
  useEntrance(canvasRef, display, isFilm, onEntered)
  const layers = [isFilm && hasEntered ? undefined : exiting, current].filter((layer) => layer !== undefined)
  return (
    <div ref={canvasRef} className="slide-canvas" style={placeCanvas(size, windowSize)}>
      <Backdrop background={backdrop} toUrl={addresses.toUrl} />
      {layers.map((layer) => (
        <PageLayer
          key={layer.id}
          layer={layer}
          state={
            layer === exiting ? (hasEntered ? 'exiting' : 'entered') : hasEntered ? 'entered' : 'entering'
          }
          isPrevious={layer === exiting}
          canvas={canvas}
          isForAny={isForAny}
          addresses={addresses}
          isPhone={isPhone}
          onExited={onExited}
        />
      ))}
      <WidgetOverlay widgets={widgets} widgetStates={widgetStates} />
      {teleprompter && <TeleprompterStrip teleprompter={teleprompter} style={style} />}
    </div>
  )
}
