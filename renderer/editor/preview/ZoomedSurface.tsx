import { type ReactNode, useRef } from 'react'
import type { LayoutStyle } from '../../../bridge/records/style'
import { getLayoutStyles } from '../../slides'
import { BackgroundLayers, CanvasLayers, getBaseColor, type Paddings } from './CanvasLayers'
import { fitCanvas } from './DesignCanvas'
import { useCanvasLook, useCanvasSize } from './displayed'
import { usePreviewScale } from './preview-scale'
import { useContentSize } from './use-content-size'
import styles from './ZoomedSurface.module.css'

/** The ground of songs, documents and videos, whose cards the operator makes as large as wanted. */
export function ZoomedSurface({ children }: { readonly children: ReactNode }) {
  const { background, layout } = useCanvasLook()
  const zoom = usePreviewScale((state) => state.previewScale)
  const paddings = getPaddings(layout)
  const surface = useRef<HTMLDivElement>(null)
  const { canvasScale } = fitCanvas(useCanvasSize(), useContentSize(surface))
  return (
    <div ref={surface} className={styles.surface} style={{ zoom, backgroundColor: getBaseColor(background) }}>
      <BackgroundLayers background={background} />
      <CanvasLayers
        hasWidgets
        widgetScale={canvasScale || 1}
        paddings={paddings}
        contentStyle={{
          ...getLayoutStyles(layout),
          ...paddings,
          display: 'flex',
          flexDirection: 'column',
        }}
      >
        {children}
      </CanvasLayers>
    </div>
  )
}

/** Paddings are meant for the large screen: on this small one they leave the cards at least a third. */
function getPaddings({ paddingTop, paddingRight, paddingBottom, paddingLeft }: LayoutStyle): Paddings {
  return {
    paddingTop: `min(${paddingTop ?? 0}px, 33cqh)`,
    paddingRight: `min(${paddingRight ?? 0}px, 33cqw)`,
    paddingBottom: `min(${paddingBottom ?? 0}px, 33cqh)`,
    paddingLeft: `min(${paddingLeft ?? 0}px, 33cqw)`,
  }
}
