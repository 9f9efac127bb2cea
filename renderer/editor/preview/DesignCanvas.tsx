import { type CSSProperties, type ReactNode, useMemo, useRef } from 'react'
import type { LayoutStyle } from '../../../bridge/records/style'
import type { CanvasSize } from '../../program/canvas'
import { CanvasContext } from '../../slides/canvas'
import {
  BackgroundLayers,
  CanvasLayers,
  getBaseColor,
  type Paddings,
  usePreviewWidgets,
} from './CanvasLayers'
import styles from './DesignCanvas.module.css'
import { useCanvasLook, useShownCanvas } from './displayed'
import { useContentSize } from './use-content-size'

/** How a canvas fills a viewport: as large as possible, and centred in the direction that has room left. */
export function fitCanvas(canvas: CanvasSize, viewport: CanvasSize) {
  const canvasScale = Math.min(viewport.width / canvas.width, viewport.height / canvas.height)
  return {
    canvasScale,
    canvasOffsetX: (viewport.width - canvas.width * canvasScale) / 2,
    canvasOffsetY: (viewport.height - canvas.height * canvasScale) / 2,
  }
}

interface DesignCanvasProps {
  readonly onClick?: () => void
  readonly children: ReactNode
}

/**
 * The page in the output's own pixels, shrunk as a whole: its lines break exactly where they do on the screen,
 * however small the preview is.
 */
export function DesignCanvas({ onClick, children }: DesignCanvasProps) {
  const canvas = useShownCanvas()
  const { background, layout } = useCanvasLook()
  const widgets = usePreviewWidgets()
  const ground = useMemo(() => ({ ...canvas, widgets }), [canvas, widgets])
  const viewport = useRef<HTMLDivElement>(null)
  const size = useContentSize(viewport)
  const { canvasScale, canvasOffsetX, canvasOffsetY } = fitCanvas(canvas, size)
  return (
    <div
      ref={viewport}
      className={styles.viewport}
      data-steps={onClick !== undefined || undefined}
      onClick={onClick}
    >
      {/* Under a transform the browser frosts the wrong part of the picture. Without text, zoom does as well. */}
      <div
        className={styles.ground}
        style={{
          left: canvasOffsetX,
          top: canvasOffsetY,
          width: canvas.width * canvasScale,
          height: canvas.height * canvasScale,
          backgroundColor: getBaseColor(background),
        }}
      >
        <div className={styles.zoomed} style={{ zoom: canvasScale || 1 }}>
          <BackgroundLayers background={background} />
        </div>
      </div>
      <div
        className={styles.canvas}
        style={
          {
            width: canvas.width,
            height: canvas.height,
            transform: `translate(${canvasOffsetX}px, ${canvasOffsetY}px) scale(${canvasScale})`,
            '--screen-pixel': 1 / (canvasScale || 1),
          } as CSSProperties
        }
      >
        <CanvasContext value={ground}>
          <CanvasLayers paddings={getPaddings(layout)}>{children}</CanvasLayers>
        </CanvasContext>
      </div>
    </div>
  )
}

function getPaddings(layout: LayoutStyle): Paddings {
  const { paddingTop = 0, paddingRight = 0, paddingBottom = 0, paddingLeft = 0 } = layout
  return { paddingTop, paddingRight, paddingBottom, paddingLeft }
}
