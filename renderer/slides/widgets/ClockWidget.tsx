import { useEffect, useState } from 'react'
import type { ClockWidget } from '../../../bridge/records/widgets'
import { formatClock } from './format'

export function ClockWidgetRenderer({ widget }: { readonly widget: ClockWidget }) {
  const { fontSize = 48, color = '#ffffff' } = widget
  const [now, setNow] = useState(() => new Date())
  useEffect(() => {
    // Changes with the second itself, so that the clocks of all outputs agree.
    const timer = setTimeout(() => setNow(new Date()), 1000 - now.getMilliseconds())
    return () => clearTimeout(timer)
  }, [now])
  return (
    <div className="widget-clock" style={{ fontSize, color }}>
      {formatClock(now, widget)}
    </div>
  )
}
