import { useMemo } from 'react'
import type { SvgAnimationWidget } from '../../../bridge/records/widgets'
import { svgAddress } from '../sanitise'

export function SvgAnimationWidgetRenderer({ widget }: { readonly widget: SvgAnimationWidget }) {
  const { svgContent, width, height } = widget
  const address = useMemo(() => svgAddress(svgContent ?? ''), [svgContent])
  return (
    <div className="widget-svg" style={{ width: width || height || 120, height: height || width || 120 }}>
      {address && <img src={address} alt="" draggable={false} />}
    </div>
  )
}
