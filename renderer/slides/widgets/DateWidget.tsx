/*
 * Shows the current date, looked up again every minute so that a page left open past midnight
 * moves on.
 */
import { useEffect, useState } from 'react'
import type { DateWidget } from '../../../bridge/records/widgets'
import { DEFAULT_DATE_FORMAT } from '../../program/widgets'
import { formatDate } from './format'

const MINUTE = 60_000

export function DateWidgetRenderer({ widget }: { readonly widget: DateWidget }) {
  const { fontSize = 32, color = '#ffffff', dateFormat } = widget
  const [now, setNow] = useState(() => new Date())
  useEffect(() => {
    // Counted from mounting, so the new date can come up to a minute after midnight.
    const timer = setInterval(() => setNow(new Date()), MINUTE)
    return () => clearInterval(timer)
  }, [])
  return (
    <div className="widget-line" style={{ fontSize, color }}>
      {formatDate(now, dateFormat || DEFAULT_DATE_FORMAT)}
    </div>
  )
}
