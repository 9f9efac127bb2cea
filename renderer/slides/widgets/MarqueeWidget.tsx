/*
 * Moves a line of text across a box by a CSS animation whose duration is worked out from measured
 * widths, so that long and short texts run at the same speed.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import type { MarqueeWidget } from '../../../bridge/records/widgets'

export function MarqueeWidgetRenderer({ widget }: { readonly widget: MarqueeWidget }) {
  const { text, width, fontSize = 32, color = '#ffffff', speed = 60, direction = 'left' } = widget
  const boxRef = useRef<HTMLDivElement>(null)
  const textRef = useRef<HTMLDivElement>(null)
  const [seconds, setSeconds] = useState(10)

  // biome-ignore lint/correctness/useExhaustiveDependencies: text and font size change what is measured
  useLayoutEffect(() => {
    // The text travels its own width plus that of the box: 800 + 200 px at 60 px a second take
    // about 16.7 s. The speed is kept at 1 or more, so nothing is divided by zero.
    const distance = (boxRef.current?.offsetWidth || 800) + (textRef.current?.offsetWidth || 200)
    setSeconds(distance / Math.max(speed, 1))
  }, [text, speed, fontSize])

  return (
    <div ref={boxRef} className="widget-marquee" style={{ width: width || '100%' }}>
      <div
        ref={textRef}
        className="widget-marquee-text"
        style={{
          fontSize,
          color,
          animationName: direction === 'left' ? 'marquee-left' : 'marquee-right',
          animationDuration: `${seconds}s`,
        }}
      >
        {text}
      </div>
    </div>
  )
}
