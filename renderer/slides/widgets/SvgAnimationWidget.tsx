import { useMemo } from 'react'
import type { SvgAnimationWidget } from '../../../bridge/records/widgets'
import { drawingPage } from './drawing-page'

/** A drawing may take longer than anybody can wait: in a frame that is closed off, the browser leaves the page out of it. */
export function SvgAnimationWidgetRenderer({ widget }: { readonly widget: SvgAnimationWidget }) {
  const { svgContent, width, height } = widget
  const page = useMemo(() => drawingPage(svgContent ?? ''), [svgContent])
  return (
    <div className="widget-svg" style={{ width: width || height || 120, height: height || width || 120 }}>
      {/* biome-ignore lint/a11y/useIframeTitle: an ornament says nothing */}
      {page && <iframe sandbox="" srcDoc={page} inert />}
    </div>
  )
}
