import { useCallback, useEffect, useRef } from 'react'
import { useFontFaces } from '../fonts/font-faces'
import { TeleprompterStrip, WidgetOverlay } from '../slides'
import { useFileUrl, useLoadedResourceFolders } from '../system/resource-folders'
import { Backdrop } from './Backdrop'
import { placeCanvas } from './canvas-placement'
import { type Display, dropExitingLayer } from './display-state'
import { PageLayer } from './PageLayer'
import { PictureBoundary } from './PictureBoundary'
import { useCornerRoom } from './use-corner-room'
import { useProjection } from './use-projection'
import { goNext, useProjectorKeys } from './use-projector-keys'
import { useWindowSize } from './use-window-size'

export function SlideDisplay() {
  const { display, changeDisplay } = useProjection()
  const toUrl = useFileUrl()
  useLoadedResourceFolders()
  useProjectorKeys()
  useFontFaces(display.current?.data.style?.text?.fontFamily)

  const lastGoodDisplay = useRef(display)
  const onShown = useCallback((shown: Display) => {
    lastGoodDisplay.current = shown
  }, [])
  const onExited = useCallback(
    (layerId: number) => changeDisplay((display) => dropExitingLayer(display, layerId)),
    [changeDisplay],
  )
  const page = display.current?.id
  const picture = { toUrl, onExited, onShown }
  return (
    <PictureBoundary page={page} fallback={() => null}>
      <PictureBoundary
        page={page}
        fallback={() => <Picture {...picture} display={lastGoodDisplay.current} />}
      >
        <Picture {...picture} display={display} />
      </PictureBoundary>
    </PictureBoundary>
  )
}

interface PictureProps {
  readonly display: Display
  readonly toUrl: (path: string) => string
  readonly onExited: (layerId: number) => void
  readonly onShown: (display: Display) => void
}

function Picture({ display, toUrl, onExited, onShown }: PictureProps) {
  const windowSize = useWindowSize()
  const canvasRef = useRef<HTMLDivElement>(null)
  useCornerRoom(canvasRef, display.current?.data.widgets)
  useEffect(() => onShown(display), [display, onShown])

  const { current, exiting, hasEntered, background, canvas } = display
  if (!current) return <div className="slide-display empty" />

  const { type, widgets, widgetStates, teleprompter, style } = current.data
  // A video takes the screen at once; any other page hands over with the one before it.
  const layers = exiting && type !== 'video' ? [exiting, current] : [current]
  return (
    <div className="slide-display visible">
      <div ref={canvasRef} className="slide-canvas" style={placeCanvas(canvas, windowSize)} onClick={goNext}>
        <Backdrop background={background} toUrl={toUrl} />
        {layers.map((layer) => (
          <PageLayer
            key={layer.id}
            layer={layer}
            state={layer === exiting ? 'exiting' : hasEntered ? 'entered' : 'entering'}
            toUrl={toUrl}
            onExited={onExited}
          />
        ))}
        <WidgetOverlay widgets={widgets} widgetStates={widgetStates} />
        {teleprompter && <TeleprompterStrip teleprompter={teleprompter} style={style} />}
      </div>
    </div>
  )
}
