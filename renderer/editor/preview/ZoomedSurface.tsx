import type { ReactNode } from 'react'
import type { LayoutStyle } from '../../../bridge/records/style'
import { getLayoutStyles } from '../../shared/render'
import { BackgroundLayers, CanvasLayers, getBaseColor, type Paddings } from './CanvasLayers'
import { useCanvasLook } from './displayed'
import { usePreviewScale } from './preview-scale'
import styles from './ZoomedSurface.module.css'

/** The ground of songs, documents and videos, whose cards the operator makes as large as wanted. */
export function ZoomedSurface({ children }: { readonly children: ReactNode }) {
  const { background, layout } = useCanvasLook()
  const zoom = usePreviewScale((state) => state.previewScale)
  const paddings = getPaddings(layout)
  return (
    <div className={styles.surface} style={{ zoom, backgroundColor: getBaseColor(background) }}>
      <BackgroundLayers background={background} />
      <CanvasLayers
        hasWidgets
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
