import { type ComponentProps, useRef } from 'react'
import type { LayoutStyle } from '../../../bridge/records/style'
import { getLayoutStyles } from '../../slides'
import { BackgroundLayers, CanvasLayers, getBaseColor, type Paddings } from './CanvasLayers'
import { fitCanvas } from './DesignCanvas'
import { useCanvasLook, useShownCanvas } from './displayed'
import { usePreviewScale } from './preview-scale'
import { useContentSize } from './use-content-size'
import styles from './ZoomedSurface.module.css'

/** The ground of songs, documents and videos, whose cards the operator makes as large as wanted. */
export function ZoomedSurface({
  children,
  ...widgets
}: Pick<ComponentProps<typeof CanvasLayers>, 'children' | 'hasWidgetsOnCard'>) {
  const { background, layout } = useCanvasLook()
  const zoom = usePreviewScale((state) => state.previewScale)
  const surface = useRef<HTMLDivElement>(null)
  const { canvasScale } = fitCanvas(useShownCanvas(), useContentSize(surface))
  const paddings = shrinkPaddings(layout, canvasScale)
  return (
    <div ref={surface} className={styles.surface} style={{ zoom, backgroundColor: getBaseColor(background) }}>
      <BackgroundLayers background={background} />
      <CanvasLayers
        {...widgets}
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

/** Paddings are meant for the large screen: on this small one they take as much of it, and leave the cards a third. */
function shrinkPaddings(layout: LayoutStyle, scale: number): Paddings {
  const shrink = (padding = 0, most: string) => `min(${padding * scale}px, ${most})`
  return {
    paddingTop: shrink(layout.paddingTop, '33cqh'),
    paddingRight: shrink(layout.paddingRight, '33cqw'),
    paddingBottom: shrink(layout.paddingBottom, '33cqh'),
    paddingLeft: shrink(layout.paddingLeft, '33cqw'),
  }
}
