import { useMemo } from 'react'
import type { SvgAnimationWidget } from '../../../bridge/records/widgets'
import { sanitiseSvg } from '../sanitise'

export function SvgAnimationWidgetRenderer({ widget }: { readonly widget: SvgAnimationWidget }) {
  const { svgContent, width, height } = widget
  const __html = useMemo(() => sanitiseSvg(svgContent ?? ''), [svgContent])
  return (
    <div
      className="widget-svg"
      style={{ width: width || height || 120, height: height || width || 120 }}
      dangerouslySetInnerHTML={{ __html }}
    />
  )
}
