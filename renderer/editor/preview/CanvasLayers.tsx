import { type CSSProperties, type ReactNode, useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import type { BackgroundConfig } from '../../../bridge/records/style'
import type { Widget } from '../../../bridge/records/widgets'
import { useProgramStore } from '../../program/store'
import { useSettingsStore } from '../../settings/store/settings'
import { BackgroundOverlay, BackgroundPicture, GlassPanel, WidgetOverlay } from '../../slides'
import { useFileUrl } from '../../system/resource-folders'
import styles from './CanvasLayers.module.css'
import { getDisplayedSlide } from './displayed'

export interface Paddings {
  readonly paddingTop: number | string
  readonly paddingRight: number | string
  readonly paddingBottom: number | string
  readonly paddingLeft: number | string
}

interface CanvasLayersProps {
  /** how far from the edges the content stands */
  readonly paddings: Paddings
  /** for content that doesn't keep to its layout by itself */
  readonly contentStyle?: CSSProperties
  /** Where the canvas isn't shrunk as a whole, the widgets are: they take as much of it as of the screen. */
  readonly widgetScale?: number
  /** The page of the current card has them, as on the wall. */
  readonly hasWidgetsOnCard?: boolean
  readonly children: ReactNode
}

/** The colour under a picture that is still being read, as the screens have it. */
export function getBaseColor(background: BackgroundConfig | null): string {
  return (background?.type === 'color' && background.color) || '#000000'
}

/** What lies on the background, from bottom to top: the content, the guide for the text and the widgets. */
export function CanvasLayers(props: CanvasLayersProps) {
  const { paddings, contentStyle, widgetScale = 1, hasWidgetsOnCard, children } = props
  return (
    <>
      <div className={styles.content} style={contentStyle}>
        {children}
      </div>
      <SafeZone {...paddings} />
      {!hasWidgetsOnCard && (
        <div className={styles.widgets} style={{ zoom: widgetScale }}>
          <PreviewWidgets />
        </div>
      )}
    </>
  )
}

export function BackgroundLayers({ background }: { readonly background: BackgroundConfig | null }) {
  const toUrl = useFileUrl()
  return (
    <>
      <BackgroundPicture background={background} toUrl={toUrl} />
      <BackgroundOverlay background={background} />
      <GlassPanel background={background} />
    </>
  )
}

function SafeZone({ paddingTop, paddingRight, paddingBottom, paddingLeft }: Paddings) {
  const { t } = useTranslation('editor')
  const isShown = useSettingsStore((state) => state.showSafeZone)
  if (!isShown) return null
  return (
    <div
      className={styles.safeZone}
      style={{ top: paddingTop, right: paddingRight, bottom: paddingBottom, left: paddingLeft }}
    >
      <span className={styles.safeZoneLabel}>{t('preview.safeZoneLabel')}</span>
    </div>
  )
}

export function usePreviewWidgets(): readonly Widget[] {
  const globalWidgets = useProgramStore((state) => state.globalWidgets)
  const ownWidgets = useProgramStore((state) => getDisplayedSlide(state)?.widgets)
  return useMemo(() => [...globalWidgets, ...(ownWidgets ?? [])], [globalWidgets, ownWidgets])
}

export function PreviewWidgets() {
  const widgets = usePreviewWidgets()
  const widgetStates = useProgramStore((state) => state.widgetStates)
  return <WidgetOverlay widgets={widgets} widgetStates={widgetStates} />
}
